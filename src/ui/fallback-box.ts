import { type Box, screens } from "../app/screens.ts";

/** Loads the script of the message boxes, which only the first box needs. Resolves to null if it can't be loaded. */
export const loadBoxes = () => import("./message-boxes.ts").catch(() => null);

const linesOf = ({ markup }: Box): string[] => markup.split("<br/>");
/** Returns a key that is equal for two boxes with the same cause. Boxes name the cause in their last line. */
const causeOf = (box: Box): string => JSON.stringify([box.title, box.detail, box.buttons, linesOf(box).at(-1)]);
const isNotice = ({ secret, buttons = [] }: Box): boolean => !secret && buttons.length < 2;

/**
 * Merges a new box into a visible one if both report the same cause, such as a lost connection. The visible box then has a
 * line for each failed operation. A repeated question is dismissed. Returns false if the new box needs to be shown.
 */
export function mergeBox(shown: Box, added: Box): boolean {
  if (added.isQuestion && shown.markup === added.markup && causeOf(shown) === causeOf(added)) {
    added.dismissed?.();
    return true;
  }
  if (!isNotice(shown) || !isNotice(added) || causeOf(shown) !== causeOf(added)) return false;
  const { done, dismissed } = shown;
  shown.markup = [...new Set([...linesOf(shown).slice(0, -1), ...linesOf(added)])].join("<br/>");
  shown.done = (id) => {
    done?.(id);
    added.done?.(id);
  };
  shown.dismissed = () => {
    dismissed?.();
    added.dismissed?.();
  };
  return true;
}

const pending: Box[] = [];
/** Delay in ms before the browser's box shows. Errors of this time are merged into one box, because it blocks the page. */
const mergeTime = 500;

/** Shows the browser's own box, for example when a lost connection keeps the script of the message boxes from loading. */
export function showNativeBox(box: Box): void {
  if (box.isQuestion) {
    show(box);
    return;
  }
  if (pending.some((one) => mergeBox(one, box))) return;
  pending.push(box);
  setTimeout(() => {
    pending.splice(pending.indexOf(box), 1);
    show(box);
  }, mergeTime);
}

function show({ title, markup, detail, secret, buttons = [], done }: Box): void {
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
