/** Single files for the page, each once: its address is the element's id. */

import { ShowError } from "../../app/boxes.ts";
import { lpk } from "../../app/lpk.ts";
import { loadFile, loadPack } from "../../app/page.ts";
import { CLangPack } from "../../core/lang-pack.ts";

/** The text of one of the client's files; "" after an error box when it cannot be had. */
export async function LoadFile(path: string, bNoVersion = false): Promise<string> {
  try {
    return await loadFile(path, bNoVersion ? null : undefined);
  } catch (error) {
    ShowError(lpk("Error"), String(error));
    return "";
  }
}

const isThere = (url: string): boolean => document.getElementById(url) !== null;

/** Runs a script of the server; an answer that is no script never runs. */
export async function LoadJs(url: string, operation = "LoadJs"): Promise<void> {
  if (isThere(url)) return;
  const answer = await fetch(url);
  if (answer.status !== 200) {
    const status = `${answer.status} ${answer.statusText}`;
    const address = `  url             = ${url}\n  response status = ${status}`;
    throw new Error(`TOLM.IO.${operation} - failed retirve the url\n${address}`);
  }
  const text = await answer.text();
  if (!isThere(url)) document.head.append(Object.assign(document.createElement("script"), { id: url, text }));
}

export async function LoadJsAsync(url: string, fnDone?: (url: string, ok: boolean, error: unknown) => void) {
  if (isThere(url)) return;
  try {
    await LoadJs(url, "LoadJsAsync");
  } catch (error) {
    fnDone?.(url, false, error instanceof Error ? error.message : error);
    return;
  }
  fnDone?.(url, true, "");
}

export function LoadJsFromOtherSite(url: string, fnLoaded?: (url: string) => void): void {
  if (isThere(url)) return;
  const script = Object.assign(document.createElement("script"), { id: url, src: url });
  script.onload = () => fnLoaded?.(url);
  document.head.append(script);
}

export function LoadCss(url: string): void {
  if (isThere(url)) return;
  document.head.append(Object.assign(document.createElement("link"), { id: url, rel: "stylesheet", href: url }));
}

export const NewXhr = (): XMLHttpRequest => new XMLHttpRequest();

export const RemoveCss = (url: string): void => document.getElementById(url)?.remove();

export const LoadPlgHelpLpkInfo = (path: string): Promise<CLangPack> =>
  path === "" ? Promise.resolve(new CLangPack()) : loadPack(path).catch(() => new CLangPack());
