/** Posts are markdown from other people: converted, and cleaned of everything that could act. */
import MarkdownIt from "markdown-it";
import { sanitize } from "../ui/markup.ts";

function makeConverter() {
  // markup inside a post stays text
  const converter = new MarkdownIt({ html: false, breaks: true });
  // ![text](address =100x50)
  converter.inline.ruler.before("image", "sized-image", (state, silent) => {
    // The pattern is anchored to the current position, so text before it never matches.
    // "![a](b.png =100x50)" gives width "100" and height "50"; with "=100x" the height is empty
    // and gets no attribute.
    const found = /^!\[([^\]]*)\]\((\S+)\s+=(\d*)x(\d*)\)/.exec(state.src.slice(state.pos));
    if (!found) return false;
    const [whole, alt = "", address = "", width, height] = found;
    // False leaves the text to the rules that follow.
    if (!converter.validateLink(address)) return false;
    if (!silent) {
      const token = state.push("image", "img", 0);
      token.attrs = [
        ["src", converter.normalizeLink(address)],
        ["alt", ""],
      ];
      if (width) token.attrs.push(["width", width]);
      if (height) token.attrs.push(["height", height]);
      token.children = [];
      token.content = alt;
    }
    // The position must also move in silent mode, where the caller only wants to know how far the
    // match reaches.
    state.pos += whole.length;
    return true;
  });
  // - [ ] to do, - [x] done
  converter.core.ruler.after("inline", "task-list", (state) => {
    // A list item opens with list_item_open, paragraph_open and inline, hence the distance of two.
    state.tokens.forEach((token, index) => {
      const first = token.children?.[0];
      if (token.type !== "inline" || state.tokens[index - 2]?.type !== "list_item_open" || first?.type !== "text")
        return;
      const mark = /^\[([ xX]?)\] /.exec(first.content);
      // "[x] milk" becomes "☑ milk"; "[ ] milk" and "[] milk" become "☐ milk".
      if (mark) first.content = (/x/i.test(mark[1]!) ? "☑ " : "☐ ") + first.content.slice(mark[0].length);
    });
  });
  return converter;
}

let converter: ReturnType<typeof makeConverter> | undefined;

export function MarkDownMakeHtml({ stStr }: { stStr: string }): string {
  converter ??= makeConverter();
  return sanitize(converter.render(stStr));
}
