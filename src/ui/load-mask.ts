import type { LoadMask } from "../app/page-ui.ts";

/** The page's load mask. It shows while at least one `Show` has no `Hide` yet, but not for short operations. */
export class CLoadMask implements LoadMask {
  pendingShowCallCount = 0; // `Show` calls that have no `Hide` yet
  domLoadingWrap: HTMLElement;
  tmrShow: ReturnType<typeof setTimeout> | null = null; // runs until the mask shows
  tmrHide: ReturnType<typeof setTimeout> | null = null; // runs until the mask hides
  nShowDelay = 200; // ms
  nHideDelay = 300; // ms
  /** Callers that named themselves in `Show`. Their `Hide` is ignored if `forceHide` has cancelled the `Show`. */
  private readonly waitingCallers = new Set<object>();
  /** Unnamed `Show` calls that `forceHide` has cancelled; their late `Hide` must not push the counter below 0. */
  private cancelledShowCallCount = 0;

  constructor() {
    this.domLoadingWrap = document.createElement("div");
    this.domLoadingWrap.className = "loading-w";
    this.domLoadingWrap.innerHTML =
      '<div class="loading-mask-w"></div><div class="ball-clip-rotate-multiple"><div></div><div></div></div>';
    document.body.append(this.domLoadingWrap);
  }

  Show(holder?: object): void {
    if (holder) this.waitingCallers.add(holder);
    this.showAfterDelay(this.nShowDelay);
  }

  ShowWithoutDelay(): void {
    this.showAfterDelay(0);
  }

  Hide(holder?: object): void {
    if (holder && !this.waitingCallers.delete(holder)) return;
    if (this.pendingShowCallCount === 0 && this.cancelledShowCallCount > 0) {
      this.cancelledShowCallCount -= 1;
      return;
    }
    this.pendingShowCallCount -= 1;
    if (this.pendingShowCallCount === 0) this.hideAfterDelay();
  }

  /** Hides the mask, even if some callers of `Show` are still waiting. */
  forceHide(): void {
    const isMaskRequested = this.pendingShowCallCount > 0;
    this.cancelledShowCallCount += Math.max(0, this.pendingShowCallCount - this.waitingCallers.size);
    this.waitingCallers.clear();
    this.pendingShowCallCount = 0;
    if (isMaskRequested) this.hideAfterDelay();
  }

  SetShowDelay(milliseconds: number): void {
    this.nShowDelay = milliseconds;
  }

  SetHideDelay(milliseconds: number): void {
    this.nHideDelay = milliseconds;
  }

  private showAfterDelay(delay: number): void {
    this.pendingShowCallCount += 1;
    if (this.pendingShowCallCount !== 1 || this.stopTimer("tmrHide")) return;
    if (delay === 0) this.setVisible(true);
    else this.tmrShow = setTimeout(() => this.setVisible(true), delay);
  }

  private hideAfterDelay(): void {
    if (!this.stopTimer("tmrShow")) this.tmrHide = setTimeout(() => this.setVisible(false), this.nHideDelay);
  }

  /** Returns whether the timer was running. */
  private stopTimer(timer: "tmrShow" | "tmrHide"): boolean {
    const runningTimer = this[timer];
    clearTimeout(runningTimer ?? undefined);
    this[timer] = null;
    return runningTimer !== null;
  }

  private setVisible(isVisible: boolean): void {
    this[isVisible ? "tmrShow" : "tmrHide"] = null;
    this.domLoadingWrap.classList.toggle("shown", isVisible);
  }
}
