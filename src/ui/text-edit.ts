/** Reads and changes the text around the caret of a text box. */
import { sanitize } from "./markup.ts";
import { findScrollingParentOf } from "./scroller.ts";

/**
 * The part of a textarea that this code needs. A plain object with these members works too, but
 * its text is then changed through `value`. Positions count from the start of the whole text, and
 * both are equal when nothing is selected.
 */
export interface TextBox {
  value: string;
  selectionStart: number;
  selectionEnd: number;
  focus(): void;
  setSelectionRange(start: number, end: number): void;
}

/**
 * The `bDetect` flags only matter when looking for markup; adding and removing use both strings
 * regardless. The `Adj` numbers shift the ends of the selection that is set after a change.
 */
export interface MarkupOptions {
  txt: TextBox;
  stBeforeStr?: string;
  stEndStr?: string;
  bDetectLeft?: boolean;
  bDetectRight?: boolean;
  nLeftSelectAdj?: number;
  nRightSelectAdj?: number;
  bSelectInsertStr?: boolean;
}

/**
 * Splits at "\n" only, so a "\r" before it stays at the end of the line and counts in its length.
 */
const textLinesOf = (box: TextBox): string[] => box.value.split("\n");
const removeLineEnds = (line = ""): string => line.replace(/[\r\n]/g, "");

/** Position of the first character in the caret's line. */
export const lineStartOf = ({ value, selectionStart: start }: TextBox): number =>
  start === 0 ? 0 : value.lastIndexOf("\n", start - 1) + 1;
export const GetSelectText = (box: TextBox): string => box.value.slice(box.selectionStart, box.selectionEnd);
/**
 * Counts from 0, for the line in which the selection starts: in "ab\ncd" with the caret at 4,
 * "ab\nc" has two parts, so the index is 1.
 */
export const getCaretLineIndex = (box: TextBox): number =>
  box.value.slice(0, box.selectionStart).split("\n").length - 1;
/**
 * A row that doesn't exist gives an empty text, the same as an empty line.
 */
export const getLineText = ({ txt, nRowNumber }: { txt: TextBox; nRowNumber: number }): string =>
  removeLineEnds(textLinesOf(txt)[nRowNumber]);
export const getCaretLineText = (box: TextBox): string => getLineText({ txt: box, nRowNumber: getCaretLineIndex(box) });

function readMarkupOptions({
  stBeforeStr = "",
  stEndStr = "",
  bDetectLeft = true,
  bDetectRight = true,
}: MarkupOptions) {
  // An empty string would be found everywhere, so a side is only looked for if its string has
  // characters.
  const mustFindMarkupBefore = bDetectLeft && stBeforeStr !== "";
  const mustFindMarkupAfter = bDetectRight && stEndStr !== "";
  return { before: stBeforeStr, after: stEndStr, mustFindMarkupBefore, mustFindMarkupAfter };
}

/**
 * Where neither side has to be found the answer is false; otherwise a call without markup would
 * count as wrapped.
 */
function isWrappedInMarkup(text: string, markup: MarkupOptions): boolean {
  const { before, after, mustFindMarkupBefore, mustFindMarkupAfter } = readMarkupOptions(markup);
  return (
    (mustFindMarkupBefore || mustFindMarkupAfter) &&
    (!mustFindMarkupBefore || text.startsWith(before)) &&
    (!mustFindMarkupAfter || text.endsWith(after))
  );
}

export const isSelectionWrappedInMarkup = (markup: MarkupOptions): boolean =>
  isWrappedInMarkup(GetSelectText(markup.txt), markup);
export const isCaretLineWrappedInMarkup = (markup: MarkupOptions): boolean =>
  isWrappedInMarkup(getCaretLineText(markup.txt), markup);

