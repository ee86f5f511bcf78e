/** Edits markdown around the selection. Most actions remove the markup again if they are repeated. */
import { shallowReactive } from "vue";
import { lpk } from "../app/lpk.ts";
import { IsMobileRuntime } from "../app/page.ts";
import * as TEXT from "./text-edit.ts";

export interface EditorPicture {
  src: string;
  srcset?: string;
  text: string;
  /** Address of the picture in the markdown, if it isn't `src`. */
  stUrl?: string;
}

type Listener = (editor: CMarkDownEditor) => void;

export interface EditorOptions {
  placeHodler?: string;
  bHideTbar?: boolean;
  fnLoadPic?: () => EditorPicture[];
}

const n = "\n";

/** Holds the text while there is no text area. */
const detachedBox = (): TEXT.TextBox => ({
  value: "",
  selectionStart: 0,
  selectionEnd: 0,
  focus() {},
  setSelectionRange(start, end) {
    Object.assign(this, { selectionStart: start, selectionEnd: end });
  },
});

export class CMarkDownEditor {
  readonly state = shallowReactive({
    /** The markdown that the preview shows; null if the preview is off. */
    preview: null as string | null,
  });
  readonly stEndOfLine = n;
  readonly bIsInMobile = IsMobileRuntime();
  readonly placeHodler: string;
  readonly bHideTbar: boolean;
  readonly fnLoadPic: () => EditorPicture[];
  private readonly iEvents = new Map<string, Listener[]>();
  private box = detachedBox();
  private adjustHeight: () => void = () => {};
  private isComposing = false;
  /** Changing the text during IME input would break it, so changes wait here. */
  private afterComposing: (() => void)[] = [];

  constructor({ placeHodler = "", bHideTbar = false, fnLoadPic = () => [] }: EditorOptions = {}) {
    this.placeHodler = placeHodler;
    this.bHideTbar = bHideTbar;
    this.fnLoadPic = fnLoadPic;
  }

  /** Called by the view with its text area, which takes over the current text. */
  attach(box: TEXT.TextBox, adjustHeight: () => void = () => {}): void {
    if (box === this.box) return;
    this.setComposing(false);
    box.value = this.box.value;
    this.box = box;
    this.adjustHeight = adjustHeight;
    adjustHeight();
  }

  get bIsPreview(): boolean {
    return this.state.preview !== null;
  }
  Preview(): void {
    this.state.preview = this.bIsPreview ? null : this.GetValue();
  }
  closePreview(): void {
    this.state.preview = null;
  }

  GetDomTxt = (): TEXT.TextBox => this.box;
  GetValue = (): string => this.box.value;
  SetValue(text: string): void {
    this.box.value = text;
    if (this.bIsPreview) this.state.preview = text;
  }
  val(text?: string): string {
    if (text !== undefined) {
      this.SetValue(text);
      this.adjustHeight();
    }
    return this.GetValue();
  }

  setComposing(isComposing: boolean): void {
    this.isComposing = isComposing;
    if (isComposing) return;
    for (const run of this.afterComposing.splice(0)) run();
  }

  /** Removes this text from the beginning, and keeps the selection: the user may be typing behind it. */
  removePrefix(text: string): void {
    if (this.isComposing) {
      this.afterComposing.push(() => this.removePrefix(text));
      return;
    }
    const { value, selectionStart, selectionEnd } = this.box;
    if (text === "" || !value.startsWith(text)) return;
    this.val(value.slice(text.length));
    this.box.setSelectionRange(
      ...([selectionStart, selectionEnd].map((at) => Math.max(0, at - text.length)) as [number, number]),
    );
  }

  on(name: string, listener: Listener): this {
    this.iEvents.set(name, [...(this.iEvents.get(name) ?? []), listener]);
    return this;
  }
  FireEvent(name: string): void {
    for (const listener of this.iEvents.get(name) ?? []) listener(this);
  }
  FireEventTxtEvent(): void {
    this.adjustHeight();
    this.FireEvent("change");
    this.FireEvent("keyup");
  }
  focus = (): void => this.box.focus();
  blur = (): void => (this.box as Partial<HTMLElement>).blur?.();

