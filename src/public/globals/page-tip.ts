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
    const wrap = document.createElement("div");
    wrap.id = this.m_stMsgDomId;
    wrap.className = "pagetopmsg";
    wrap.style.zIndex = String(options.nZIndex ?? 9992);
    const tip = document.createElement("div");
    tip.className = stTipCss;
    tip.append(...(stTitle ? [stTitle, document.createElement("br"), stContent] : [stContent]));
    wrap.append(tip);
    document.body.prepend(wrap);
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
