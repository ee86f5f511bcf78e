import type { LoadMask } from "../app/screens.ts";

/** The page's load mask. It shows while at least one `Show` has no `Hide` yet, but not for short operations. */
export class CLoadMask implements LoadMask {
  nRC = 0;
  domLoadingWrap: HTMLElement;
  tmrShow: ReturnType<typeof setTimeout> | null = null;
  tmrHide: ReturnType<typeof setTimeout> | null = null;
  nShowDelay = 200;
  nHideDelay = 300;
  /** Callers that named themselves in `Show`. Their `Hide` is ignored if `EnsureHide` has cancelled the `Show`. */
  private readonly holders = new Set<object>();
  /** Unnamed `Show` calls that `EnsureHide` has cancelled; their late `Hide` must not push the counter below 0. */
  private cancelledHolds = 0;

  constructor() {
    this.domLoadingWrap = document.createElement("div");
    this.domLoadingWrap.className = "loading-w";
    this.domLoadingWrap.innerHTML =
      '<div class="loading-mask-w"></div><div class="ball-clip-rotate-multiple"><div></div><div></div></div>';
    document.body.append(this.domLoadingWrap);
  }

  Show(holder?: object): void {
    if (holder) this.holders.add(holder);
    this.hold(this.nShowDelay);
  }

  ShowWithoutDelay(): void {
    this.hold(0);
  }

  Hide(holder?: object): void {
    if (holder && !this.holders.delete(holder)) return;
    if (this.nRC === 0 && this.cancelledHolds > 0) {
      this.cancelledHolds -= 1;
      return;
    }
    this.nRC -= 1;
    if (this.nRC === 0) this.release();
  }

  EnsureHide(): void {
    const isHeld = this.nRC > 0;
    this.cancelledHolds += Math.max(0, this.nRC - this.holders.size);
    this.holders.clear();
    this.nRC = 0;
    if (isHeld) this.release();
  }

  SetShowDelay(milliseconds: number): void {
    this.nShowDelay = milliseconds;
  }

  SetHideDelay(milliseconds: number): void {
    this.nHideDelay = milliseconds;
  }

  private hold(delay: number): void {
    this.nRC += 1;
    if (this.nRC !== 1 || this.stop("tmrHide")) return;
    if (delay === 0) this.display(true);
    else this.tmrShow = setTimeout(() => this.display(true), delay);
  }

  private release(): void {
    if (!this.stop("tmrShow")) this.tmrHide = setTimeout(() => this.display(false), this.nHideDelay);
  }

  /** Returns whether the timer was running. */
  private stop(timer: "tmrShow" | "tmrHide"): boolean {
    const running = this[timer];
    clearTimeout(running ?? undefined);
    this[timer] = null;
    return running !== null;
  }

  private display(shown: boolean): void {
    this[shown ? "tmrShow" : "tmrHide"] = null;
    this.domLoadingWrap.classList.toggle("shown", shown);
  }
}
