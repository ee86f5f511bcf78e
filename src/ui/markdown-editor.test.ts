/*
 * Tests the markdown editor and its selection helpers with plain strings, in which bars mark the
 * caret or the selection. `boxWith` turns such a string into a text box, `editorWith` puts an
 * editor on top of it, and `shown` turns the box back into a string with bars, so that a test
 * compares text and selection at once. The language pack has to be set before the tests run,
 * because the editor looks up the words for links, pictures and tables when an action runs.
 */
import { beforeAll, describe, expect, it } from "vitest";
import english from "../../lpk/en/main/discussion.json" with { type: "json" };
import { setLanguagePack } from "../app/lpk.ts";
import { CLangPack } from "../core/lang-pack.ts";
import { CMarkDownEditor } from "./markdown-editor.ts";
import * as TEXT from "./text-edit.ts";

beforeAll(() => setLanguagePack(new CLangPack(english)));

/** In "ab|cd|e" "cd" is selected; in "ab|" the caret is at the end. */
function boxWith(marked: string): TEXT.TextBox {
  // With one bar, `after` stays undefined and the second part is the text behind the caret: "a|b"
  // gives the value "ab" with start and end 1. With two bars, `after` is at least "", so "|abc|"
  // selects 0 to 3.
  const [before = "", selected = "", after] = marked.split("|");
  const value = after === undefined ? before + selected : before + selected + after;
  const end = after === undefined ? before.length : before.length + selected.length;
  // A new editor makes its own detached box, so cases don't share one.
  const box = new CMarkDownEditor().getTextBox();
  return Object.assign(box, { value, selectionStart: before.length, selectionEnd: end });
}

function shown({ value, selectionStart: start, selectionEnd: end }: TEXT.TextBox): string {
  const selected = start === end ? "" : `${value.slice(start, end)}|`;
  return `${value.slice(0, start)}|${selected}${value.slice(end)}`;
}

function editorWith(marked: string): CMarkDownEditor {
  const editor = new CMarkDownEditor();
  const box = boxWith(marked);
  editor.attachTextBox(box);
  // Attaching has just overwritten the box with the editor's text, which is still empty. So the
  // marked text is parsed again and put back, together with its selection.
  const { value, selectionStart, selectionEnd } = boxWith(marked);
  Object.assign(box, { value, selectionStart, selectionEnd });
  return editor;
}

type Action = (editor: CMarkDownEditor) => void;
const bold: Action = (editor) => editor.Bold();
const quote: Action = (editor) => editor.toggleQuote();
const bullets: Action = (editor) => editor.toggleBulletList();
const numbers: Action = (editor) => editor.toggleNumberedList();
const title: Action = (editor) => editor.toggleHeading(2);
const code: Action = (editor) => editor.toggleCode();
/**
 * The blanks at the line ends matter, because the results are compared exactly.
 */
const table = `Header 1  | Header 2  | Header 3   \n------- | ------- | -------  \n${"Column 1 | Column 2 | Column 3  \n".repeat(3)}`;

