/*
 * Checks the conversions between stored emoji codes, the HTML that shows them and the plain text
 * that is sent. Codes go to pictures and back, and hostile names must stay inside the picture's
 * address. The label test loads language packs into a setting shared by the whole module graph, so
 * it puts an empty pack back at the end. The last cases check that very long texts skip emoji and
 * links and so stay fast.
 */
import { describe, expect, it } from "vitest";
import { readMainPack } from "../../scripts/language-packs.ts";
import { setLanguagePack } from "../app/lpk.ts";
import { CLangPack } from "../core/lang-pack.ts";
import {
  emojiLabelOf,
  makeMessageMarkup,
  replaceEmojiCodesWithPictures,
  replaceEmojiPicturesWithCodes,
  toPlainText,
} from "./emoji.ts";

describe("emoji in texts", () => {
  it("are converted to pictures and back", () => {
    const markup = replaceEmojiCodesWithPictures("[##A00-smile] word");
    expect(markup).toMatch(/^<img [^>]*src="\/images\/emoji\/A00-smile.png"[^>]*> word$/);
    expect(replaceEmojiPicturesWithCodes(markup)).toBe("[##A00-smile] word");
    expect(replaceEmojiPicturesWithCodes('<img src="a.png">')).toBe('<img src="a.png">');
  });

  it.each(["[##]", "[", "[##a\nb]", "<b>", "a & b"])("%j is shown unchanged", (text) => {
    expect(makeMessageMarkup(text)).not.toContain("<img");
    // Only the line break differs, because texts are sent with CR and LF.
    expect(toPlainText(makeMessageMarkup(text))).toBe(text.replace("\n", "\r\n"));
  });

  it("can't inject HTML or other addresses", () => {
    const markup = makeMessageMarkup('[##x" onerror="alert(1)] [##../../KVB/Auth/Logout?x=] [##www.a.com]');
    expect(markup).toContain('src="/images/emoji/x%22%20onerror%3D%22alert(1).png"');
    expect(markup).toContain('src="/images/emoji/..%2F..%2FKVB%2FAuth%2FLogout%3Fx%3D.png"');
    expect(markup).not.toMatch(/" onerror|<a /);
    // This function takes text that is already escaped, so `&quot;` is decoded first and then
    // percent-encoded as %22.
    expect(replaceEmojiCodesWithPictures("[##x&quot; onerror=1]")).not.toMatch(/"\s*onerror/);
  });
});

it.each([
  ["en", "love, plane, Emoji, Emoji"],
  ["chs", "喜爱, 飞机, 表情, 表情"],
])("screen readers read emoji out as words: %s", async (locale, names) => {
  const pack = new CLangPack();
  pack.Merge(await readMainPack("lpk", locale));
  setLanguagePack(pack);
  // A05 takes index 5 of group A. D24 has no word at its place and the last name doesn't match the
  // pattern, so both get the general word.
  expect(["A05-love", "D23-plane", "D24-new", 'x">'].map(emojiLabelOf).join(", ")).toBe(names);
  setLanguagePack(new CLangPack());
});

it.each([
  ["a &lt;b&gt; &amp;lt; c", "a <b> &lt; c"],
  ["one<br>two\nthree<br>", "one\r\ntwo\r\nthree"],
  ["a<div>b</div><div><br></div><div>c</div>", "a\r\nb\r\n\r\nc"],
  ["<br>\n&nbsp;", ""],
  ['hi <img class="emoji" src="x" realsrc="[##D00-up]">', "hi [##D00-up]"],
])("the field's %j is sent as %j", (markup, text) => {
  expect(toPlainText(markup)).toBe(text);
});

it.each([
  ["incomplete emoji", "[##".repeat(100_000)],
  ["emoji", "[##a]".repeat(60_000)],
  ["links", "a.b ".repeat(75_000)],
])("thousands of %s are shown as plain text, without a delay", (_, text) => {
  const start = performance.now();
  // Each text has 300,000 characters, above the limit of 20,000, so it is only escaped.
  expect(makeMessageMarkup(text)).toBe(text);
  expect(performance.now() - start).toBeLessThan(1000);
});
