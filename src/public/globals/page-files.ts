/** Loads single files for third-party code. A script or style is loaded once; its address is the element's id. */

import { environment, versionedFileUrl } from "../../app/address.ts";
import { ShowError } from "../../app/boxes.ts";
import { loadScript } from "../../app/lazy-loading.ts";
import { lpk } from "../../app/lpk.ts";
import { CLangPack, type LangPackTable } from "../../core/lang-pack.ts";
import { ParseJson } from "../../core/text.ts";

/** Synchronous, because third-party entry scripts need their texts before they register anything. */
function readFileSync(address: string): string {
  const request = new XMLHttpRequest();
  request.open("GET", address, false);
  request.send();
  // files in the phone app have no status
  if (request.status !== 200 && request.status !== 0) throw new Error(`${address}: ${request.status}`);
  return request.responseText;
}

/** Returns a file's text by its full address. After a failure it shows an error box and returns undefined. */
export function LoadFile(address: string, bNoVersion = false): string | undefined {
  try {
    return readFileSync(bNoVersion ? address : `${address}?ver=${environment.version}`);
  } catch (error) {
    ShowError(lpk("Error"), String(error));
    return undefined;
  }
}

const isLoaded = (url: string): boolean => document.getElementById(url) !== null;

/** Loads a script with a <script> element, because the page's Content-Security-Policy forbids inline scripts. */
export async function LoadJs(url: string, operation = "LoadJs"): Promise<void> {
  if (isLoaded(url)) return;
  await loadScript(url).catch(({ cause, message }) => {
    const details = `  url             = ${url}\n  response status = ${cause ?? message}`;
    throw new Error(`TOLM.IO.${operation} - failed retirve the url\n${details}`);
  });
}

export async function LoadJsAsync(url: string, fnDone?: (url: string, ok: boolean, error: unknown) => void) {
  if (isLoaded(url)) return;
  try {
    await LoadJs(url, "LoadJsAsync");
  } catch (error) {
    fnDone?.(url, false, error instanceof Error ? error.message : error);
    return;
  }
  fnDone?.(url, true, "");
}

export function LoadJsFromOtherSite(url: string, fnLoaded?: (url: string) => void): void {
  if (isLoaded(url)) return;
  const script = Object.assign(document.createElement("script"), { id: url, src: url });
  script.onload = () => fnLoaded?.(url);
  document.head.append(script);
}

export function LoadCss(url: string): void {
  if (isLoaded(url)) return;
  document.head.append(Object.assign(document.createElement("link"), { id: url, rel: "stylesheet", href: url }));
}

export const NewXhr = (): XMLHttpRequest => new XMLHttpRequest();

export const RemoveCss = (url: string): void => document.getElementById(url)?.remove();

export function LoadPlgHelpLpkInfo(path: string): CLangPack {
  try {
    return new CLangPack(path === "" ? {} : (ParseJson(readFileSync(versionedFileUrl(path))) as LangPackTable));
  } catch {
    return new CLangPack();
  }
}
