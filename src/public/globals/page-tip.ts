import { addAliases } from "../../core/aliases.ts";

interface TipOptions {
  stTitle?: string;
  stContent?: string;
  nPauseTime?: number;
  nTimeInterval?: number;
  stTipCss?: string;
  nZIndex?: number;
  stType?: string;
  fnCallBack?: () => void;
  iFnCallBackScope?: unknown;
}

/** A message at the top of the page. */
export class CPageTip {
  isVisible = false;
  callbackTimer: ReturnType<typeof setTimeout> | undefined;
  elementId: string;
  tipType = "";

  constructor({ stMsgDomId = "idTopMsg" } = {}) {
    this.elementId = stMsgDomId;
  }

  Show(options: TipOptions): void {
    const { stTitle = "", stContent = "", nPauseTime = 3, nTimeInterval = 1000, stTipCss = "lptoptip" } = options;
    this.Hide();
    const container = document.createElement("div");
    container.id = this.elementId;
    container.className = "pagetopmsg";
    container.style.zIndex = String(options.nZIndex ?? 9992);
    const tipElement = document.createElement("div");
    tipElement.className = stTipCss;
    tipElement.append(...(stTitle ? [stTitle, document.createElement("br"), stContent] : [stContent]));
    container.append(tipElement);
    document.body.prepend(container);
    this.isVisible = true;
    this.tipType = options.stType ?? "";
    const { fnCallBack, iFnCallBackScope } = options;
    if (fnCallBack)
      this.callbackTimer = setTimeout(() => fnCallBack.call(iFnCallBackScope), nTimeInterval * nPauseTime);
  }

  Hide(): void {
    clearTimeout(this.callbackTimer);
    document.getElementById(this.elementId)?.remove();
    this.isVisible = false;
  }

  IsShow = (): boolean => this.isVisible;
  GetType = (): string => this.tipType;
}

addAliases(CPageTip, {
  m_bShow: "isVisible",
  m_tmr: "callbackTimer",
  m_stMsgDomId: "elementId",
  stType: "tipType",
});
