/** Small helpers for elements of the page: pictures, widths, taps, panels that are taken out and put back. */
import { mediaUrl, place, serverUrl } from "../app/address.ts";
import { lpk } from "../app/lpk.ts";
import { IsMobileRuntime, StartHookMouseDown, StopHookMouseDown } from "../app/page.ts";
import { phone } from "../app/phone.ts";
import { screens } from "../app/screens.ts";
import { escapeMarkup } from "../core/text.ts";

// ---- pictures ----

const attachment = "/KVB/GEN/ATT/Retrive";

/** In the phone app the page is no page of the server: links to attachments must name it. */
export function AddServerUrlPrefixForDomEl(element?: Element | null): void {
  // In a browser, or without an element, the addresses stay as they are.
  if (!place.isNative || !element) return;
  for (const found of element.querySelectorAll<HTMLAnchorElement | HTMLImageElement>("a[href], img[src]")) {
    const [name, atServer] =
      found instanceof HTMLImageElement ? (["src", mediaUrl] as const) : (["href", serverUrl] as const);
    const address = found.getAttribute(name) ?? "";
    const start = address.indexOf(attachment);
    // Whatever precedes the attachment path is dropped, so a relative address and one that names
    // another host end up the same. Addresses without that path aren't touched.
    if (start >= 0) found.setAttribute(name, atServer(address.slice(start)));
  }
}

/** Shrinks a size to fit, with its proportions. */
export function fitSize(width: number, height: number, maxWidth: number, maxHeight: number): [number, number] {
  // The larger ratio wins, so that both sides fit, and the 1 keeps small sizes from growing. For
  // 800 x 600 in 400 x 400, the ratios are 2 and 1.5, which gives 400 x 300.
  const scale = Math.max(1, width / maxWidth, height / maxHeight);
  return [width / scale, height / scale];
}

/**
 * `fn` runs only after a successful load: an empty address or a failed load ends without a call.
 */
export function LoadImage(address: string, fn: (picture: HTMLImageElement) => void, scope?: unknown): void {
  if (address === "") return;
  const picture = new Image();
  // The handler is set before `src`, so that it is in place when loading starts.
  picture.onload = () => fn.call(scope, picture);
  picture.src = address;
}

export function AdjustImgSize(o: {
  domImg: HTMLImageElement;
  nMaxWidth?: number;
  nMaxHeight?: number;
  bCustCenter?: boolean;
  fnCb?: (done: { domImg: HTMLImageElement }) => void;
}): void {
  // The size of the page is read before the picture loads, and centring uses this size even if the
  // page changes meanwhile.
  const { clientWidth, clientHeight } = document.body;
  const { domImg, nMaxWidth = clientWidth, nMaxHeight = clientHeight, bCustCenter, fnCb } = o;
  // A second image supplies the natural size, whatever size the styles give `domImg`. If it can't
  // load, the styles stay and `fnCb` isn't called.
  LoadImage(domImg.src, ({ naturalWidth, naturalHeight }) => {
    const [width, height] = fitSize(naturalWidth, naturalHeight, nMaxWidth, nMaxHeight);
    Object.assign(domImg.style, { width: `${width}px`, height: `${height}px` });
    if (bCustCenter) {
      // Centres within the page, not within the given maximum: a picture 300 wide on a page of 400
      // gets a left edge of 50.
      const [left, top] = [(clientWidth - width) / 2, (clientHeight - height) / 2];
      Object.assign(domImg.style, { position: "absolute", left: `${left}px`, top: `${top}px` });
    }
    fnCb?.({ domImg });
  });
}

/**
 * The quarter turns to the right are kept in the element's `data-turns`, so that they last as long
 * as the element. Without the attribute, there are none.
 */
const turnsOf = (picture: HTMLElement): number => Number(picture.dataset.turns ?? 0);
function turn(picture: HTMLElement, turns: number): void {
  picture.dataset.turns = String(turns);
  picture.style.transform = turns ? `rotate(${turns * 90}deg)` : "";
}
export const GetImgRotateStatus = turnsOf;
/**
 * Three turns to the right equal one to the left. Adding 3 instead of subtracting 1 keeps the
 * count from 0 to 3, because -1 % 4 is -1 in JavaScript: from 0, a left turn gives 3, or 270
 * degrees.
 */
export const ImgRotate = (picture: HTMLElement, bLeft = false): void =>
  turn(picture, (turnsOf(picture) + (bLeft ? 3 : 1)) % 4);
export const ClearImgRotate = (picture: HTMLElement): void => turn(picture, 0);

