/** Functions for elements, taps and panels of third-party pages. */
import { attachmentPath, environment } from "../../app/address.ts";
import { lpk } from "../../app/lpk.ts";
import { IsMobileRuntime } from "../../app/page.ts";
import { pageUi } from "../../app/page-ui.ts";
import { escapeHtml } from "../../core/text.ts";
import { CContainerStatus as ViewStatus } from "../../ui/container-status.ts";
import { completeAddress, completeMediaAddress } from "../../ui/server-addresses.ts";
import { StartHookMouseDown as addPressListener, StopHookMouseDown as removePressListener } from "./pointer-hooks.ts";

/** In the phone app, gives links and pictures of attachments the server's address. */
export function AddServerUrlPrefixForDomEl(element?: Element | null): void {
  if (!environment.isNative || !element) return;
  // `href` and `src` are the addresses as the page resolves them
  for (const link of element.querySelectorAll<HTMLAnchorElement>("a[href]")) {
    if (link.href.includes(attachmentPath)) link.href = completeAddress(link.href);
  }
  for (const picture of element.querySelectorAll<HTMLImageElement>("img[src]")) {
    if (picture.src.includes(attachmentPath)) picture.src = completeMediaAddress(picture.src);
  }
}

interface LabelStyle {
  className?: string;
  fontSize?: string;
  fontFamily?: string;
  nMiniWidth?: number;
}

/** Adds an invisible element in which texts are measured. */
export function addMeasuringElement(id = ""): HTMLElement {
  const element = document.createElement("span");
  element.id = id;
  Object.assign(element.style, { position: "fixed", visibility: "hidden", whiteSpace: "nowrap" });
  document.body.append(element);
  return element;
}

function measureText(text: string, { className = "", fontSize = "", fontFamily = "" }: LabelStyle = {}): DOMRect {
  const label = addMeasuringElement();
  label.className = className;
  label.textContent = text;
  Object.assign(label.style, { fontSize, fontFamily });
  const size = label.getBoundingClientRect();
  label.remove();
  return size;
}

/** Returns the width in px that the longest of the texts needs. */
export const GetLabelWidth = (texts?: readonly string[] | null, style: LabelStyle = {}): number =>
  texts ? Math.max(style.nMiniWidth ?? 50, ...texts.map((text) => measureText(text, style).width + 1)) : 150;

export const GetStringHeight = (text: string): number => measureText(text).height + 1;

export const GetBtnWidth = (text: string): number => (text === "" ? 150 : Math.max(80, measureText(text).width + 20));

interface KeyValue {
  key: string;
  value: string;
}

/**
 * Returns the HTML of a table of labels and values, which are HTML, too. A row has as many pairs as fit. Empties
 * `giKeyValue`.
 */
export function GetListItemTpl(options: { gstLabel?: string[]; gstValue?: string[]; giKeyValue?: KeyValue[] }): string {
  const { gstLabel, gstValue, giKeyValue } = options;
  if (!gstLabel || !gstValue || !giKeyValue) return "";
  const style = { className: "calcTableTd" };
  const [labelWidth, valueWidth] = [GetLabelWidth(gstLabel, style), GetLabelWidth(gstValue, style)];
  const pairsInRow = Math.max(1, Math.floor((document.body.clientWidth - 30) / (labelWidth + valueWidth)));
  const rowsMarkup: string[] = [];
  while (giKeyValue.length > 0) {
    const cells = giKeyValue
      .splice(0, pairsInRow)
      .map((pair) => `<td style="width:${labelWidth}px">${pair.key}</td><td>${pair.value}</td>`);
    rowsMarkup.push(`<tr>${cells.join("")}</tr>`);
  }
  return `<div><table class="tableCls">${rowsMarkup.join("")}</table></div>`;
}

export function ArraySortWithTag(records: { nTag: number | string }[], bDescending = false): void {
  const readTag = (record: { nTag: number | string }) => Number.parseInt(String(record.nTag), 10);
  records.sort((a, b) => (bDescending ? readTag(b) - readTag(a) : readTag(a) - readTag(b)));
}

export const GetTbarIconBtnHtml = ({ cls = "" } = {}): string =>
  `<i class="iconfont iconfont-tbar-item${cls && ` ${escapeHtml(cls)}`}"></i>`;

export const GetTbarSpacer = ({ nWidth = 10, bNotRemove = true } = {}) => ({
  text: "&nbsp;",
  width: nWidth,
  bNotRemove,
});

/** Shortens a request's id to its last digits, which are enough to tell revisions apart. */
export const FormatRevisionWfeId = (id: string): string =>
  id === "" ? lpk("<None>") : id.length > 4 ? `...${id.slice(-4)}` : id;

export function RegistClick(element: HTMLElement, run?: ((event: Event) => void) | null): void {
  if (run) element[IsMobileRuntime() ? "ontouchstart" : "onclick"] = run;
}

/** Also prevents the browser's default action. */
export function StopPropagation(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
  event.stopImmediatePropagation();
}

/** Calls `run` once, at the next touch on the page. */
export function OnMouseDownCb(run: (event: Event) => void): void {
  const onNextTouch = (event: Event) => {
    removePressListener(onNextTouch);
    run(event);
  };
  addPressListener(onNextTouch);
}

/** Keeps browsers from reloading the page when the user pulls it down. */
export function HookPullDownReloadPage(): void {
  if (!environment.isNative) document.documentElement.style.overscrollBehaviorY = "contain";
}

/** Shows an error, and then the start page. */
export function ShowErrorEventObjSkip(detail: string): void {
  pageUi.alert(`${lpk("Unable to accomplish the specified operation")}\n${detail}`);
  pageUi.goTo("/");
}

export interface DetachablePanel {
  element?: HTMLElement | null;
  bIsDetach?: boolean;
}

const placeholders = new WeakMap<DetachablePanel, Comment>();

/** Takes a panel out of the page. `AttachPanel` puts it back in its place. */
export function DetachPanel(panel: DetachablePanel): void {
  if (!panel.element?.parentNode || panel.bIsDetach) return;
  const placeholder = placeholders.get(panel) ?? document.createComment("");
  placeholders.set(panel, placeholder);
  panel.element.replaceWith(placeholder);
  panel.bIsDetach = true;
}

export function AttachPanel(panel: DetachablePanel): void {
  if (!panel.bIsDetach || !panel.element) return;
  placeholders.get(panel)?.replaceWith(panel.element);
  panel.bIsDetach = false;
}

/** Detaches a third-party panel from the page if no tap is waiting for it when it has loaded. */
export class CContainerStatus extends ViewStatus {
  /** Called when the panel has loaded. Returns true if it shows now. */
  override ChangeStatusToCompleted(panel?: DetachablePanel): boolean {
    const isShown = super.ChangeStatusToCompleted();
    if (!isShown && panel) DetachPanel(panel);
    return isShown;
  }
}

export const ScrollPanelToTop = (panel?: DetachablePanel | null): void =>
  panel?.element?.scrollTo({ top: 0, behavior: "smooth" });
