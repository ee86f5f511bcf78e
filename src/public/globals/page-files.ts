/** Single files for the page, each once: its address is the element's id. */

import { place, versionedUrl } from "../../app/address.ts";
import { ShowError } from "../../app/boxes.ts";
import { loadScript } from "../../app/lazy-loading.ts";
import { lpk } from "../../app/lpk.ts";
import { versionQuery } from "../../app/version-query.ts";
import { CLangPack, type LangPackTable } from "../../core/lang-pack.ts";
import { ParseJson } from "../../core/text.ts";

/** The page stands still meanwhile: an entry needs its texts before it registers anything. */
function readNow(address: string): string {
  const request = new XMLHttpRequest();
  request.open("GET", address, false);
  request.send();
  // a local file has no status
  if (request.status !== 200 && request.status !== 0) throw new Error(`${address}: ${request.status}`);
  return request.responseText;
}

/** The text of a file by its whole address; none after an error box when it cannot be had. */
export function LoadFile(address: string, bNoVersion = false): string | undefined {
  try {
    return readNow(bNoVersion ? address : `${address}?${versionQuery(place.version)}`);
  } catch (error) {
    ShowError(lpk("Error"), String(error));
    return undefined;
  }
}

const isThere = (url: string): boolean => document.getElementById(url) !== null;

/** Runs a script of the server. Its text has no place in the page: the page's policy lets only files run. */
export async function LoadJs(url: string, operation = "LoadJs"): Promise<void> {
  if (isThere(url)) return;
  await loadScript(url).catch(({ cause, message }) => {
    const address = `  url             = ${url}\n  response status = ${cause ?? message}`;
    throw new Error(`TOLM.IO.${operation} - failed retirve the url\n${address}`);
  });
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

export function LoadPlgHelpLpkInfo(path: string): CLangPack {
  try {
    return new CLangPack(path === "" ? {} : (ParseJson(readNow(versionedUrl(path))) as LangPackTable));
  } catch {
    return new CLangPack();
  }
}