  Bold = (): void => this.TypeTwo("**", "**");
  Italic = (): void => this.TypeTwo("_", "_");
  Delete = (): void => this.TypeTwo("~~", "~~");
  Head = (level: number): void => this.TypeOne(`${"#".repeat(level)} `);
  UnOrderList = (): void => this.TypeOne("- ");
  CheckList = (): void => this.TypeOne("- [] ");
  Ref = (): void => this.TypeOne("> ");

  Code(): void {
    const isBlock = TEXT.IsMultiLineExistSelectText({ txt: this.box });
    if (isBlock) this.TypeTwo(`\`\`\`${n}`, `${n}${n}\`\`\``);
    else this.TypeTwo("`", "`");
  }

  Grid(): void {
    const row = (key: string) => [1, 2, 3].map((column) => lpk(key, { COLUMN: column })).join(" | ");
    const body = `${row("markdown.Grid Column")}  ${n}`;
    this.TypeTwo(`${row("markdown.Grid Header")}  ${n}------- | ------- | -------  ${n}${body}${body}${body}`, "");
  }

  Link = (address?: string): void =>
    this.TypeThree(`[${lpk("markdown.Link Desc")}](`, address, lpk("markdown.Link Addr"));
  Pic = ({ stUrl }: { stUrl?: string } = {}): void =>
    this.TypeThree(`![${lpk("markdown.Pic Alt")}](`, stUrl, lpk("markdown.Pic Addr"));

  /** Changes the text, except during a preview. */
  private edit(change: (txt: TEXT.TextBox) => void): void {
    if (this.bIsPreview) return;
    change(this.box);
    this.FireEventTxtEvent();
  }

  /** Adds markup such as "**" on both sides of the selection or the caret's line, or removes it. */
  TypeTwo(stBeforeStr: string, stEndStr: string): void {
    this.edit((txt) => {
      const pair: Parameters<typeof TEXT.IsOuterExist>[0] = { txt, stBeforeStr, stEndStr };
      const [start, selected] = [txt.selectionStart, TEXT.GetSelectText(txt)];
      if (selected !== "" && TEXT.IsSelectExist(pair)) {
        const text = selected.slice(stBeforeStr.length, selected.length - stEndStr.length);
        TEXT.CoverStr({ txt, stInsertStr: text });
      } else if (TEXT.IsOuterExist(pair)) {
        TEXT.replaceRange(txt, pair.nFindStart!, pair.nFindEnd! + stEndStr.length, selected);
        TEXT.SelectText(txt, pair.nFindStart!, pair.nFindStart! + selected.length);
      } else if (selected !== "") {
        TEXT.replaceRange(txt, start, txt.selectionEnd, stBeforeStr + selected + stEndStr);
        TEXT.SelectText(txt, start + stBeforeStr.length, start + stBeforeStr.length + selected.length);
      } else if (TEXT.IsCursorLineHeadAndEndExist(pair)) {
        const [caret, line] = [start - TEXT.lineStartOf(txt), TEXT.GetCursorLineCnt(txt)];
        const textLength = Math.max(0, line.length - stBeforeStr.length - stEndStr.length);
        const nLeftSelectAdj = Math.min(Math.max(0, caret - stBeforeStr.length), textLength) - caret;
        TEXT.RemoveLineHeadAndEnd({ ...pair, bSelectInsertStr: false, nLeftSelectAdj });
      } else {
        TEXT.InsertLineHeadAndEnd({ ...pair, bSelectInsertStr: false, nLeftSelectAdj: stBeforeStr.length });
      }
    });
  }

  /** Adds the prefix to the selected lines, or removes it. */
  TypeOne(prefix: string): void {
    this.edit((txt) => {
      if (TEXT.IsMultiLineExistSelectText({ txt })) this.markLines(txt, () => prefix);
      else if (!TEXT.IsExistSelectText({ txt })) this.markCaretLine(txt, prefix);
      else if (TEXT.IsWholeLineSelect({ txt, stExcludeHeadStr: prefix })) this.markWholeLine(txt, prefix, false);
      else this.insertAround(txt, n + n + prefix, n, n.length * 2 + prefix.length);
    });
  }