/** One finger moves a picture, two scale it, a tap hides it. */
export function RegistZoomImg(picture: HTMLElement): void {
  // The latest event of each finger that is down, by pointer id. The next move is measured from
  // it.
  const fingers = new Map<number, PointerEvent>();
  // The default value is evaluated at each call, so this measures the fingers as they are now. It
  // returns 0 for fewer than two.
  const between = ([a, b] = [...fingers.values()]) => (a && b ? Math.hypot(a.x - b.x, a.y - b.y) : 0);
  let [x, y, scale, way] = [0, 0, 1, 0];
  // Otherwise the browser would take the touches for scrolling or zooming the page and cancel the
  // pointer events.
  picture.style.touchAction = "none";
  picture.addEventListener("pointerdown", (event) => {
    // The way adds up from the first finger down to the last one up, so that the end of a pinch
    // doesn't count as a tap.
    if (fingers.size === 0) way = 0;
    fingers.set(event.pointerId, event);
  });
  picture.addEventListener("pointermove", (event) => {
    const last = fingers.get(event.pointerId);
    if (!last) return;
    // Must be measured before the map gets the new event. If the distance grows from 100 to 150,
    // the scale is multiplied by 1.5.
    const before = between();
    fingers.set(event.pointerId, event);
    const [right, down] = [event.x - last.x, event.y - last.y];
    way += Math.hypot(right, down);
    if (before > 0) scale *= between() / before;
    else [x, y] = [x + right, y + down];
    // apart from `transform`, which turns pictures
    Object.assign(picture.style, { translate: `${x}px ${y}px`, scale: String(scale) });
  });
  const lift = (event: PointerEvent): void => {
    // `delete` returns false for a pointer that isn't down, so a "pointerleave" after "pointerup",
    // or a mouse that passes without a press, has no effect.
    const isLast = fingers.delete(event.pointerId) && fingers.size === 0;
    // a finger that taps is never quite still
    if (isLast && way < 8 && event.type === "pointerup") picture.style.display = "none";
  };
  for (const type of ["pointerup", "pointercancel", "pointerleave"] as const) picture.addEventListener(type, lift);
}

export function SetScaledBackground(url: string, element: HTMLElement = document.body): void {
  if (url === "") return;
  // The quotes and escapes of `JSON.stringify` let the address contain brackets, spaces or quotes
  // without ending `url()` early. The picture is stretched to the element, without regard to its
  // proportions.
  Object.assign(element.style, { backgroundImage: `url(${JSON.stringify(url)})`, backgroundSize: "100% 100%" });
}

// ---- widths ----

interface LabelStyle {
  className?: string;
  fontSize?: string;
  fontFamily?: string;
  /**
   * The least width that `GetLabelWidth` returns for a list, 50 if not given. `measure` ignores
   * it.
   */
  nMiniWidth?: number;
}

function measure(text: string, { className = "", fontSize = "", fontFamily = "" }: LabelStyle = {}): DOMRect {
  const label = document.createElement("span");
  label.className = className;
  label.textContent = text;
  Object.assign(label.style, {
    position: "absolute",
    visibility: "hidden",
    whiteSpace: "nowrap",
    fontSize,
    fontFamily,
  });
  // Only an element in the document has a layout to measure. It is hidden by `visibility`, because
  // `display: none` would give a size of 0.
  document.body.append(label);
  const size = label.getBoundingClientRect();
  label.remove();
  return size;
}

/**
 * The widest text decides, plus one pixel; an empty list gives the minimum, and no list gives 150.
 * Each text is laid out separately, which takes time for long lists.
 */
export const GetLabelWidth = (texts?: readonly string[] | null, style: LabelStyle = {}): number =>
  texts ? Math.max(style.nMiniWidth ?? 50, ...texts.map((text) => measure(text, style).width + 1)) : 150;
export const GetStringHeight = (text: string): number => measure(text).height + 1;
/**
 * A text 100 wide gives 120, and one 40 wide gives the minimum of 80.
 */
export const GetBtnWidth = (text: string): number => (text === "" ? 150 : Math.max(80, measure(text).width + 20));

// ---- lists and bars ----

interface KeyValue {
  key: string;
  value: string;
}

/** A table of labels and values, as many pairs a row as fit; the records leave the given list. */
export function GetListItemTpl(o: { gstLabel?: string[]; gstValue?: string[]; giKeyValue?: KeyValue[] }): string {
  const { gstLabel, gstValue, giKeyValue } = o;
  if (!gstLabel || !gstValue || !giKeyValue) return "";
  const style = { className: "calcTableTd" };
  const [label, value] = [GetLabelWidth(gstLabel, style), GetLabelWidth(gstValue, style)];
  // On a page 430 wide, with labels of 80 and values of 120, 400 / 200 gives two pairs. The
  // minimum of 1 also ends the loop below: with 0, `splice` would remove nothing.
  const pairsInRow = Math.max(1, Math.floor((document.body.clientWidth - 30) / (label + value)));
  const rows: string[] = [];
  while (giKeyValue.length > 0) {
    // Five records with two pairs a row give rows of 2, 2 and 1; the last isn't filled up.
    const cells = giKeyValue
      .splice(0, pairsInRow)
      .map((pair) => `<td style="width:${label}px">${escapeMarkup(pair.key)}</td><td>${escapeMarkup(pair.value)}</td>`);
    rows.push(`<tr>${cells.join("")}</tr>`);
  }
  return `<div><table class="tableCls">${rows.join("")}</table></div>`;
}

