/** Notices and documents can be read on a phone, although they were written or pasted on a computer. */
import { expect, it } from "vitest";
import { getSamplePicture } from "../server/sample-picture.ts";
import { makeTree } from "../server/trees.ts";
import { startServer } from "./harness.ts";
import { withPhones } from "./phones.ts";

/**
 * The server's handler reads this variable when a notice is requested, so a test can set it after
 * the server has started, but before it opens the notice.
 */
let content = "";
const phones = withPhones(() =>
  startServer([], [() => ({ "POST /KVB/DAPI/GEN/IPUB/SVO/Msg/Get": () => makeTree({ Content: content }) })]),
);

/** 640 × 360 pixels. */
const picture = `src="data:image/png;base64,${getSamplePicture().toString("base64")}"`;
/**
 * Stands for a picture on a foreign server. Cases hide it in different parts of a style, and the
 * test checks that the page doesn't ask for it.
 */
const spy = "https://spy.example/a.png";
const row = (cells: string) => `<tr valign="top">${cells}</tr>`;
/**
 * The repeated part makes 110 characters without a space, so the link can only fit in a cell if it
 * may break inside a word.
 */
const longLink = `https://intranet.example/sites/${"finance/budget_of_2027".repeat(5)}.xlsx`;

interface Look {
  /** Number of visible lines of text. */
  lines?: number;
  /** Size of the picture. */
  picture?: string;
  hasGradient?: boolean;
  /** Numbering of the first list. */
  numbering?: string;
  /** Width of the narrowest cell. */
  cell?: number;
  /** True if all lines are on the page, and none covers another. False for wide tables, which scroll. */
  isReadable?: boolean;
}

/**
 * Only the properties that a case names are compared, besides `isReadable`, which is expected to
 * be true unless the case says otherwise. Sizes follow from the picture and the page: 600 × 338
 * shrinks to a width of 350, and 338 × 350 / 600 gives 197; a height of 45 alone gives 45 × 640 /
 * 360 = 80 as width.
 */
const cases: [name: string, markup: string, Look][] = [
  ["a picture with its size as style", `<img ${picture} style="width:600px;height:338px">`, { picture: "350 × 197" }],
  ["a picture with its size as attributes", `<img ${picture} width="600" height="338">`, { picture: "350 × 197" }],
  ["a picture with a height only", `<img ${picture} height="45">`, { picture: "80 × 45" }],
  ["a picture beside a text", `<img ${picture} align="left" width="300">一二三四五六七八九十`, { lines: 2 }],
  ["lines", '<div style="white-space: pre-wrap">a\n  b</div>', { lines: 2 }],
  ["no line breaks", `<p style="white-space: nowrap">${"很长的一行文字".repeat(5)}</p>`, { lines: 2 }],
  ["hidden text of mails", '<p>a</p><p style="display:none; mso-hide:all">b</p>', { lines: 1 }],
  ["a signature at the right", '<p style="text-indent:273pt">2026年12月29日</p>', { lines: 1 }],
  ["a signature with a margin", '<p style="margin-left:350px">人力资源部</p>', { lines: 1 }],
  ["a hanging indent", '<p style="margin-left:270pt; text-indent:-270pt">地点</p>', { lines: 1 }],
  ["a gradient", '<h2 style="background:linear-gradient(red, blue)">a</h2>', { hasGradient: true }],
  [
    "a gradient and a picture",
    `<h2 style="background:linear-gradient(red, blue), url(${spy})">a</h2>`,
    { hasGradient: true },
  ],
  ["a picture as background", `<p style="background:image-set('${spy}' 1x)">a</p>`, { lines: 1 }],
  ["a picture in a variable", `<p style="background-image:var(--a, URL(${spy}))">a</p>`, { lines: 1 }],
  [
    "a picture in the name of a font, which becomes a style after an open quote",
    `<p style='font-family:");background-image:url(${spy}?font);(" !important; color:var(--a, "'>a</p>`,
    { lines: 1 },
  ],
  ["clauses a, b", '<ol type="a"><li>a</li><li>b</li></ol>', { numbering: "lower-alpha" }],
  ["clauses i, ii", '<ol type="i" style="margin:0"><li>a</li></ol>', { numbering: "lower-roman" }],
  [
    "clauses with Roman numbers as style",
    '<ol type="1" style="list-style-type:upper-roman"><li>a</li></ol>',
    { numbering: "upper-roman" },
  ],
  [
    "clauses in a font with a quote in its name",
    `<ol style='font-family:"A\\"B"; list-style-type:lower-alpha'><li>a</li></ol>`,
    { numbering: "lower-alpha" },
  ],
  ["a low box", `<p style="height:20px">${"一二三四五六七八九十".repeat(3)}</p><p>next</p>`, { lines: 3 }],
  ["a wide box", `<div style="width:800px">${"一二三四五六七八九十".repeat(3)}</div>`, { lines: 2 }],
  [
    "a mail",
    `<table width="600"><td width="600" style="padding:0 48px">${"Hello you ".repeat(9)}</td></table>`,
    { lines: 3 },
  ],
  ["a table of four columns", `<table>${row("<td>新员工入职培训</td>".repeat(4))}</table>`, { lines: 2 }],
  ["a long link in a table", `<table>${row(`<td>年度预算</td><td>${longLink}</td>`)}</table>`, {}],
  [
    "a wide table",
    `<table>${row("<td>新员工入职培训</td>".repeat(9))}${row("<td>一</td>".repeat(9))}</table>`,
    { cell: 88, isReadable: false },
  ],
  ["a text that covers the page", '<p style="position:fixed; inset:0; margin-top:-99px">a</p>', { lines: 1 }],
  [
    "a text that covers the page after an open quote",
    `<p style='height:var(--b,"));position:fixed;inset:0;(");border-top-color:var(--a,"x'>a</p>`,
    { lines: 1 },
  ],
];

