/** The phone's back button and its keyboard. */
import { App } from "@capacitor/app";
import { Keyboard } from "@capacitor/keyboard";
import { attempt, hasPlugin, isAndroid, isIos } from "./native.ts";

type KeyboardState = { bShow: boolean; nHeight: number };

export const listeners = {
  /** One that gives exactly false takes the press. */
  back: [] as (() => unknown)[],
  keyboard: [] as ((state: KeyboardState) => unknown)[],
};

/** Who blocks the back button, by name. */
export const tblPreventBackButton: Record<string, boolean> = {};
export const SetPreventBackButton = (name: string, isSet: boolean): void => {
  tblPreventBackButton[name] = isSet;
};
export const IsPreventBackButton = (): boolean => Object.values(tblPreventBackButton).includes(true);

export interface Page {
  /** Nothing is left to go back to: the app steps aside. */
  isAtHome(): boolean;
  goBack(): void;
}

/** The keyboard goes a moment before the press that closed it arrives. */
const afterglow = 100;
let isKeyboardOpen = false;
let closing: ReturnType<typeof setTimeout> | undefined;

export function pressBack(page: Page): void {
  clearTimeout(closing);
  if (isKeyboardOpen) {
    isKeyboardOpen = false;
    return;
  }
  if (isAndroid() && IsPreventBackButton()) return;
  if (page.isAtHome()) {
    void attempt(() => App.minimizeApp());
    return;
  }
  for (const listener of listeners.back) {
    try {
      if (listener() === false) return;
    } catch {
      // another's failure must not hold the user
    }
  }
  page.goBack();
}

function tellKeyboard(state: KeyboardState): void {
  for (const listener of listeners.keyboard) void attempt(() => listener(state));
}

export function listenToButtons(page: Page): void {
  if (hasPlugin("App")) void attempt(() => App.addListener("backButton", () => pressBack(page)));
  if (!hasPlugin("Keyboard")) return;
  // only Apple's phones push the whole page up
  if (isIos()) void attempt(() => Keyboard.setScroll({ isDisabled: true }));
  const shown = ({ keyboardHeight }: { keyboardHeight: number }) => {
    clearTimeout(closing);
    isKeyboardOpen = true;
    tellKeyboard({ bShow: true, nHeight: keyboardHeight });
  };
  const hidden = () => {
    tellKeyboard({ bShow: false, nHeight: 0 });
    closing = setTimeout(() => {
      isKeyboardOpen = false;
    }, afterglow);
  };
  void attempt(() => Keyboard.addListener("keyboardDidShow", shown));
  void attempt(() => Keyboard.addListener("keyboardDidHide", hidden));
}

export async function hideKeyboard(): Promise<void> {
  if (hasPlugin("Keyboard")) await attempt(() => Keyboard.hide());
}

export async function showKeyboard(): Promise<void> {
  if (hasPlugin("Keyboard")) await attempt(() => Keyboard.show());
}
