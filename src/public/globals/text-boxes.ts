/** Functions for text fields that only third-party code uses. The markdown editor uses those in ui/text-edit.ts. */
import {
  GetSelectText,
  IsExistSelectText,
  isSelectionMultiLine,
  letTextAreaGrow,
  type MarkupOptions,
  parsePixels,
  replaceRange,
  SelectText,
  type TextBox,
} from "../../ui/text-edit.ts";

const getSelectionStart = (box: TextBox): number => box.selectionStart;

const getSelectionEnd = (box: TextBox): number => box.selectionEnd;

const readStyle = ({ txt, stAtt }: { txt?: Element; stAtt?: string }): unknown =>
  txt && stAtt ? getComputedStyle(txt)[stAtt as keyof CSSStyleDeclaration] : {};

const isSelectionInOneLine = (options: { txt: TextBox }): boolean =>
  IsExistSelectText(options) && !isSelectionMultiLine(options);

/** Estimates the caret's position: wide characters count as one font size, others as half of it. */
function estimateCursorPlace(options: { txt: HTMLTextAreaElement; nLineHeight?: number }): {
  left: number;
  top: number;
} {
  const style = getComputedStyle(options.txt);
  const [size, padding] = [parsePixels(style.fontSize, 16), parsePixels(style.paddingLeft)];
  const lineWidth = Math.max(size, parsePixels(style.width) - 2 * padding);
  const lineWidths = options.txt.value
    .slice(0, options.txt.selectionStart)
    .split("\n")
    .map((line) => [...line].reduce((sum, character) => sum + (character > "\u00ff" ? size : size / 2), 0));
  const lastLineWidth = lineWidths.pop()!;
  const rowCount = lineWidths.reduce(
    (sum, width) => sum + Math.max(1, Math.ceil(width / lineWidth)),
    Math.floor(lastLineWidth / lineWidth),
  );
  return {
    left: padding + (lastLineWidth % lineWidth),
    top: rowCount * parsePixels(style.lineHeight, options.nLineHeight ?? 20),
  };
}

const isCursorAtLineEnd = ({ txt }: { txt: TextBox }): boolean =>
  txt.selectionStart === txt.value.length || txt.value[txt.selectionStart] === "\n";

/** Works for a text field, and for an editable element if nothing is selected. */
function moveCursorToEnd(box: HTMLTextAreaElement | HTMLElement): void {
  if ("setSelectionRange" in box) {
    SelectText(box, box.value.length, box.value.length);
    return;
  }
  const selection = getSelection();
  if (!selection || selection.rangeCount > 0) return;
  selection.selectAllChildren(box);
  selection.collapseToEnd();
}

function insertText(box: TextBox, text: string, position = box.selectionStart): void {
  box.value = box.value.slice(0, position) + text + box.value.slice(position);
}

function wrapSelection(pair: MarkupOptions): void {
  const { txt, stBeforeStr = "", stEndStr = "", nLeftSelectAdj = 0, nRightSelectAdj = 0 } = pair;
  const { selectionStart: start, selectionEnd: end } = txt;
  const surroundedText = stBeforeStr + GetSelectText(txt) + stEndStr;
  replaceRange(txt, start, end, surroundedText);
  SelectText(txt, start + nLeftSelectAdj, start + surroundedText.length + nRightSelectAdj);
}

/** Calls `letTextAreaGrow` as soon as the text areas are visible. */
function fitHeightWhenVisible(boxes: HTMLTextAreaElement | HTMLTextAreaElement[]): void {
  for (const box of [boxes].flat()) {
    const observer = new ResizeObserver(() => {
      if (box.offsetHeight === 0) return;
      observer.disconnect();
      letTextAreaGrow(box);
    });
    observer.observe(box);
  }
}

export {
  addMarkupAroundLine as InsertLineHeadAndEnd,
  areWholeLinesSelected as IsMultiLineWholeSelect,
  doesCaretLineStartWith as IsInLineHead,
  getCaretLineIndex as GetCursorLineIndex,
  getCaretLineText as GetCursorLineCnt,
  getLineText as GetLineCntByRowNumber,
  isCaretLineWrappedInMarkup as IsCursorLineHeadAndEndExist,
  isMarkupAroundSelection as IsOuterExist,
  isNextLineEmpty as IsSelectTextAfterExistEmptyLine,
  isPreviousLineEmpty as IsSelectTextBeforeExistEmptyLine,
  isSelectionMultiLine as IsMultiLineExistSelectText,
  isSelectionWrappedInMarkup as IsSelectExist,
  isWholeLineSelected as IsWholeLineSelect,
  letTextAreaGrow as TextAreaAutoHeight,
  removeMarkupAroundLine as RemoveLineHeadAndEnd,
  replaceSelection as CoverStr,
} from "../../ui/text-edit.ts";
export {
  estimateCursorPlace as GetCursorLeftTop,
  fitHeightWhenVisible as RegistTextAreaAutoHeight,
  getSelectionEnd as GetEndPos,
  getSelectionStart as GetStartPos,
  getSelectionStart as GetCursorPosition,
  insertText as InsertStr,
  isCursorAtLineEnd as CursorIsLineEnd,
  isSelectionInOneLine as IsSingleLineExistSelectText,
  moveCursorToEnd as MoveCursorToEnd,
  readStyle as GetStyle,
  wrapSelection as InsertStrBySelectText,
};