/** True if there is markup on both sides of the selection. Then `markup` gets its position. */
export function isMarkupAroundSelection(markup: MarkupOptions & { nFindStart?: number; nFindEnd?: number }): boolean {
  const { before, after, mustFindMarkupBefore, mustFindMarkupAfter } = readMarkupOptions(markup);
  if (before + after === "") return false;
  const { value, selectionStart, selectionEnd } = markup.txt;
  const markupStart = selectionStart - before.length;
  // A negative start would make `slice` count from the end of the text.
  if (mustFindMarkupBefore && (markupStart < 0 || value.slice(markupStart, selectionStart) !== before)) return false;
  if (mustFindMarkupAfter && value.slice(selectionEnd, selectionEnd + after.length) !== after) return false;
  // Both positions are where a piece of markup begins: in "a[b]c" with "b" selected, `nFindStart`
  // is 1 and `nFindEnd` is 3, the place of "]".
  Object.assign(markup, { nFindStart: markupStart, nFindEnd: selectionEnd });
  return true;
}

/** True if the caret's line is selected. `stExcludeHeadStr` at its beginning may be left out. */
export function isWholeLineSelected(options: {
  txt: TextBox;
  stExcludeHeadStr?: string;
  bUseExclude?: boolean;
}): boolean {
  const [line, selected, head] = [
    getCaretLineText(options.txt),
    GetSelectText(options.txt),
    options.stExcludeHeadStr ?? "",
  ];
  if (selected === line) return true;
  // With the line "- milk" and the head "- ", the selection "milk" is enough.
  if (!line.startsWith(head) || line.slice(head.length) !== selected) return false;
  // Tells the caller that the head is outside the selection. It is never set to false here, so an
  // object that is used again keeps the old answer.
  options.bUseExclude = true;
  return true;
}

/**
 * An empty `stStr` gives false, although every line starts with it.
 */
export const doesCaretLineStartWith = ({ txt, stStr }: { txt?: TextBox; stStr?: string }): boolean =>
  !!txt && !!stStr && getCaretLineText(txt).startsWith(stStr);
export const IsExistSelectText = ({ txt }: { txt: TextBox }): boolean => GetSelectText(txt) !== "";
export const isSelectionMultiLine = ({ txt }: { txt: TextBox }): boolean => GetSelectText(txt).includes("\n");

/**
 * Compares the selection with as many whole lines, counted from the one it starts in. In
 * "ab\ncd\nef", "ab\ncd" gives true, but "b\ncd" gives false because "bcd" isn't "abcd".
 */
export function areWholeLinesSelected({ txt }: { txt: TextBox }): boolean {
  const selectedLines = GetSelectText(txt).split("\n");
  const firstSelectedLineIndex = getCaretLineIndex(txt);
  return (
    GetSelectText(txt) !== "" &&
    selectedLines.join("") ===
      textLinesOf(txt)
        .slice(firstSelectedLineIndex, firstSelectedLineIndex + selectedLines.length)
        .join("")
  );
}

export function isPreviousLineEmpty({ txt }: { txt: TextBox }): boolean {
  const lineIndex = getCaretLineIndex(txt);
  return lineIndex > 0 && removeLineEnds(textLinesOf(txt)[lineIndex - 1]) === "";
}

export function isNextLineEmpty({ txt }: { txt: TextBox }): boolean {
  const nextLine = textLinesOf(txt)[getCaretLineIndex(txt) + 1];
  // The last line has no next one. This needs its own check, because `removeLineEnds` turns
  // undefined into an empty text.
  return nextLine !== undefined && removeLineEnds(nextLine) === "";
}

/**
 * "12.5px" gives 12.5. The fallback replaces what isn't a number, such as "auto", and also 0.
 */
export const parsePixels = (style: string, fallback = 0): number => Number.parseFloat(style) || fallback;

export function SelectText(box: TextBox, start: number, end: number): void {
  box.focus();
  // Adjusted positions can fall below 0, which a real text box would take as a huge number and so
  // as the end of the text.
  box.setSelectionRange(Math.max(0, start), Math.max(0, end));
}

/** Inserts the text like typed input, because setting `value` would clear the browser's undo history. */
function replaceAsIfTyped(box: TextBox, start: number, end: number, text: string): boolean {
  if (!globalThis.document?.execCommand) return false;
  // The command works on the focused element and its selection, so both must be set first.
  SelectText(box, start, end);
  // a hidden text box can't get the focus
  if (document.activeElement !== (box as unknown)) return false;
  return document.execCommand(text === "" ? "delete" : "insertText", false, text);
}

