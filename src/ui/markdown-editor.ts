/** Edits markdown around the selection. Most actions remove the markup again if they are repeated. */
import { shallowReactive } from "vue";
import { lpk } from "../app/lpk.ts";
import { IsMobileRuntime } from "../app/page.ts";
import { addAliases } from "../core/aliases.ts";
import * as TEXT from "./text-edit.ts";

export interface EditorPicture {
  src: string;
  srcset?: string;
  text: string;
  /** Address of the picture in the markdown, if it isn't `src`. */
  stUrl?: string;
}

/**
 * Receives the editor itself, so a listener can read the new text with `GetValue`.
 */
type EditorListener = (editor: CMarkDownEditor) => void;

export interface EditorOptions {
  placeHodler?: string;
  bHideTbar?: boolean;
  /**
   * Kept as a function and not called by the constructor, so it can return a current list whenever
   * it is called.
   */
  fnLoadPic?: () => EditorPicture[];
}

/** Holds the text while there is no text area. */
const makeDetachedTextBox = (): TEXT.TextBox => ({
  value: "",
  selectionStart: 0,
  selectionEnd: 0,
  focus() {},
  // Uses `this`, so it must be called as a method of the box. `removePrefix` relies on it while no
  // text area is attached.
  setSelectionRange(start, end) {
    Object.assign(this, { selectionStart: start, selectionEnd: end });
  },
});

/**
 * The text lives in the current text box, not in a second copy here. Toolbar actions go through
 * `changeText`, which blocks them during a preview and reports the change afterwards. `SetValue`,
 * `val` and `removePrefix` bypass it, so they also work during a preview and fire no events.
 */
export class CMarkDownEditor {
  /**
   * The view can watch this, but not the text box. The preview is therefore a copy of the text,
   * which `SetValue` has to renew.
   */
  readonly state = shallowReactive({
    /** The markdown that the preview shows; null if the preview is off. */
    preview: null as string | null,
  });
  readonly stEndOfLine = "\n";
  readonly bIsInMobile = IsMobileRuntime();
  readonly placeholder: string;
  readonly bHideTbar: boolean; // hides the toolbar
  readonly getInsertablePictures: () => EditorPicture[];
  readonly listenersByEvent: Record<string, EditorListener[]> = {};
  private textBox = makeDetachedTextBox();
  private adjustHeight: () => void = () => {};
  private isComposing = false;
  /** Changing the text during IME input would break it, so changes wait here. */
  private changesAfterComposing: (() => void)[] = [];

  constructor({ placeHodler = "", bHideTbar = false, fnLoadPic = () => [] }: EditorOptions = {}) {
    this.placeholder = placeHodler;
    this.bHideTbar = bHideTbar;
    this.getInsertablePictures = fnLoadPic;
  }

  /** Called by the view with its text area, which takes over the current text. */
  attachTextBox(box: TEXT.TextBox, adjustHeight: () => void = () => {}): void {
    // Attaching the same box again does nothing; a new `adjustHeight` is ignored then.
    if (box === this.textBox) return;
    // Runs the waiting changes on the old box before its text is copied. Otherwise they would run
    // on the new one, or wait for an input that has ended.
    this.setComposing(false);
    box.value = this.textBox.value;
    this.textBox = box;
    this.adjustHeight = adjustHeight;
    adjustHeight();
  }

  /**
   * Compares with null, because the preview of an empty text is "".
   */
  get bIsPreview(): boolean {
    return this.state.preview !== null;
  }
  togglePreview(): void {
    this.state.preview = this.bIsPreview ? null : this.GetValue();
  }
  closePreview(): void {
    this.state.preview = null;
  }

  /**
   * An arrow function, like the actions below that are fields, so it can be passed on without
   * losing `this`.
   */
  getTextBox = (): TEXT.TextBox => this.textBox;
  GetValue = (): string => this.textBox.value;
  SetValue(text: string): void {
    this.textBox.value = text;
    if (this.bIsPreview) this.state.preview = text;
  }
  /** Sets the text if one is given. Returns the current text. */
  val(text?: string): string {
    // Only undefined means "no text": `val("")` clears the editor.
    if (text !== undefined) {
      this.SetValue(text);
      this.adjustHeight();
    }
    return this.GetValue();
  }

  setComposing(isComposing: boolean): void {
    this.isComposing = isComposing;
    if (isComposing) return;
    // `splice(0)` empties the list before the first change runs, so no change runs twice.
    // `isComposing` is already false here, so `removePrefix` doesn't queue itself again.
    for (const makeChange of this.changesAfterComposing.splice(0)) makeChange();
  }