  OrderList(): void {
    const marker = "1. ";
    this.edit((txt) => {
      if (TEXT.IsMultiLineExistSelectText({ txt })) this.markLines(txt, (index) => `${index + 1}. `);
      else if (!TEXT.IsExistSelectText({ txt })) {
        const stInsertStr = n + n + marker + n + n;
        TEXT.InsertStrByCursor({ txt, stInsertStr, nLeftSelectAdj: 2, nRightSelectAdj: -2 });
      } else if (TEXT.IsWholeLineSelect({ txt, stExcludeHeadStr: marker })) this.markWholeLine(txt, marker, true);
      else this.insertAround(txt, n + n + marker, n + n, n.length * 2, marker.length);
    });
  }

  /** Inserts text on both sides of the selection. Then selects it again, together with `more` characters before it. */
  private insertAround(txt: TEXT.TextBox, before: string, end: string, skip: number, more = 0): void {
    const [start, selected] = [txt.selectionStart, TEXT.GetSelectText(txt)];
    TEXT.replaceRange(txt, start, txt.selectionEnd, before + selected + end);
    TEXT.SelectText(txt, start + skip, start + skip + more + selected.length);
  }

  private markCaretLine(txt: TEXT.TextBox, prefix: string): void {
    const isMarked = TEXT.IsInLineHead({ txt, stStr: prefix });
    const added = isMarked ? prefix + n + n : prefix;
    const caret = txt.selectionStart + added.length;
    TEXT.InsertLineHeadAndEnd({ txt, stBeforeStr: added, bSelectInsertStr: false });
    TEXT.SelectText(txt, caret, caret);
  }

  private markWholeLine(txt: TEXT.TextBox, prefix: string, selectMark: boolean): void {
    const [line, selected] = [TEXT.GetCursorLineCnt(txt), TEXT.GetSelectText(txt)];
    const [start, lineStart] = [txt.selectionStart, TEXT.lineStartOf(txt)];
    const lineEnd = lineStart + line.length;
    if (line.startsWith(prefix)) {
      const rest = line.slice(prefix.length);
      TEXT.replaceRange(txt, lineStart, lineEnd, rest);
      const first = selectMark ? start : lineStart;
      const length = selectMark ? Math.max(0, selected.length - prefix.length) : rest.length;
      TEXT.SelectText(txt, first, first + length);
      return;
    }
    const before = (TEXT.IsSelectTextBeforeExistEmptyLine({ txt }) ? "" : n) + prefix;
    const end = TEXT.IsSelectTextAfterExistEmptyLine({ txt }) ? "" : n;
    TEXT.replaceRange(txt, lineStart, lineEnd, before + line + end);
    const textStart = lineStart + before.length;
    TEXT.SelectText(txt, selectMark ? textStart - prefix.length : textStart, textStart + selected.length);
  }

  private markLines(txt: TEXT.TextBox, markOf: (index: number) => string): void {
    const isWhole = TEXT.IsMultiLineWholeSelect({ txt });
    let marked = 0;
    const lines = TEXT.GetSelectText(txt)
      .split(n)
      .map((line, index) => {
        const mark = markOf(index);
        if (line.startsWith(mark)) return line.slice(mark.length);
        marked += 1;
        return mark + line;
      });
    const text = lines.join(n);
    if (isWhole || marked === 0) {
      TEXT.CoverStr({ txt, stInsertStr: text });
      return;
    }
    const start = txt.selectionStart;
    TEXT.replaceRange(txt, start, txt.selectionEnd, n + n + text + n + n);
    TEXT.SelectText(txt, start === 0 ? 0 : start + 2, start + 2 + text.length);
  }

  /** Inserts a link or a picture. Its address is the given one, the selected text, or a sample that typing replaces. */
  TypeThree(before: string, address: string | undefined, sample: string): void {
    this.edit((txt) => {
      const part = address || TEXT.GetSelectText(txt) || sample;
      const start = txt.selectionStart;
      TEXT.replaceRange(txt, start, txt.selectionEnd, `${before}${part})`);
      TEXT.SelectText(txt, start + before.length, start + before.length + part.length);
    });
  }
}
