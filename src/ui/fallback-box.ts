import { type BoxContent, pageUi } from "../app/page-ui.ts";

/** Loads the script of the message boxes, which only the first box needs. Resolves to null if it can't be loaded. */
export const loadMessageBoxes = () => import("./message-boxes.ts").catch(() => null);

const boxLinesOf = ({ markup }: BoxContent): string[] => markup.split("<br/>");
/** Returns a key that is equal for two boxes with the same cause. Boxes name the cause in their last line. */
const makeComparisonKey = (box: BoxContent): string =>
  JSON.stringify([box.title, box.detail, box.buttons, boxLinesOf(box).at(-1)]);
const isPlainMessage = ({ secret, buttons = [] }: BoxContent): boolean => !secret && buttons.length < 2;

/**
 * Merges a new box into a visible one if both report the same cause, such as a lost connection. The visible box then has a
 * line for each failed operation. A repeated question is dismissed. Returns false if the new box needs to be shown.
 */
export function mergeBoxesWithSameCause(visibleBox: BoxContent, newBox: BoxContent): boolean {
  if (
    newBox.isQuestion &&
    visibleBox.markup === newBox.markup &&
    makeComparisonKey(visibleBox) === makeComparisonKey(newBox)
  ) {
    newBox.dismissed?.();
    return true;
  }
  if (
    !isPlainMessage(visibleBox) ||
    !isPlainMessage(newBox) ||
    makeComparisonKey(visibleBox) !== makeComparisonKey(newBox)
  )
    return false;
  const { done, dismissed } = visibleBox;
  visibleBox.markup = [...new Set([...boxLinesOf(visibleBox).slice(0, -1), ...boxLinesOf(newBox)])].join("<br/>");
  visibleBox.done = (id) => {
    done?.(id);
    newBox.done?.(id);
  };
  visibleBox.dismissed = () => {
    dismissed?.();
    newBox.dismissed?.();
  };
  return true;
}

const pendingBoxes: BoxContent[] = [];
/** Delay in ms before the browser's box shows. Errors of this time are merged into one box, because it blocks the page. */
const boxMergeDelayMs = 500;

/** Shows the browser's own box, for example when a lost connection keeps the script of the message boxes from loading. */
export function showOrMergeBrowserBox(box: BoxContent): void {
  if (box.isQuestion) {
    showInBrowserBox(box);
    return;
  }
  if (pendingBoxes.some((one) => mergeBoxesWithSameCause(one, box))) return;
  pendingBoxes.push(box);
  setTimeout(() => {
    pendingBoxes.splice(pendingBoxes.indexOf(box), 1);
    showInBrowserBox(box);
  }, boxMergeDelayMs);
}

function showInBrowserBox({ title, markup, detail, secret, buttons = [], done }: BoxContent): void {
  const parsedMarkup = new DOMParser().parseFromString(markup.replaceAll("<br/>", "\n"), "text/html");
  const boxText = [title, parsedMarkup.body.textContent, detail].filter(Boolean).join("\n");
  if (secret && globalThis.confirm(`${boxText} ••••••••`)) pageUi.alert(secret);
  if (secret) {
    done?.("ok");
  } else if (buttons.length > 1) {
    done?.(globalThis.confirm(boxText) ? "ok" : "cancel");
  } else {
    pageUi.alert(boxText);
    done?.("ok");
  }
}
