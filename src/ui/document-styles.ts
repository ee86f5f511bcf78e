/** Adapts the styles of notices and documents to phones: they were written on wide pages. */

type AdaptValue = (value: string) => string;

const limitLength =
  (lowest: string, highest: string): AdaptValue =>
  (value) =>
    /[1-9]/.test(value) ? `clamp(${lowest}, ${value}, ${highest})` : value;

/** Keeps gradients, and removes pictures. Their addresses are in `url()` or in quotes. */
function removePictures(value: string): string {
  const valueWithoutUrls = value.replace(/url\((?:"(?:[^"\\]|\\.)*"|[^")]*)\)/g, "none");
  return /["']|url\(/.test(valueWithoutUrls) ? "none" : valueWithoutUrls;
}

/** Converts a size to `rem`, so that it grows with the phone's font size. */
const toRelativeSize: AdaptValue = (value) =>
  value.replace(/^([\d.]+)(px|pt)$/, (_, size, unit) => `${Number(size) / (unit === "px" ? 16 : 12)}rem`);

const keepValue: AdaptValue = (value) => value;

/** The styles that a document keeps. Heights, positions and line heights would make its texts overlap. */
const adaptedStyles: [name: RegExp, adapt: AdaptValue][] = [
  [/^(color|vertical-align|list-style-type|font-(style|weight)|text-(align|decoration|transform).*)$/, keepValue],
  [/^(background|border)-(?!.*image)/, keepValue],
  [/^background-image$/, removePictures],
  [/^font-size$/, toRelativeSize],
  // phones lack most fonts of computers
  [/^font-family$/, (value) => `${value}, var(--van-base-font)`],
  // a large indent moves a signature to the right
  [/^text-indent$/, limitLength("-40vw", "40vw")],
  [/^margin-/, limitLength("0px", "40vw")],
  [/^padding-/, limitLength("0px", "5vw")],
];

type Styles = [name: string, value: string][];

/** Pictures keep their proportions. A table with a width fills the page. All else is at least as large as its content. */
function sizeStylesOf(tagName: string, { width, height }: CSSStyleDeclaration): Styles {
  const hasWidth = /\d/.test(width);
  if (!/^(img|video)$/i.test(tagName)) {
    return [
      ["min-height", height],
      ["width", hasWidth && tagName === "TABLE" ? "100%" : ""],
    ];
  }
  return [
    ["width", width],
    ["height", hasWidth ? "auto" : height],
  ];
}

function adaptStyles(tagName: string, style: CSSStyleDeclaration): string {
  const keptStyles = [...style].flatMap((name): Styles => {
    const adapt = adaptedStyles.find(([pattern]) => pattern.test(name))?.[1];
    return adapt ? [[name, adapt(style.getPropertyValue(name))]] : [];
  });
  const styles: Styles = [
    ...keptStyles,
    ...sizeStylesOf(tagName, style),
    ["display", style.display === "none" ? "none" : ""],
    ["white-space", style.whiteSpace === "pre" ? "pre-wrap" : style.whiteSpace.replace("nowrap", "")],
  ];
  // after an open quote in another value, a text with a semicolon would become further styles. A backslash would remove all
  // styles of the element: see block-server-calls.ts
  const isUsable = (value: string) => !["", "initial"].includes(value) && !/[;\\]/.test(value);
  return styles.flatMap(([name, value]) => (isUsable(value) ? `${name}: ${value}` : [])).join("; ");
}

export function adaptStylesToPhones(body: HTMLElement): void {
  // the app's style sheet overrides the attribute `type` of lists, but not that of their items
  for (const item of body.querySelectorAll(":is(ol, ul)[type] > li:not([type])")) {
    const list = item.parentElement!;
    if (!list.style.listStyleType) item.setAttribute("type", list.getAttribute("type")!);
  }
  // not every element has the member `style`
  const { style } = body.ownerDocument.createElement("i");
  // large tables repeat a few styles thousands of times
  const adaptedTexts = new Map<string, string>();
  for (const element of body.querySelectorAll("[style]")) {
    const text = element.getAttribute("style")!;
    const key = `${element.tagName} ${text}`;
    if (!adaptedTexts.has(key)) {
      style.cssText = text;
      adaptedTexts.set(key, adaptStyles(element.tagName, style));
    }
    element.setAttribute("style", adaptedTexts.get(key)!);
  }
}
