/** The global `TOOLS.TEXT`: functions for text fields. The markdown editor uses some of them, too: ui/text-edit.ts. */

import type { MarkupOptions, TextBox } from "../../ui/text-edit.ts";
import * as textEdit from "../../ui/text-edit.ts";

const { GetSelectText, parsePixels, SelectText } = textEdit;

const GetStartPos = (box: TextBox): number => box.selectionStart;

const GetEndPos = (box: TextBox): number => box.selectionEnd;

const GetStyle = ({ txt, stAtt }: { txt?: Element; stAtt?: string }): unknown =>
  txt && stAtt ? getComputedStyle(txt)[stAtt as keyof CSSStyleDeclaration] : {};

const IsSingleLineExistSelectText = (options: { txt: TextBox }): boolean =>
  textEdit.IsExistSelectText(options) && !textEdit.isSelectionMultiLine(options);

/** Estimates the caret's position: wide characters count as one font size, others as half of it. */
function GetCursorLeftTop(options: { txt: HTMLTextAreaElement; nLineHeight?: number }): {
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

const CursorIsLineEnd = ({ txt }: { txt: TextBox }): boolean =>
  txt.selectionStart === txt.value.length || txt.value[txt.selectionStart] === "\n";

/** Works for a text field, and for an editable element if nothing is selected. */
function MoveCursorToEnd(box: HTMLTextAreaElement | HTMLElement): void {
  if ("setSelectionRange" in box) {
    SelectText(box, box.value.length, box.value.length);
    return;
  }
  const selection = getSelection();
  if (!selection || selection.rangeCount > 0) return;
  selection.selectAllChildren(box);
  selection.collapseToEnd();
}

function InsertStr(box: TextBox, text: string, position = box.selectionStart): void {
  box.value = box.value.slice(0, position) + text + box.value.slice(position);
}

/** Adds markup on both sides of the selection. */
function InsertStrBySelectText(pair: MarkupOptions): void {
  const { txt, stBeforeStr = "", stEndStr = "", nLeftSelectAdj = 0, nRightSelectAdj = 0 } = pair;
  const { selectionStart: start, selectionEnd: end } = txt;
  const surroundedText = stBeforeStr + GetSelectText(txt) + stEndStr;
  textEdit.replaceRange(txt, start, end, surroundedText);
  SelectText(txt, start + nLeftSelectAdj, start + surroundedText.length + nRightSelectAdj);
}

/** Calls `letTextAreaGrow` as soon as the text areas are visible. */
export function RegistTextAreaAutoHeight(boxes: HTMLTextAreaElement | HTMLTextAreaElement[]): void {
  for (const box of [boxes].flat()) {
    const observer = new ResizeObserver(() => {
      if (box.offsetHeight === 0) return;
      observer.disconnect();
      textEdit.letTextAreaGrow(box);
    });
    observer.observe(box);
  }
}

const functionsByOldName = {
  ...textEdit,
  CoverStr: textEdit.replaceSelection,
  GetCursorLineCnt: textEdit.getCaretLineText,
  GetCursorLineIndex: textEdit.getCaretLineIndex,
  GetLineCntByRowNumber: textEdit.getLineText,
  InsertLineHeadAndEnd: textEdit.addMarkupAroundLine,
  IsCursorLineHeadAndEndExist: textEdit.isCaretLineWrappedInMarkup,
  IsMultiLineExistSelectText: textEdit.isSelectionMultiLine,
  IsMultiLineWholeSelect: textEdit.areWholeLinesSelected,
  IsOuterExist: textEdit.isMarkupAroundSelection,
  IsSelectExist: textEdit.isSelectionWrappedInMarkup,
  IsSelectTextAfterExistEmptyLine: textEdit.isNextLineEmpty,
  IsSelectTextBeforeExistEmptyLine: textEdit.isPreviousLineEmpty,
  IsWholeLineSelect: textEdit.isWholeLineSelected,
  RemoveLineHeadAndEnd: textEdit.removeMarkupAroundLine,
  TextAreaAutoHeight: textEdit.letTextAreaGrow,
  CursorIsLineEnd,
  GetCursorLeftTop,
  GetCursorPosition: GetStartPos,
  GetEndPos,
  GetStartPos,
  InsertStr,
  InsertStrBySelectText,
  IsSingleLineExistSelectText,
  MoveCursorToEnd,
  RegistTextAreaAutoHeight,
};

/** These functions return undefined if the caller passes no field, except the last two. */
export const TEXT = {
  ...Object.fromEntries(
    Object.entries(functionsByOldName).map(([name, run]) => [
      name,
      (first?: { txt?: unknown } | Element, ...rest: unknown[]) =>
        first instanceof Element || first?.txt ? (run as (...all: unknown[]) => unknown)(first, ...rest) : undefined,
    ]),
  ),
  GetStyle,
  IsInLineHead: textEdit.doesCaretLineStartWith,
};