  /** Removes this text from the beginning, and keeps the selection: the user may be typing behind it. */
  removePrefix(text: string): void {
    if (this.isComposing) {
      // The whole call is repeated later, so the prefix is compared with the text as it is then.
      // If the user has changed the beginning, nothing is removed.
      this.changesAfterComposing.push(() => this.removePrefix(text));
      return;
    }
    // Read before `val`, because setting the value of a text area moves its caret.
    const { value, selectionStart, selectionEnd } = this.textBox;
    if (text === "" || !value.startsWith(text)) return;
    this.val(value.slice(text.length));
    // Moves both ends back by the removed length, but not below 0: without a prefix of 3
    // characters, 5 becomes 2 and 1 becomes 0.
    this.textBox.setSelectionRange(
      ...([selectionStart, selectionEnd].map((at) => Math.max(0, at - text.length)) as [number, number]),
    );
  }

  on(name: string, listener: EditorListener): this {
    // Makes a new array, so a listener that is added while an event fires is first called at the
    // next event. Adding a listener twice calls it twice.
    this.listenersByEvent[name] = [...(this.listenersByEvent[name] ?? []), listener];
    return this;
  }
  FireEvent(name: string): void {
    for (const listener of this.listenersByEvent[name] ?? []) listener(this);
  }
  notifyTextChange(): void {
    this.adjustHeight();
    this.FireEvent("change");
    this.FireEvent("keyup");
  }
  focus = (): void => this.textBox.focus();
  /**
   * The detached box has no `blur`, so the call is optional.
   */
  blur = (): void => (this.textBox as Partial<HTMLElement>).blur?.();

  Bold = (): void => this.toggleSurroundingMarkup("**", "**");
  Italic = (): void => this.toggleSurroundingMarkup("_", "_");
  strikeThrough = (): void => this.toggleSurroundingMarkup("~~", "~~");
  toggleHeading = (level: number): void => this.toggleLinePrefix(`${"#".repeat(level)} `);
  toggleBulletList = (): void => this.toggleLinePrefix("- ");
  /**
   * This prefix begins with the one for bullets. So `toggleBulletList` on several selected lines
   * turns "- [] a" into "[] a".
   */
  toggleCheckList = (): void => this.toggleLinePrefix("- [] ");
  toggleQuote = (): void => this.toggleLinePrefix("> ");

  toggleCode(): void {
    const isBlock = TEXT.isSelectionMultiLine({ txt: this.textBox });
    if (isBlock) this.toggleSurroundingMarkup(`\`\`\`\n`, `\n\n\`\`\``);
    else this.toggleSurroundingMarkup("`", "`");
  }

  insertTable(): void {
    const makeRow = (key: string) => [1, 2, 3].map((column) => lpk(key, { COLUMN: column })).join(" | ");
    const bodyRow = `${makeRow("markdown.Grid Column")}  \n`;
    // The whole table is the opening markup and the closing one is empty. So a second call with
    // the caret right behind the table finds the same text and removes it.
    this.toggleSurroundingMarkup(
      `${makeRow("markdown.Grid Header")}  \n------- | ------- | -------  \n${bodyRow}${bodyRow}${bodyRow}`,
      "",
    );
  }

  insertLink = (address?: string): void =>
    this.insertLinkOrPicture(`[${lpk("markdown.Link Desc")}](`, address, lpk("markdown.Link Addr"));
  /**
   * Reads only `stUrl` from a picture. Without it, the address comes from the selection or the
   * sample.
   */
  insertPicture = ({ stUrl }: { stUrl?: string } = {}): void =>
    this.insertLinkOrPicture(`![${lpk("markdown.Pic Alt")}](`, stUrl, lpk("markdown.Pic Addr"));

  /** Changes the text, except during a preview. */
  private changeText(change: (txt: TEXT.TextBox) => void): void {
    if (this.bIsPreview) return;
    change(this.textBox);
    this.notifyTextChange();
  }

