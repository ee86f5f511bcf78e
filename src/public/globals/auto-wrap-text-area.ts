/** A text area for short comments: it grows with its text up to a limit, and shrinks to one line when it is emptied. */

const heightAdjustmentDelayMs = 200;

export class AutoWrapTextArea {
  bStopAdjustHeight = false; // skips the next adjustment of the height
  bBlurResetHeight: boolean; // shrinks to one line at each blur, not only if it is empty
  private readonly lineHeight: number;
  private readonly maxHeight: number;
  private input: HTMLTextAreaElement | null = null;
  private heightAdjustmentTimer: ReturnType<typeof setTimeout> | undefined;

  constructor({ maxRows = 5, lineHeight = 29, bBlurResetHeight = false } = {}) {
    this.lineHeight = lineHeight;
    this.maxHeight = lineHeight * maxRows;
    this.bBlurResetHeight = bBlurResetHeight;
  }

  attach(input: HTMLTextAreaElement): void {
    this.input = input;
    for (const event of ["keyup", "input", "change", "focus"])
      input.addEventListener(event, this.scheduleHeightAdjustment);
    input.addEventListener("blur", this.onBlur);
    this.setHeight(this.lineHeight);
  }

  /** Debounced, because one change causes several events. */
  private readonly scheduleHeightAdjustment = (): void => {
    clearTimeout(this.heightAdjustmentTimer);
    this.heightAdjustmentTimer = setTimeout(() => this.adjustHeight(), heightAdjustmentDelayMs);
  };

  private adjustHeight(): void {
    if (this.bStopAdjustHeight) {
      this.bStopAdjustHeight = false;
      return;
    }
    if (!this.input) return;
    // without this, `scrollHeight` would never be less than the current height
    this.input.style.height = "";
    this.setHeight(this.input.value === "" ? this.lineHeight : Math.min(this.input.scrollHeight, this.maxHeight));
  }

  private readonly onBlur = (): void => {
    if (this.input?.value !== "" && !this.bBlurResetHeight) return;
    this.bStopAdjustHeight = true;
    this.setHeight(this.lineHeight);
  };

  /** Shrinks the box to one line if it is empty. */
  reset(): void {
    if (this.input?.value === "") this.setHeight(this.lineHeight);
  }

  private setHeight(height: number): void {
    if (this.input) this.input.style.height = `${height}px`;
  }
}
