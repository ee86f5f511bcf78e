/** Reads and changes the text around the caret of a text box. */
import { sanitize } from "./markup.ts";
import { scrollerOf } from "./scroller.ts";

export interface TextBox {
  value: string;
  selectionStart: number;
  selectionEnd: number;
  focus(): void;
  setSelectionRange(start: number, end: number): void;
}

export interface Pair {
  txt: TextBox;
  stBeforeStr?: string;
  stEndStr?: string;
  bDetectLeft?: boolean;
  bDetectRight?: boolean;
  nLeftSelectAdj?: number;
  nRightSelectAdj?: number;
  bSelectInsertStr?: boolean;
}

const linesOf = (box: TextBox): string[] => box.value.split("\n");
const plain = (line = ""): string => line.replace(/[\r\n]/g, "");

/** Position of the first character in the caret's line. */
export const lineStartOf = ({ value, selectionStart: start }: TextBox): number =>
  start === 0 ? 0 : value.lastIndexOf("\n", start - 1) + 1;
export const GetSelectText = (box: TextBox): string => box.value.slice(box.selectionStart, box.selectionEnd);
export const GetCursorLineIndex = (box: TextBox): number =>
  box.value.slice(0, box.selectionStart).split("\n").length - 1;
export const GetLineCntByRowNumber = ({ txt, nRowNumber }: { txt: TextBox; nRowNumber: number }): string =>
  plain(linesOf(txt)[nRowNumber]);
export const GetCursorLineCnt = (box: TextBox): string =>
  GetLineCntByRowNumber({ txt: box, nRowNumber: GetCursorLineIndex(box) });

/** Returns a pair's markup. `left` and `right` tell whether it must be found on that side; an empty string needn't. */
function sides({ stBeforeStr = "", stEndStr = "", bDetectLeft = true, bDetectRight = true }: Pair) {
  const left = bDetectLeft && stBeforeStr !== "";
  const right = bDetectRight && stEndStr !== "";
  return { before: stBeforeStr, end: stEndStr, left, right };
}

function isWrapped(text: string, pair: Pair): boolean {
  const { before, end, left, right } = sides(pair);
  return (left || right) && (!left || text.startsWith(before)) && (!right || text.endsWith(end));
}

export const IsSelectExist = (pair: Pair): boolean => isWrapped(GetSelectText(pair.txt), pair);
export const IsCursorLineHeadAndEndExist = (pair: Pair): boolean => isWrapped(GetCursorLineCnt(pair.txt), pair);

export function IsOuterExist(pair: Pair & { nFindStart?: number; nFindEnd?: number }): boolean {
  const { before, end, left, right } = sides(pair);
  if (before + end === "") return false;
  const { value, selectionStart, selectionEnd } = pair.txt;
  const start = selectionStart - before.length;
  if (left && (start < 0 || value.slice(start, selectionStart) !== before)) return false;
  if (right && value.slice(selectionEnd, selectionEnd + end.length) !== end) return false;
  Object.assign(pair, { nFindStart: start, nFindEnd: selectionEnd });
  return true;
}

export function IsWholeLineSelect(o: { txt: TextBox; stExcludeHeadStr?: string; bUseExclude?: boolean }): boolean {
  const [line, selected, head] = [GetCursorLineCnt(o.txt), GetSelectText(o.txt), o.stExcludeHeadStr ?? ""];
  if (selected === line) return true;
  if (!line.startsWith(head) || line.slice(head.length) !== selected) return false;
  o.bUseExclude = true;
  return true;
}

export const IsInLineHead = ({ txt, stStr }: { txt?: TextBox; stStr?: string }): boolean =>
  !!txt && !!stStr && GetCursorLineCnt(txt).startsWith(stStr);
export const IsExistSelectText = ({ txt }: { txt: TextBox }): boolean => GetSelectText(txt) !== "";
export const IsMultiLineExistSelectText = ({ txt }: { txt: TextBox }): boolean => GetSelectText(txt).includes("\n");

export function IsMultiLineWholeSelect({ txt }: { txt: TextBox }): boolean {
  const selected = GetSelectText(txt).split("\n");
  const first = GetCursorLineIndex(txt);
  return (
    GetSelectText(txt) !== "" &&
    selected.join("") ===
      linesOf(txt)
        .slice(first, first + selected.length)
        .join("")
  );
}

export function IsSelectTextBeforeExistEmptyLine({ txt }: { txt: TextBox }): boolean {
  const index = GetCursorLineIndex(txt);
  return index > 0 && plain(linesOf(txt)[index - 1]) === "";
}

export function IsSelectTextAfterExistEmptyLine({ txt }: { txt: TextBox }): boolean {
  const next = linesOf(txt)[GetCursorLineIndex(txt) + 1];
  return next !== undefined && plain(next) === "";
}

export const pixels = (style: string, otherwise = 0): number => Number.parseFloat(style) || otherwise;

export function SelectText(box: TextBox, start: number, end: number): void {
  box.focus();
  box.setSelectionRange(Math.max(0, start), Math.max(0, end));
}

/** Inserts the text like typed input, because setting `value` would clear the browser's undo history. */
function typeOver(box: TextBox, start: number, end: number, text: string): boolean {
  if (!globalThis.document?.execCommand) return false;
  SelectText(box, start, end);
  // a hidden text box can't get the focus
  if (document.activeElement !== (box as unknown)) return false;
  return document.execCommand(text === "" ? "delete" : "insertText", false, text);
}