  /** Adds markup such as "**" on both sides of the selection or the caret's line, or removes it. */
  toggleSurroundingMarkup(stBeforeStr: string, stEndStr: string): void {
    this.changeText((txt) => {
      // `isMarkupAroundSelection` stores the positions it finds in this object, so they may only
      // be read after it has returned true.
      const markupOptions: Parameters<typeof TEXT.isMarkupAroundSelection>[0] = { txt, stBeforeStr, stEndStr };
      const [start, selected] = [txt.selectionStart, TEXT.GetSelectText(txt)];
      if (selected !== "" && TEXT.isSelectionWrappedInMarkup(markupOptions)) {
        // For "**bc**" this is `slice(2, 4)`, so "bc" remains.
        const textWithoutMarkup = selected.slice(stBeforeStr.length, selected.length - stEndStr.length);
        TEXT.replaceSelection({ txt, stInsertStr: textWithoutMarkup });
      } else if (TEXT.isMarkupAroundSelection(markupOptions)) {
        // `nFindEnd` is where the closing markup begins, so its length is added. In "a**bc**" the
        // range 1 to 7 becomes "bc", and 1 to 3 is selected.
        TEXT.replaceRange(txt, markupOptions.nFindStart!, markupOptions.nFindEnd! + stEndStr.length, selected);
        TEXT.SelectText(txt, markupOptions.nFindStart!, markupOptions.nFindStart! + selected.length);
      } else if (selected !== "") {
        TEXT.replaceRange(txt, start, txt.selectionEnd, stBeforeStr + selected + stEndStr);
        TEXT.SelectText(txt, start + stBeforeStr.length, start + stBeforeStr.length + selected.length);
      } else if (TEXT.isCaretLineWrappedInMarkup(markupOptions)) {
        const [caret, line] = [start - TEXT.lineStartOf(txt), TEXT.getCaretLineText(txt)];
        const lengthWithoutMarkup = Math.max(0, line.length - stBeforeStr.length - stEndStr.length);
        // Keeps the caret at the same character, or moves it to the nearest end of the remaining
        // text. In "**abc**" with the caret at 7, 3 characters remain: min(5, 3) - 7 = -4, so the
        // caret ends at 3.
        const selectionShift = Math.min(Math.max(0, caret - stBeforeStr.length), lengthWithoutMarkup) - caret;
        TEXT.removeMarkupAroundLine({ ...markupOptions, bSelectInsertStr: false, nLeftSelectAdj: selectionShift });
      } else {
        TEXT.addMarkupAroundLine({ ...markupOptions, bSelectInsertStr: false, nLeftSelectAdj: stBeforeStr.length });
      }
    });
  }

  toggleLinePrefix(prefix: string): void {
    // The order matters: several lines are marked one by one, a caret marks its line, a fully
    // selected line is toggled, and part of a line moves to a line of its own.
    this.changeText((txt) => {
      if (TEXT.isSelectionMultiLine({ txt })) this.markLines(txt, () => prefix);
      else if (!TEXT.IsExistSelectText({ txt })) this.markCaretLine(txt, prefix);
      else if (TEXT.isWholeLineSelected({ txt, stExcludeHeadStr: prefix })) this.markWholeLine(txt, prefix, false);
      else this.insertAround(txt, `\n\n${prefix}`, "\n", 2 + prefix.length);
    });
  }

  toggleNumberedList(): void {
    const marker = "1. ";
    this.changeText((txt) => {
      if (TEXT.isSelectionMultiLine({ txt })) this.markLines(txt, (index) => `${index + 1}. `);
      else if (!TEXT.IsExistSelectText({ txt })) {
        const insertedText = `\n\n${marker}\n\n`;
        // Leaves out the two line breaks on each side, so that only the marker is selected: "x|"
        // becomes "x\n\n|1. |\n\n".
        TEXT.InsertStrByCursor({ txt, stInsertStr: insertedText, nLeftSelectAdj: 2, nRightSelectAdj: -2 });
      } else if (TEXT.isWholeLineSelected({ txt, stExcludeHeadStr: marker })) this.markWholeLine(txt, marker, true);
      else this.insertAround(txt, `\n\n${marker}`, "\n\n", 2, marker.length);
    });
  }

  /** Inserts text on both sides of the selection. Then selects it again, together with `extraSelected` characters before it. */
  private insertAround(
    txt: TEXT.TextBox,
    textBefore: string,
    textAfter: string,
    selectionOffset: number,
    extraSelected = 0,
  ): void {
    const [start, selected] = [txt.selectionStart, TEXT.GetSelectText(txt)];
    TEXT.replaceRange(txt, start, txt.selectionEnd, textBefore + selected + textAfter);
    // For a quote, "ab|cd|ef" has start 2 and offset 4, which selects 6 to 8, just "cd". A
    // numbered list uses offset 2 and 3 extra characters, which selects 4 to 9, "1. cd".
    TEXT.SelectText(txt, start + selectionOffset, start + selectionOffset + extraSelected + selected.length);
  }

  private markCaretLine(txt: TEXT.TextBox, prefix: string): void {
    const lineStartsWithPrefix = TEXT.doesCaretLineStartWith({ txt, stStr: prefix });
    // A line that already has the prefix keeps it, and an empty marked line is added above. "##
    // Ti|tle" becomes "## \n\n## Ti|tle", with the caret moved from 5 to 10.
    const addedText = lineStartsWithPrefix ? `${prefix}\n\n` : prefix;
    const newCaret = txt.selectionStart + addedText.length;
    TEXT.addMarkupAroundLine({ txt, stBeforeStr: addedText, bSelectInsertStr: false });
    TEXT.SelectText(txt, newCaret, newCaret);
  }