/**
 * Measures what the browser has laid out, not the markup. It is sent to the page as source text,
 * so it can't use constants or imports of this module.
 */
function measure(section: Element): Look {
  const range = document.createRange();
  const texts = document.createNodeIterator(section, NodeFilter.SHOW_TEXT);
  const lineBoxes: DOMRect[] = [];
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    // A range over a text node gives a rectangle for each line that the text wraps to, which the
    // element's own box wouldn't show. Hidden text gives none.
    range.selectNodeContents(text);
    // Rectangles without width come from white space that isn't visible, and would count as lines.
    lineBoxes.push(...[...range.getClientRects()].filter(({ width }) => width > 0));
  }
  const image = section.querySelector("img");
  const listItem = section.querySelector("li");
  // Pieces of text side by side, as in the cells of a table row, have the same top and count as
  // one line. Rounding joins tops that differ by a fraction.
  const lineTops = [...new Set(lineBoxes.map(({ y }) => Math.round(y)))].sort((a, b) => a - b);
  // Lines whose tops are less than 16 pixels apart overlap: 100 and 110 do, 100 and 124 don't. For
  // the first line the difference is `NaN`, which is not less than 16, so it needs no special
  // case.
  const isCovered = lineTops.some((top, index) => top - lineTops[index - 1]! < 16);
  return {
    lines: lineTops.length,
    picture: image ? `${image.width} × ${image.height}` : "",
    hasGradient: getComputedStyle(section.firstElementChild!).backgroundImage.includes("gradient"),
    numbering: listItem ? getComputedStyle(listItem).listStyleType : "",
    cell: Math.min(...[...section.querySelectorAll("td")].map(({ offsetWidth }) => offsetWidth)),
    isReadable: !isCovered && lineBoxes.every(({ left, right }) => left >= 20 && right <= 370),
  };
}

it("what was written on a computer fits a phone", async () => {
  const requests: string[] = [];
  const page = await phones.open("employee");
  // Listens before the notice is opened, so that requests made while it is being shown are
  // recorded too.
  page.on("request", (request) => requests.push(request.url()));
  // Puts the cases into one notice, a section each and in order, so that the index of a section
  // leads back to its case. Markup that breaks out of its section would disturb others.
  content = cases.map(([, markup]) => `<section>${markup}</section>`).join("");
  await page.click("#idListInfoPubItem");
  await page.click(".notice >> nth=0");
  await page.waitForSelector(".document section");
  const sections = await page.locator(".document > section").all();
  for (const [index, [name, , look]] of cases.entries()) {
    // A soft check goes on after a failure, so one run reports all cases that look wrong, by name.
    // `look` is spread last to let a case override `isReadable`.
    expect.soft(await sections[index]!.evaluate(measure), name).toMatchObject({ isReadable: true, ...look });
  }
  // Catches the foreign picture wherever a style tried to load it; pictures inside the notice have
  // `data:` addresses and don't count.
  expect(requests.filter((url) => url.startsWith("https:"))).toEqual([]);
});
