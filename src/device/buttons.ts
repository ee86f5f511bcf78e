/** The phone's back button and on-screen keyboard. */
import { App } from "@capacitor/app";
import { Keyboard } from "@capacitor/keyboard";
import { attempt, hasPlugin, isAndroid, isIos } from "./native.ts";

type KeyboardState = { bShow: boolean; nHeight: number };

export const deviceListeners = {
  /** A listener that returns exactly false keeps the page from going back. */
  back: [] as (() => unknown)[],
  keyboard: [] as ((state: KeyboardState) => unknown)[],
};

export const backButtonBlocks: Record<string, boolean> = {}; // if one is true, "back" does nothing
export const setBackButtonBlocked = (reason: string, isBlocked: boolean): void => {
  backButtonBlocks[reason] = isBlocked;
};
export const isBackButtonBlocked = (): boolean => Object.values(backButtonBlocks).includes(true);

export interface NavigablePage {
  /** True on the main list: "back" then sends the app to the background. */
  isAtHome(): boolean;
  goBack(): void;
}

/**
 * In ms. If the back button closes the keyboard, `backButton` fires up to 100 ms after `keyboardDidHide`, and is
 * ignored.
 */
const backButtonEventDelayMs = 100;
let isKeyboardOpen = false;
let keyboardClosingTimer: ReturnType<typeof setTimeout> | undefined;

export function handleBackButton(page: NavigablePage): void {
  clearTimeout(keyboardClosingTimer);
  if (isKeyboardOpen) {
    isKeyboardOpen = false;
    return;
  }
  if (isAndroid() && isBackButtonBlocked()) return;
  if (page.isAtHome()) {
    void attempt(() => App.minimizeApp());
    return;
  }
  for (const listener of deviceListeners.back) {
    try {
      if (listener() === false) return;
    } catch {
      // an error in third-party code must not block the back button
    }
  }
  page.goBack();
}

function notifyKeyboardListeners(state: KeyboardState): void {
  for (const listener of deviceListeners.keyboard) void attempt(() => listener(state));
}

export function listenToButtons(page: NavigablePage): void {
  if (hasPlugin("App")) void attempt(() => App.addListener("backButton", () => handleBackButton(page)));
  if (!hasPlugin("Keyboard")) return;
  // otherwise iPhones move the whole page up when the keyboard opens
  if (isIos()) void attempt(() => Keyboard.setScroll({ isDisabled: true }));
  const onKeyboardShown = ({ keyboardHeight }: { keyboardHeight: number }) => {
    clearTimeout(keyboardClosingTimer);
    isKeyboardOpen = true;
    notifyKeyboardListeners({ bShow: true, nHeight: keyboardHeight });
  };
  const onKeyboardHidden = () => {
    notifyKeyboardListeners({ bShow: false, nHeight: 0 });
    keyboardClosingTimer = setTimeout(() => {
      isKeyboardOpen = false;
    }, backButtonEventDelayMs);
  };
  void attempt(() => Keyboard.addListener("keyboardDidShow", onKeyboardShown));
  void attempt(() => Keyboard.addListener("keyboardDidHide", onKeyboardHidden));
}

export async function HideKey(): Promise<void> {
  if (hasPlugin("Keyboard")) await attempt(() => Keyboard.hide());
}

export async function ShowKeyBoard(): Promise<void> {
  if (hasPlugin("Keyboard")) await attempt(() => Keyboard.show());
}
