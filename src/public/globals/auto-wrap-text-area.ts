/** A text area for short comments: it grows with its lines up to a limit, and shrinks again when it is emptied. */

const wait = 200;

export class AutoWrapTextArea {
  /** The next adjustment is left out. */
  bStopAdjustHeight = false;
  /** One line whenever the field is left, not only when it is empty. */
  bBlurResetHeight: boolean;
  private readonly lineHeight: number;
  private readonly maxHeight: number;
  private input: HTMLTextAreaElement | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor({ maxRows = 5, lineHeight = 29, bBlurResetHeight = false } = {}) {
    this.lineHeight = lineHeight;
    this.maxHeight = lineHeight * maxRows;
    this.bBlurResetHeight = bBlurResetHeight;
  }

  attach(input: HTMLTextAreaElement): void {
    this.input = input;
    for (const event of ["keyup", "input", "change", "focus"]) input.addEventListener(event, this.adjustSoon);
    input.addEventListener("blur", this.leave);
    this.setHeight(this.lineHeight);
  }

  /** One run for a burst of events. */
  private readonly adjustSoon = (): void => {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.adjust(), wait);
  };

  private adjust(): void {
    if (this.bStopAdjustHeight) {
      this.bStopAdjustHeight = false;
      return;
    }
    if (!this.input) return;
    // only a field without a height of its own tells how much its text needs
    this.input.style.height = "";
    this.setHeight(this.input.value === "" ? this.lineHeight : Math.min(this.input.scrollHeight, this.maxHeight));
  }

  private readonly leave = (): void => {
    if (this.input?.value !== "" && !this.bBlurResetHeight) return;
    this.bStopAdjustHeight = true;
    this.setHeight(this.lineHeight);
  };

  reset(): void {
    if (this.input?.value === "") this.setHeight(this.lineHeight);
  }

  private setHeight(height: number): void {
    if (this.input) this.input.style.height = `${height}px`;
  }
}
