/** Buttons at the top of the user's own card. The shell and business modules add them. */
import { type Component, shallowReactive } from "vue";

export interface UserDetailButton {
  /** Position: the button with the lowest number comes first. */
  nTag: number;
  text: string;
  /** Shown in place of the card after a tap. */
  component?: Component;
  props?: Record<string, unknown>;
  /** Called at each tap, also while the component is shown. */
  tapped?(): void;
  /** Called instead of showing a component. */
  handler?(button: UserDetailButton): void;
  /** If this returns true, the card shows this component when it opens. */
  isUrgent?(): boolean;
}

/** Reactive, because modules may add buttons while the card is open. */
export const userDetailButtons: UserDetailButton[] = shallowReactive([]);

export function RegistUserDetailTopBtn(button: UserDetailButton): void {
  if (button.text) userDetailButtons.push(button);
}

export const listUserDetailButtons = (): UserDetailButton[] => [...userDetailButtons].sort((a, b) => a.nTag - b.nTag);
