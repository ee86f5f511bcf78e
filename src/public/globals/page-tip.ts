import "./page-tip.css";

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
  m_bShow = false;
  m_tmr: ReturnType<typeof setTimeout> | undefined;
  m_stMsgDomId: string;
  stType = "";

  constructor({ stMsgDomId = "idTopMsg" } = {}) {
    this.m_stMsgDomId = stMsgDomId;
  }

  Show(options: TipOptions): void {
    const { stTitle = "", stContent = "", nPauseTime = 3, nTimeInterval = 1000, stTipCss = "lptoptip" } = options;
    this.Hide();
    const container = document.createElement("div");
    container.id = this.m_stMsgDomId;
    container.className = "pagetopmsg";
    container.style.zIndex = String(options.nZIndex ?? 9992);
    const tipElement = document.createElement("div");
    tipElement.className = stTipCss;
    tipElement.append(...(stTitle ? [stTitle, document.createElement("br"), stContent] : [stContent]));
    container.append(tipElement);
    document.body.prepend(container);
    this.m_bShow = true;
    this.stType = options.stType ?? "";
    const { fnCallBack, iFnCallBackScope } = options;
    if (fnCallBack) this.m_tmr = setTimeout(() => fnCallBack.call(iFnCallBackScope), nTimeInterval * nPauseTime);
  }

  Hide(): void {
    clearTimeout(this.m_tmr);
    document.getElementById(this.m_stMsgDomId)?.remove();
    this.m_bShow = false;
  }

  IsShow = (): boolean => this.m_bShow;
  GetType = (): string => this.stType;
}

/** The tip that third-party code gets from `GetInfoPageTip`. */
export const infoPageTip = new CPageTip({ stMsgDomId: "idInfoTopMsg" });
export function hideMessageTip(): void {
  if (infoPageTip.GetType() === "IMsg") infoPageTip.Hide();
}