/** Replaces a part of the text. The caller must set the selection afterwards. */
export function replaceRange(box: TextBox, start: number, end: number, text: string): void {
  const newValue = box.value.slice(0, start) + text + box.value.slice(end);
  // Equal text must not reach the command: "delete" with nothing selected would remove the
  // character before the caret. If the command can't be used or fails, `value` is set directly.
  if (newValue !== box.value && !replaceAsIfTyped(box, start, end, text)) box.value = newValue;
}

export function replaceSelection({ txt, stInsertStr }: { txt: TextBox; stInsertStr: string }): void {
  // Read before the change, which moves the selection. Replacing "b" in "abc" with "XY" then
  // selects 1 to 3 in "aXYc".
  const start = txt.selectionStart;
  replaceRange(txt, start, txt.selectionEnd, stInsertStr);
  SelectText(txt, start, start + stInsertStr.length);
}

/** Inserts HTML, such as an emoji, at the selection of an editable element; without a selection at its end. */
function insertMarkup(editableElement: HTMLElement, markup: string): void {
  const selection = getSelection();
  const range = selection && selection.rangeCount > 0 ? selection.getRangeAt(0) : null;
  const markupFragment = document.createRange().createContextualFragment(sanitize(markup));
  // Must be read now, because inserting the fragment empties it.
  const lastNode = markupFragment.lastChild;
  editableElement.contentEditable = "false";
  // A selection elsewhere on the page is not touched by the insertion. Markup that yields no nodes
  // also goes the other way, so the selected content isn't deleted for nothing.
  if (range && lastNode && editableElement.contains(range.commonAncestorContainer)) {
    range.deleteContents();
    range.insertNode(markupFragment);
    range.setStartAfter(lastNode);
    range.collapse(true);
  } else {
    editableElement.append(markupFragment);
  }
  editableElement.contentEditable = "true";
  selection?.removeAllRanges();
  // Puts the caret behind the inserted nodes. If the range was outside the element, nothing stays
  // selected.
  if (range && lastNode && editableElement.contains(range.commonAncestorContainer)) selection?.addRange(range);
}

export function InsertStrByCursor(
  options: InsertTextOptions | { txt: HTMLElement; stInsertStr: string; bIsDiv: true },
): void {
  if (options.bIsDiv) insertMarkup(options.txt, options.stInsertStr);
  else insertText(options);
}

interface InsertTextOptions {
  txt: TextBox;
  stInsertStr: string;
  bIsDiv?: false;
  bNeedAddPrefixSpace?: boolean;
  bSelectInsertStr?: boolean;
  nLeftSelectAdj?: number;
  nRightSelectAdj?: number;
}

function insertText(options: InsertTextOptions): void {
  const { txt, bNeedAddPrefixSpace, bSelectInsertStr = true, nLeftSelectAdj = 0, nRightSelectAdj = 0 } = options;
  const { selectionStart: start, selectionEnd: end, value } = txt;
  // No space at the start of the text or of a line, where nothing stands before the insertion.
  const needsSpace = bNeedAddPrefixSpace && start > 0 && !/[\r\n]/.test(value[start - 1]!);
  const insertedText = (needsSpace ? " " : "") + options.stInsertStr;
  replaceRange(txt, start, end, insertedText);
  const selectionEnd = start + insertedText.length + nRightSelectAdj;
  SelectText(txt, bSelectInsertStr ? start + (start === 0 ? 0 : nLeftSelectAdj) : selectionEnd, selectionEnd);
}

/**
 * Changes the line of the caret. Afterwards selects the text from the old caret position to `selectionEnd`, unless
 * `bSelectInsertStr` is false.
 * @param selectionEnd position in the whole text
 */
function changeCaretLine(markup: MarkupOptions, change: (line: string) => string, selectionEnd: number): void {
  const { txt, nLeftSelectAdj = 0, nRightSelectAdj = 0, bSelectInsertStr = true } = markup;
  // Taken from the old caret position, because the replacement below moves the caret.
  const newSelectionStart = txt.selectionStart + nLeftSelectAdj;
  const lineStart = lineStartOf(txt);
  const line = textLinesOf(txt)[getCaretLineIndex(txt)]!;
  // Only the line in which the selection starts is replaced, without its "\n", even if the
  // selection goes on into further lines.
  replaceRange(txt, lineStart, lineStart + line.length, change(line));
  SelectText(txt, newSelectionStart, bSelectInsertStr ? selectionEnd + nRightSelectAdj : newSelectionStart);
}

