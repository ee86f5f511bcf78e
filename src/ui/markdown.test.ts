// @vitest-environment jsdom
import { expect, it } from "vitest";
import { escapeHtml } from "../core/text.ts";
import { MarkDownMakeHtml } from "./markdown.ts";

it.each([
  "<img src=x onerror=alert(1)>",
  "<script>alert(1)</script>",
  "[a](javascript:alert(1))",
  "![a](javascript:alert(1) =1x1)",
  "[a]: data:text/html,x\n[a]",
  '![" onerror="alert(1)](/x =1x1)',
])("markup in markdown never runs: %s", (stStr) => {
  // Lets the HTML parser decide what is markup. Refused links must stay text, so even a plain `a`
  // element fails the test.
  const element = Object.assign(document.createElement("div"), { innerHTML: MarkDownMakeHtml({ stStr }) });
  expect(element.querySelectorAll("script, [onerror], a").length).toBe(0);
  expect(element.innerHTML).not.toMatch(/src="(?:javascript|data)/);
});

it("supports struck text, check lists, line breaks, tables and picture sizes", () => {
  const html = MarkDownMakeHtml({
    stStr: "~~a~~\nb\n\n- [] c\n- [x] d\n\n|a|b|\n|-|-|\n|1|2|\n\n![e](/e.png =20x30)",
  });
  for (const part of ["<s>a</s><br>", "☐ c", "☑ d", "<td>2</td>"]) expect(html).toContain(part);
  const picture = Object.assign(document.createElement("div"), { innerHTML: html }).querySelector("img")!;
  expect([picture.width, picture.height, picture.alt]).toEqual([20, 30, "e"]);
});

// The last two rows must stay as they are: underscores within names, and asterisks with blanks on
// both sides, mark nothing.
it.each([
  ["**注意：**请核对", "<strong>注意：</strong>请核对"],
  ["文件名：部门_姓名_工号", "文件名：部门_姓名_工号"],
  ["价格~~（旧）~~作废", "价格<s>（旧）</s>作废"],
  ["请看**“重点”**，**粗*斜*体**", "请看<strong>“重点”</strong>，<strong>粗<em>斜</em>体</strong>"],
  ["考勤表_12月_行政部.xlsx", "考勤表_12月_行政部.xlsx"],
  ["snake_case_name, 5 * 3 * 2", "snake_case_name, 5 * 3 * 2"],
])("Chinese needs no spaces around bold, italic and struck text: %s", (stStr, html) => {
  expect(MarkDownMakeHtml({ stStr })).toBe(`<p>${html}</p>\n`);
});

it("text that is already escaped is shown as it was written, also in code", () => {
  // Covers plain text, both kinds of inline code, an indented block and a fenced one. Without
  // decoding, code would be escaped twice and show "&lt;".
  const written = "> a<b `a<b` ``a<b``\n\n    a<b\n\n~~~\na<b\n~~~";
  const innerHTML = MarkDownMakeHtml({ stStr: escapeHtml(written), bIsEscaped: true });
  const shown = Object.assign(document.createElement("div"), { innerHTML }).textContent!;
  expect(shown.replace(/\s+/g, " ").trim()).toBe("> a<b a<b a<b a<b a<b");
});

// Each row passes a different limit. The first table alone has 901 columns and 1002 lines. The
// small tables have 51 * 32 = 1632 cells each, so only their sum is too large. The last text has
// 120,000 characters, more than the 50,000 allowed.
it.each([
  ["a table with millions of cells", `${"a|".repeat(900)}\n${"-|".repeat(900)}\n${"b\n".repeat(1000)}`],
  ["many tables", `${"a|".repeat(50)}\n${"-|".repeat(50)}\n${"b\n".repeat(30)}\n`.repeat(150)],
  ["a very long text", "**a**\n".repeat(20_000)],
])("the HTML stays short: %s", (_, stStr) => {
  expect(MarkDownMakeHtml({ stStr }).length).toBeLessThan(3 * stStr.length);
});