describe("toolbar", () => {
  // Each row has the text, the action, the result, and optionally the result of repeating the
  // action. Repeating doesn't always undo: a heading on a line that is already one starts another
  // heading above it.
  it.each<[string, Action, string, string?]>([
    ["abc|", bold, "**abc|**", "abc|"],
    ["**abc**|\nnext", bold, "abc|\nnext"],
    ["a|bc|", bold, "a**|bc|**", "a|bc|"],
    ["x |**bc**|", bold, "x |bc|"],
    ["x\n*|*bc**", bold, "x\n|bc"],
    ["x\n**|", bold, "x\n|"],
    ["Ti|tle", title, "## Ti|tle", "## \n\n## Ti|tle"],
    ["|a\nb\nc|", bullets, "|- a\n- b\n- c|", "|a\nb\nc|"],
    ["a|b\nc|d", bullets, "a\n\n|- b\n- c|\n\nd"],
    ["|a\nb|", numbers, "|1. a\n2. b|", "|a\nb|"],
    ["x|", numbers, "x\n\n|1. |\n\n"],
    ["|", numbers, "|\n\n1. |\n\n"],
    ["x\n\n|abc|", numbers, "x\n\n|1. abc|\n"],
    ["1. |abcdef|", numbers, "abc|def|"],
    ["ab|cd|ef", quote, "ab\n\n> |cd|\nef"],
    ["|abc|", quote, "\n> |abc|\n"],
    ["> |abc|", quote, "|abc|"],
    ["|x\ny|", code, "```\n|x\ny|\n\n```"],
    ["|xy|", code, "`|xy|`", "|xy|"],
    ["|abc|", (editor) => editor.insertLink(), "[Link description](|abc|)"],
    ["|", (editor) => editor.insertPicture(), "![Image alternative](|http://www.example.com/image.png|)"],
    ["|abc|", (editor) => editor.insertPicture({ stUrl: "/a" }), "![Image alternative](|/a|)"],
    ["|", (editor) => editor.insertTable(), `${table}|`, "|"],
  ])("%j", (text, action, once, twice) => {
    const editor = editorWith(text);
    action(editor);
    expect(shown(editor.getTextBox())).toBe(once);
    if (twice === undefined) return;
    action(editor);
    expect(shown(editor.getTextBox())).toBe(twice);
  });

  it("fires events for changes, and hands the text over to the next text area", () => {
    const editor = editorWith("a|");
    const heard: string[] = [];
    editor.on("change", () => heard.push("change")).on("keyup", () => heard.push("keyup"));
    editor.Bold();
    // The new box starts empty and receives "**a**". Attaching fires nothing, so only the two
    // events from `Bold` are heard.
    editor.attachTextBox(boxWith("|"));
    expect([heard, editor.GetValue()]).toEqual([["change", "keyup"], "**a**"]);
  });
});

describe("text box", () => {
  // The first check wants the markup inside the selection, the second directly outside it. Empty
  // markup never counts as found.
  it.each([
    [TEXT.isSelectionWrappedInMarkup, "|**a**|", "**", "**", true],
    [TEXT.isSelectionWrappedInMarkup, "**|a|**", "**", "**", false],
    [TEXT.isSelectionWrappedInMarkup, "|a|", "", "", false],
    [TEXT.isMarkupAroundSelection, "**|a|**", "**", "**", true],
    [TEXT.isMarkupAroundSelection, "|a|**", "**", "**", false],
    [TEXT.isMarkupAroundSelection, "|a|", "", "", false],
    [TEXT.isCaretLineWrappedInMarkup, "x\n_a|b_", "_", "_", true],
  ])("finds markup around the selection: %o in %j", (test, text, stBeforeStr, stEndStr, result) => {
    expect(test({ txt: boxWith(text), stBeforeStr, stEndStr })).toBe(result);
  });

  // No space is added at the beginning of the text or after a line break.
  it.each([
    ["|", "x|"],
    ["a|", "a x|"],
    ["a\n|", "a\nx|"],
  ])("adds a space only between words: %j", (text, result) => {
    const txt = boxWith(text);
    TEXT.InsertStrByCursor({ txt, stInsertStr: "x", bNeedAddPrefixSpace: true, bSelectInsertStr: false });
    expect(shown(txt)).toBe(result);
  });

  it("reads lines without line breaks, and finds empty lines", () => {
    // Rows count from 0, and a row behind the end gives "". The first line has no previous line,
    // which counts as not empty.
    expect(TEXT.getLineText({ txt: boxWith("a\r\nb"), nRowNumber: 0 })).toBe("a");
    expect(TEXT.getLineText({ txt: boxWith("a"), nRowNumber: 1 })).toBe("");
    const empty = ["|a", "\n|a", "a\n|b"].map((text) => TEXT.isPreviousLineEmpty({ txt: boxWith(text) }));
    expect(empty).toEqual([false, true, false]);
  });
});

it("the toolbar changes nothing during a preview; `val` also changes the preview", () => {
  const editor = editorWith("a|");
  editor.togglePreview();
  for (const change of [bold, numbers, bullets, code]) change(editor);
  expect([editor.GetValue(), editor.state.preview]).toEqual(["a", "a"]);
  // An empty preview is still a preview, because only null means off. That is why the next toggle
  // closes it.
  editor.val("");
  expect(editor.state.preview).toBe("");
  editor.togglePreview();
  expect(editor.bIsPreview).toBe(false);
});
