/** "Copy" for a long press on a message in the phone app. Browsers have their own menu. */
import { type InjectionKey, shallowReactive } from "vue";
import { phone } from "../app/phone.ts";

const longPressMs = 1000;

export class CopyMenu {
  readonly state = shallowReactive({ text: null as string | null, left: 0, top: 0, isBelow: false });
  private longPressTimer: ReturnType<typeof setTimeout> | undefined;

  openAfterLongPress(element: HTMLElement, text: string): void {
    // Stops a pending press and removes the old button first, so that at most one timer is
    // running.
    this.hide();
    if (!phone() || text === "") return;
    this.longPressTimer = setTimeout(() => {
      // Measured when the timer fires, since the message may have moved during the press.
      const { left, width, top, bottom } = element.getBoundingClientRect();
      // A message whose top is under 96 leaves less than 48 px above the button, so the button
      // goes below.
      const isBelow = top - 48 < 48;
      Object.assign(this.state, { text, left: left + width / 2 - 40, top: isBelow ? bottom + 8 : top - 48, isBelow });
    }, longPressMs);
  }

  cancelOpening = (): void => clearTimeout(this.longPressTimer);

  hide(): void {
    this.cancelOpening();
    this.state.text = null;
  }

  async copyText(): Promise<void> {
    const { text } = this.state;
    // Hiding sets the state's text to null, so the text has to be read before.
    this.hide();
    await navigator.clipboard.writeText(text ?? "");
  }
}

export const copyMenuKey: InjectionKey<CopyMenu> = Symbol("copy menu");