export function ArraySortWithTag(records: { nTag: number | string }[], bDescending = false): void {
  // Tags are compared as numbers, so that "10" comes after "9".
  const tag = (record: { nTag: number | string }) => Number.parseInt(String(record.nTag), 10);
  records.sort((a, b) => (bDescending ? tag(b) - tag(a) : tag(a) - tag(b)));
}

export const GetTbarIconBtnHtml = ({ cls = "" } = {}): string =>
  `<i class="iconfont iconfont-tbar-item${cls && ` ${escapeMarkup(cls)}`}"></i>`;
export const GetTbarSpacer = ({ nWidth = 10, bNotRemove = true } = {}) => ({
  text: "&nbsp;",
  width: nWidth,
  bNotRemove,
});

/** The end of a request's id is enough to tell revisions apart. */
export const FormatRevisionWfeId = (id: string): string =>
  id === "" ? lpk("<None>") : id.length > 4 ? `...${id.slice(-4)}` : id;

// ---- taps ----

export function RegistClick(element: HTMLElement, run?: ((event: Event) => void) | null): void {
  // Assigning the property replaces the handler of an earlier call, so repeated calls don't add
  // up. Without `run`, the earlier handler stays.
  if (run) element[IsMobileRuntime() ? "ontouchstart" : "onclick"] = run;
}

export function StopPropagation(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
  // Also keeps later listeners of the same element from running.
  event.stopImmediatePropagation();
}

/** Once, at the next touch anywhere. */
export function OnMouseDownCb(run: (event: Event) => void): void {
  const once = (event: Event) => {
    // Unhooked first, so that a `run` that throws isn't called again at the next touch.
    StopHookMouseDown(once);
    run(event);
  };
  StartHookMouseDown(once);
}

/** Links lead to pages and phones, never into this page's own scripts. A file's name tells a phone how to open it. */
export function OpenWindow(address: string, target = "_blank", fileName = ""): void {
  // Parsing normalises the scheme, so that capitals or leading spaces don't hide it. A relative
  // address gets the protocol of the page.
  const { protocol } = new URL(address, location.href);
  if (["javascript:", "data:", "vbscript:"].includes(protocol)) return;
  const { openAddress } = phone() ?? {};
  if (openAddress) openAddress(address, fileName);
  else window.open(address, target, "noopener");
}

/** For taps on what people wrote: its links lead out of the client. */
export function followLink(event: Event): void {
  // The tap may hit an element within the link, such as a bold word.
  const link = (event.target as Element).closest("a");
  if (!link) return;
  event.preventDefault();
  OpenWindow(link.href, "_blank", link.textContent);
}

export function HookPullDownReloadPage(): void {
  // Stops the browser's reload when the user pulls down at the top; scrolling itself still works.
  if (!place.isNative) document.documentElement.style.overscrollBehaviorY = "contain";
}

export function ShowErrorEventObjSkip(detail: string): void {
  screens.alert(`${lpk("Unable to accomplish the specified operation")}\n${detail}`);
  screens.goTo("/");
}

// ---- panels ----

export interface DetachablePanel {
  element?: HTMLElement | null;
  bIsDetach?: boolean;
}

/**
 * The comment node that marks a panel's place is reused each time. The weak map doesn't keep
 * panels alive that are no longer used.
 */
const placeholders = new WeakMap<DetachablePanel, Comment>();

export function DetachPanel(panel: DetachablePanel): void {
  // Without a parent, there is no place to return to.
  if (!panel.element?.parentNode || panel.bIsDetach) return;
  const placeholder = placeholders.get(panel) ?? document.createComment("");
  placeholders.set(panel, placeholder);
  // The comment holds the exact place, even if siblings come or go before `AttachPanel` swaps the
  // same element back in.
  panel.element.replaceWith(placeholder);
  panel.bIsDetach = true;
}

export function AttachPanel(panel: DetachablePanel): void {
  if (!panel.bIsDetach || !panel.element) return;
  placeholders.get(panel)?.replaceWith(panel.element);
  panel.bIsDetach = false;
}

export const ScrollPanelToTop = (panel?: DetachablePanel | null): void =>
  panel?.element?.scrollTo({ top: 0, behavior: "smooth" });
