import { type Box, screens } from "../app/screens.ts";

/** The script of the message boxes comes with the first one; null when it cannot be had. */
export const loadBoxes = () => import("./message-boxes.ts").catch(() => null);

const linesOf = ({ markup }: Box): string[] => markup.split("<br/>");
/** The last line says why: boxes with equal ones tell of one trouble. */
const troubleOf = (box: Box): string => JSON.stringify([box.title, box.detail, box.buttons, linesOf(box).at(-1)]);
const isNotice = ({ secret, buttons = [] }: Box): boolean => !secret && buttons.length < 2;

/**
 * All that a lost network stops is told in one box, a line each, and a question that was asked twice is one.
 * false: the new box tells of something else.
 */
export function mergeBox(shown: Box, added: Box): boolean {
  if (added.isQuestion && shown.markup === added.markup && troubleOf(shown) === troubleOf(added)) {
    added.dismissed?.();
    return true;
  }
  if (!isNotice(shown) || !isNotice(added) || troubleOf(shown) !== troubleOf(added)) return false;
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

const waiting: Box[] = [];
const together = 500;

/**
 * The browser's own box: often it is the lost network that must be told. It stops the page, so it waits for what fails
 * next. A question is about what shows now.
 */
export function showNativeBox(box: Box): void {
  if (box.isQuestion) {
    tell(box);
    return;
  }
  if (waiting.some((one) => mergeBox(one, box))) return;
  waiting.push(box);
  setTimeout(() => {
    waiting.splice(waiting.indexOf(box), 1);
    tell(box);
  }, together);
}

function tell({ title, markup, detail, secret, buttons = [], done }: Box): void {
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
