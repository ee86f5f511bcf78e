/** Posts are markdown from other people: converted, and cleaned of everything that could act. */
import MarkdownIt, { type Token } from "markdown-it";
import { environment } from "../app/address.ts";
import { escapeHtml, HtmlDecode } from "../core/text.ts";
import { AddServerUrlPrefixForDomEl } from "./links.ts";
import { sanitize } from "./markup.ts";

// ![text](address =100x50)
const sizedImage = /!\[([^\]]{0,300})\]\(([^\s)]{1,2000})\s{1,9}=(\d{0,5})x(\d{0,5})\)/y;

function makeConverter() {
  // markup inside a post stays text
  const converter = new MarkdownIt({ html: false, breaks: true });
  converter.inline.ruler.before("image", "sized-image", (state, silent) => {
    sizedImage.lastIndex = state.pos;
    const found = sizedImage.exec(state.src);
    if (!found) return false;
    const [whole, alt = "", address = "", width, height] = found;
    if (!converter.validateLink(address)) return false;
    if (!silent) {
      const token = state.push("image", "img", 0);
      token.attrs = [
        ["src", converter.normalizeLink(address)],
        ["alt", ""],
      ];
      if (width) token.attrs.push(["width", width]);
      if (height) token.attrs.push(["height", height]);
      const text = new state.Token("text", "", 0);
      text.content = alt;
      token.children = [text];
    }
    state.pos += whole.length;
    return true;
  });
  // - [ ] to do, - [x] done
  converter.core.ruler.after("inline", "task-list", (state) => {
    state.tokens.forEach((token, index) => {
      const first = token.children?.[0];
      if (token.type !== "inline" || state.tokens[index - 2]?.type !== "list_item_open" || first?.type !== "text")
        return;
      const mark = /^\[([ xX]?)\] /.exec(first.content);
      if (!mark) return;
      first.content = (/x/i.test(mark[1]!) ? "☑ " : "☐ ") + first.content.slice(mark[0].length);
      state.tokens[index - 2]!.attrSet("class", "to-do");
    });
  });
  return converter;
}

let converter: ReturnType<typeof makeConverter> | undefined;

/** On a phone, attachments in posts have to name the server. */
function withServer(markup: string): string {
  if (!environment.isNative) return markup;
  const { body } = new DOMParser().parseFromString(markup, "text/html");
  AddServerUrlPrefixForDomEl(body);
  return body.innerHTML;
}

/** More than anybody writes or reads shows as plain text. */
const [longestPost, mostCells] = [50_000, 5000];

/** Each line below the columns of a table has all of them, even when it names none. */
function mayHaveCells(text: string): number {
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

/** Code shows what it holds as it is, entities too. */
function withoutEntities(tokens: readonly Token[]): void {
  for (const token of tokens) {
    if (/^(code_|fence)/.test(token.type)) token.content = HtmlDecode(token.content);
    if (token.children) withoutEntities(token.children);
  }
}

export function MarkDownMakeHtml({ stStr, bIsEscaped = false }: { stStr: string; bIsEscaped?: boolean }): string {
  if (stStr.length > longestPost || mayHaveCells(stStr) > mostCells) {
    return `<p class="as-written">${escapeHtml(bIsEscaped ? HtmlDecode(stStr) : stStr)}</p>`;
  }
  converter ??= makeConverter();
  const tokens = converter.parse(stStr, {});
  if (bIsEscaped) withoutEntities(tokens);
  return sanitize(withServer(converter.renderer.render(tokens, converter.options, {})));
}
