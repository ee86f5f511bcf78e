import { type Box, screens } from "../app/screens.ts";

/** The script of the message boxes comes with the first one; null when it cannot be had. */
export const loadBoxes = () => import("./message-boxes.ts").catch(() => null);

/** The browser's own box: often it is the lost network that must be told. */
export function showPlainBox({ title, markup, detail, secret, buttons = [], done }: Box): void {
  const page = new DOMParser().parseFromString(markup.replaceAll("<br/>", "\n"), "text/html");
  const text = [title, page.body.textContent, detail].filter(Boolean).join("\n");
  if (secret && globalThis.confirm(`${text} ••••••••`)) screens.alert(secret);
  if (secret) {
    done?.("ok");
  } else if (buttons.length > 1) {
    done?.(globalThis.confirm(text) ? "ok" : "cancel");
  } else {
    screens.alert(text);
    done?.("ok");
  }
}