/**
 * With "abc" selected from 0 to 3 and "**" on both sides, the end becomes 3 + 2 + 2 = 7, which
 * selects all of "**abc**". Adjustments of 2 and -2 would select only "abc".
 */
export function addMarkupAroundLine(markup: MarkupOptions): void {
  const { txt, stBeforeStr = "", stEndStr = "" } = markup;
  changeCaretLine(
    markup,
    (line) => stBeforeStr + line + stEndStr,
    txt.selectionEnd + stBeforeStr.length + stEndStr.length,
  );
}

/**
 * Cuts off the length of the prefix without comparing it, so the caller must know that the line
 * starts with it.
 */
export function removeMarkupAroundLine(markup: MarkupOptions): void {
  const { txt, stBeforeStr = "", stEndStr = "", nLeftSelectAdj = 0 } = markup;
  const removeMarkup = (line: string) => {
    const lineAfterPrefix = line.slice(stBeforeStr.length);
    // The last occurrence counts, and what follows it is dropped as well: "**abc**" becomes
    // "abc**", then "abc". Without an end mark the rest of the line stays.
    const endIndex = stEndStr === "" ? -1 : lineAfterPrefix.lastIndexOf(stEndStr);
    return endIndex < 0 ? lineAfterPrefix : lineAfterPrefix.slice(0, endIndex);
  };
  // The left adjustment moves both ends here: with "abc" selected from 2 to 5 in "**abc**", -2
  // selects 0 to 3 in "abc".
  changeCaretLine(markup, removeMarkup, txt.selectionEnd + nLeftSelectAdj);
}

/** Lets a text box grow with its content. Its initial height is the minimum. */
export function letTextAreaGrow(
  textArea: HTMLTextAreaElement,
  extra = 10,
  maximum?: number,
): { fnAutoHeight: () => void } {
  const textAreaStyle = getComputedStyle(textArea);
  const minHeight = parsePixels(textAreaStyle.height, 100);
  // `scrollHeight` includes the padding, but the CSS height does so only with `border-box`.
  // Otherwise the padding must be taken off before the height is set.
  const paddingOutsideHeight =
    textAreaStyle.boxSizing === "border-box"
      ? 0
      : parsePixels(textAreaStyle.paddingTop) + parsePixels(textAreaStyle.paddingBottom);
  let currentHeight = minHeight;
  let lastTextLength = -1;
  textArea.style.resize = "none";
  const fnAutoHeight = () => {
    // Only a new length leads to a measurement, since measuring forces a layout. The initial -1
    // lets the first call through.
    if (textArea.value.length === lastTextLength) return;
    lastTextLength = textArea.value.length;
    const scrollingElement = findScrollingParentOf(textArea) ?? document.scrollingElement;
    // Read before the height is reset, because a box that shrinks for a moment can move the scroll
    // position.
    const scrollTop = scrollingElement?.scrollTop ?? 0;
    const previousHeight = currentHeight;
    currentHeight = minHeight;
    // `scrollHeight` is never less than the box's own inner height, so without this reset the box
    // could grow but not shrink.
    textArea.style.height = `${minHeight}px`;
    const neededHeight = textArea.scrollHeight;
    if (neededHeight > minHeight) {
      const isTooTall = maximum !== undefined && neededHeight > maximum;
      // With padding of 5 + 5 outside the height, an `extra` of 10 and 150 needed, the height is
      // 150 - 10 + 10 = 150. A maximum of 120 gives 120, and the box scrolls inside.
      currentHeight = (isTooTall ? maximum : neededHeight) - paddingOutsideHeight + extra;
      textArea.style.height = `${currentHeight}px`;
      textArea.style.overflowY = isTooTall ? "auto" : "hidden";
    }
    // keep the line with the caret in view
    if (scrollingElement && document.activeElement === textArea)
      scrollingElement.scrollTop = scrollTop + currentHeight - previousHeight;
  };
  for (const event of ["input", "change", "focus"]) textArea.addEventListener(event, fnAutoHeight);
  fnAutoHeight();
  // For callers that set `value` by script, which fires none of these events.
  return { fnAutoHeight };
}
