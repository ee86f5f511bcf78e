/** What the shell and business modules add to one's own user card, each behind a button at its top. */
import { type Component, shallowReactive } from "vue";

export interface UserDetailButton {
  /** Order. */
  nTag: number;
  text: string;
  /** Takes the place of the card. */
  component?: Component;
  props?: Record<string, unknown>;
  /** At each tap, also while the component shows. */
  tapped?(): void;
  /** Instead of a component: called with the tapped button. */
  handler?(button: UserDetailButton): void;
  /** Shown first when it has something to tell. */
  isUrgent?(): boolean;
}

/** Views of modules add theirs late: an open card follows. */
export const userButtons: UserDetailButton[] = shallowReactive([]);

export function RegistUserDetailTopBtn(button: UserDetailButton): void {
  if (button.text) userButtons.push(button);
}

export const GetUserDetailTopBtn = (): UserDetailButton[] => [...userButtons].sort((a, b) => a.nTag - b.nTag);