/** Replaces a part of the text. The caller must set the selection afterwards. */
export function replaceRange(box: TextBox, start: number, end: number, text: string): void {
  const value = box.value.slice(0, start) + text + box.value.slice(end);
  if (value !== box.value && !typeOver(box, start, end, text)) box.value = value;
}

export function CoverStr({ txt, stInsertStr }: { txt: TextBox; stInsertStr: string }): void {
  const start = txt.selectionStart;
  replaceRange(txt, start, txt.selectionEnd, stInsertStr);
  SelectText(txt, start, start + stInsertStr.length);
}

/** Inserts HTML, such as an emoji, at the selection of an editable element; without a selection at its end. */
function insertMarkup(block: HTMLElement, markup: string): void {
  const selection = getSelection();
  const range = selection && selection.rangeCount > 0 ? selection.getRangeAt(0) : null;
  const piece = document.createRange().createContextualFragment(sanitize(markup));
  const last = piece.lastChild;
  block.contentEditable = "false";
  if (range && last && block.contains(range.commonAncestorContainer)) {
    range.deleteContents();
    range.insertNode(piece);
    range.setStartAfter(last);
    range.collapse(true);
  } else {
    block.append(piece);
  }
  block.contentEditable = "true";
  selection?.removeAllRanges();
  if (range && last && block.contains(range.commonAncestorContainer)) selection?.addRange(range);
}

export function InsertStrByCursor(o: InsertOptions | { txt: HTMLElement; stInsertStr: string; bIsDiv: true }): void {
  if (o.bIsDiv) insertMarkup(o.txt, o.stInsertStr);
  else insertText(o);
}

interface InsertOptions {
  txt: TextBox;
  stInsertStr: string;
  bIsDiv?: false;
  bNeedAddPrefixSpace?: boolean;
  bSelectInsertStr?: boolean;
  nLeftSelectAdj?: number;
  nRightSelectAdj?: number;
}

function insertText(o: InsertOptions): void {
  const { txt, bNeedAddPrefixSpace, bSelectInsertStr = true, nLeftSelectAdj = 0, nRightSelectAdj = 0 } = o;
  const { selectionStart: start, selectionEnd: end, value } = txt;
  const needsBlank = bNeedAddPrefixSpace && start > 0 && !/[\r\n]/.test(value[start - 1]!);
  const text = (needsBlank ? " " : "") + o.stInsertStr;
  replaceRange(txt, start, end, text);
  const last = start + text.length + nRightSelectAdj;
  SelectText(txt, bSelectInsertStr ? start + (start === 0 ? 0 : nLeftSelectAdj) : last, last);
}

/**
 * Changes the line of the caret. Afterwards selects the text from the old caret position to `last`, unless
 * `bSelectInsertStr` is false.
 * @param last position in the whole text
 */
function changeLine(pair: Pair, change: (line: string) => string, last: number): void {
  const { txt, nLeftSelectAdj = 0, nRightSelectAdj = 0, bSelectInsertStr = true } = pair;
  const first = txt.selectionStart + nLeftSelectAdj;
  const lineStart = lineStartOf(txt);
  const line = linesOf(txt)[GetCursorLineIndex(txt)]!;
  replaceRange(txt, lineStart, lineStart + line.length, change(line));
  SelectText(txt, first, bSelectInsertStr ? last + nRightSelectAdj : first);
}

export function InsertLineHeadAndEnd(pair: Pair): void {
  const { txt, stBeforeStr = "", stEndStr = "" } = pair;
  changeLine(pair, (line) => stBeforeStr + line + stEndStr, txt.selectionEnd + stBeforeStr.length + stEndStr.length);
}

export function RemoveLineHeadAndEnd(pair: Pair): void {
  const { txt, stBeforeStr = "", stEndStr = "", nLeftSelectAdj = 0 } = pair;
  const withoutBoth = (line: string) => {
    const rest = line.slice(stBeforeStr.length);
    const end = stEndStr === "" ? -1 : rest.lastIndexOf(stEndStr);
    return end < 0 ? rest : rest.slice(0, end);
  };
  changeLine(pair, withoutBoth, txt.selectionEnd + nLeftSelectAdj);
}

/** Lets a text box grow with its content. Its initial height is the minimum. */
export function TextAreaAutoHeight(
  box: HTMLTextAreaElement,
  extra = 10,
  maximum?: number,
): { fnAutoHeight: () => void } {
  const style = getComputedStyle(box);
  const least = pixels(style.height, 100);
  const padding = style.boxSizing === "border-box" ? 0 : pixels(style.paddingTop) + pixels(style.paddingBottom);
  let height = least;
  let length = -1;
  box.style.resize = "none";
  const fnAutoHeight = () => {
    if (box.value.length === length) return;
    length = box.value.length;
    const scroller = scrollerOf(box) ?? document.scrollingElement;
    const top = scroller?.scrollTop ?? 0;
    const before = height;
    height = least;
    box.style.height = `${least}px`;
    const needed = box.scrollHeight;
    if (needed > least) {
      const isTooTall = maximum !== undefined && needed > maximum;
      height = (isTooTall ? maximum : needed) - padding + extra;
      box.style.height = `${height}px`;
      box.style.overflowY = isTooTall ? "auto" : "hidden";
    }
    // keep the line with the caret in view
    if (scroller && document.activeElement === box) scroller.scrollTop = top + height - before;
  };
  for (const event of ["input", "change", "focus"]) box.addEventListener(event, fnAutoHeight);
  fnAutoHeight();
  return { fnAutoHeight };
}
