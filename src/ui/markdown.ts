/** Converts markdown to HTML. The text may come from other users, so the HTML is sanitized. */
import MarkdownIt, { type Token } from "markdown-it";
import { escapeHtml, markupToPlainText } from "../core/text.ts";
import { sanitize } from "./markup.ts";
import { completeAddress, completeMediaAddress } from "./server-addresses.ts";

// finds a picture with a size: ![text](address =100x50)
const sizedImagePattern = /!\[([^\]]{0,300})\]\(([^\s)]{1,2000})\s{1,9}=(\d{0,5})x(\d{0,5})\)/y;

const chineseCharacterPattern = /[\u2e80-\u9fff\uf900-\ufaff\uff00-\uffef]/;

/**
 * Lets bold, italic and struck text begin and end between Chinese characters. Markdown requires spaces there, which Chinese
 * doesn't have. Underscores stay, because they belong to names, such as "部门_姓名".
 */
class InlineState extends MarkdownIt.StateInline {
  override scanDelims(start: number, canSplitWord: boolean) {
    const delimiters = super.scanDelims(start, canSplitWord);
    const [before = " ", after = " "] = [this.src[start - 1], this.src[start + delimiters.length]];
    return chineseCharacterPattern.test(before + after) && this.src[start] !== "_"
      ? { ...delimiters, can_open: /\S/.test(after), can_close: /\S/.test(before) }
      : delimiters;
  }
}

function makeMarkdownConverter() {
  // HTML in the markdown is shown as text
  const markdownConverter = new MarkdownIt({ html: false, breaks: true });
  markdownConverter.inline.State = InlineState;
  markdownConverter.inline.ruler.before("image", "sized-image", (state, silent) => {
    sizedImagePattern.lastIndex = state.pos;
    const imageMatch = sizedImagePattern.exec(state.src);
    if (!imageMatch) return false;
    const [whole, alt = "", address = "", width, height] = imageMatch;
    if (!markdownConverter.validateLink(address)) return false;
    if (!silent) {
      const imageToken = state.push("image", "img", 0);
      imageToken.attrs = [
        ["src", markdownConverter.normalizeLink(address)],
        ["alt", ""],
      ];
      if (width) imageToken.attrs.push(["width", width]);
      if (height) imageToken.attrs.push(["height", height]);
      const textToken = new state.Token("text", "", 0);
      textToken.content = alt;
      imageToken.children = [textToken];
    }
    state.pos += whole.length;
    return true;
  });
  // shows boxes for the check list "- [ ] to do" and "- [x] done"
  markdownConverter.core.ruler.after("inline", "task-list", (state) => {
    state.tokens.forEach((token, index) => {
      const firstChild = token.children?.[0];
      if (token.type !== "inline" || state.tokens[index - 2]?.type !== "list_item_open" || firstChild?.type !== "text")
        return;
      const checkboxMatch = /^\[([ xX]?)\] /.exec(firstChild.content);
      if (!checkboxMatch) return;
      firstChild.content =
        (/x/i.test(checkboxMatch[1]!) ? "☑ " : "☐ ") + firstChild.content.slice(checkboxMatch[0].length);
      state.tokens[index - 2]!.attrSet("class", "to-do");
    });
  });
  markdownConverter.core.ruler.after("inline", "server-addresses", (state) => {
    for (const token of state.tokens.flatMap(({ children }) => children ?? [])) {
      if (token.type === "image") token.attrSet("src", completeMediaAddress(String(token.attrGet("src"))));
      if (token.type === "link_open") token.attrSet("href", completeAddress(String(token.attrGet("href"))));
    }
  });
  return markdownConverter;
}

let converter: ReturnType<typeof makeMarkdownConverter> | undefined;

/** Longer texts and larger tables would block the page, so they are shown as plain text. */
const [maxLength, maxCells] = [50_000, 5000];

/** Estimates how many table cells the HTML has: each row gets all columns of its table, even if its line is short. */
function estimateCellCount(text: string): number {
  let [lines, columns, cells] = [0, 1, 0];
  for (const line of text.split("\n")) {
    if (line.trim() === "") {
      cells += lines * columns;
      [lines, columns] = [0, 1];
    } else {
      lines += 1;
      if (/^[-|:\s>*+\d.)]+$/.test(line)) columns = Math.max(columns, line.split("|").length);
    }
  }
  return cells + lines * columns;
}

/** The converter escapes code itself, so text that is already escaped must be decoded there. */
function decodeEntities(tokens: readonly Token[]): void {
  for (const token of tokens) {
    if (/^(code_|fence)/.test(token.type)) token.content = markupToPlainText(token.content);
    if (token.children) decodeEntities(token.children);
  }
}

export function MarkDownMakeHtml({ stStr, bIsEscaped = false }: { stStr: string; bIsEscaped?: boolean }): string {
  if (stStr.length > maxLength || estimateCellCount(stStr) > maxCells) {
    return `<p class="as-written">${escapeHtml(bIsEscaped ? markupToPlainText(stStr) : stStr)}</p>`;
  }
  converter ??= makeMarkdownConverter();
  const tokens = converter.parse(stStr, {});
  if (bIsEscaped) decodeEntities(tokens);
  return sanitize(converter.renderer.render(tokens, converter.options, {}));
}