  private markWholeLine(txt: TEXT.TextBox, prefix: string, selectMark: boolean): void {
    // Line, selection and positions are read first, because replacing the text changes them.
    const [line, selected] = [TEXT.getCaretLineText(txt), TEXT.GetSelectText(txt)];
    const [start, lineStart] = [txt.selectionStart, TEXT.lineStartOf(txt)];
    const lineEnd = lineStart + line.length;
    if (line.startsWith(prefix)) {
      const unmarkedLine = line.slice(prefix.length);
      TEXT.replaceRange(txt, lineStart, lineEnd, unmarkedLine);
      const selectionStart = selectMark ? start : lineStart;
      const selectionLength = selectMark ? Math.max(0, selected.length - prefix.length) : unmarkedLine.length;
      TEXT.SelectText(txt, selectionStart, selectionStart + selectionLength);
      return;
    }
    // Adds a line break only where the neighboring line isn't empty already. The first line has no
    // empty line before it, so "abc" becomes "\n> abc\n".
    const textBefore = (TEXT.isPreviousLineEmpty({ txt }) ? "" : "\n") + prefix;
    const textAfter = TEXT.isNextLineEmpty({ txt }) ? "" : "\n";
    TEXT.replaceRange(txt, lineStart, lineEnd, textBefore + line + textAfter);
    const textStart = lineStart + textBefore.length;
    // In "x\n\n|abc|" the line starts at 3 and the text behind "1. " at 6. A numbered list selects
    // 3 to 9, including the marker; other prefixes stay outside the selection.
    TEXT.SelectText(txt, selectMark ? textStart - prefix.length : textStart, textStart + selected.length);
  }

  /**
   * Toggles each line by itself, so "- a\nb" becomes "a\n- b". With numbers, a line counts as
   * marked only if it has the number of its position.
   */
  private markLines(txt: TEXT.TextBox, markerOf: (index: number) => string): void {
    const areWholeLinesSelected = TEXT.areWholeLinesSelected({ txt });
    let newlyMarkedLineCount = 0;
    const changedLines = TEXT.GetSelectText(txt)
      .split("\n")
      .map((line, index) => {
        const marker = markerOf(index);
        if (line.startsWith(marker)) return line.slice(marker.length);
        newlyMarkedLineCount += 1;
        return marker + line;
      });
    const changedText = changedLines.join("\n");
    // Whole lines can be replaced in place, and so can lines that only lost their markers.
    // Otherwise the selection may begin or end within a line, and empty lines must separate the
    // new list from the rest.
    if (areWholeLinesSelected || newlyMarkedLineCount === 0) {
      TEXT.replaceSelection({ txt, stInsertStr: changedText });
      return;
    }
    const start = txt.selectionStart;
    TEXT.replaceRange(txt, start, txt.selectionEnd, `\n\n${changedText}\n\n`);
    // Skips the two added line breaks: "a|b\nc|d" has start 1, so 3 to 10 is selected. At the very
    // beginning of the text, they are selected too.
    TEXT.SelectText(txt, start === 0 ? 0 : start + 2, start + 2 + changedText.length);
  }

  /** Inserts a link or a picture. Its address is the given one, the selected text, or a sample that typing replaces. */
  insertLinkOrPicture(before: string, address: string | undefined, sample: string): void {
    this.changeText((txt) => {
      // An empty address counts as missing, so the next choice is used.
      const linkAddress = address || TEXT.GetSelectText(txt) || sample;
      const start = txt.selectionStart;
      TEXT.replaceRange(txt, start, txt.selectionEnd, `${before}${linkAddress})`);
      TEXT.SelectText(txt, start + before.length, start + before.length + linkAddress.length);
    });
  }
}

addAliases(CMarkDownEditor, {
  placeHodler: "placeholder",
  fnLoadPic: "getInsertablePictures",
  iEvents: "listenersByEvent",
  Preview: "togglePreview",
  GetDomTxt: "getTextBox",
  FireEventTxtEvent: "notifyTextChange",
  Delete: "strikeThrough",
  Head: "toggleHeading",
  UnOrderList: "toggleBulletList",
  CheckList: "toggleCheckList",
  Ref: "toggleQuote",
  Code: "toggleCode",
  Grid: "insertTable",
  Pic: "insertPicture",
  Link: "insertLink",
  TypeTwo: "toggleSurroundingMarkup",
  TypeOne: "toggleLinePrefix",
  TypeThree: "insertLinkOrPicture",
  OrderList: "toggleNumberedList",
});
