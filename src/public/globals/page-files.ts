/** Loads single files for third-party code. A script or style is loaded once; its address is the element's id. */

import { environment, versionedFileUrl } from "../../app/address.ts";
import { ShowError } from "../../app/boxes.ts";
import { loadScript } from "../../app/lazy-loading.ts";
import { lpk } from "../../app/lpk.ts";
import { CLangPack, type LangPackTable } from "../../core/lang-pack.ts";
import { ParseJson } from "../../core/text.ts";
import { canRunScriptsNow, isLoaded, requestFileSync, runScriptNow } from "./blocking-scripts.ts";

function readFileSync(address: string): string {
  const { status, text } = requestFileSync(address);
  // files in the phone app have no status
  if (status !== 200 && status !== 0) throw new Error(`${address}: ${status}`);
  return text;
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

function makeLoadError(operation: string, url: string, { cause, message }: Error): Error {
  const details = `  url             = ${url}\n  response status = ${cause ?? message}`;
  return new Error(`TOLM.IO.${operation} - failed retirve the url\n${details}`);
}

export function LoadJs(url: string): Promise<void> {
  const fail = (error: unknown) => {
    throw makeLoadError("LoadJs", url, error as Error);
  };
  if (isLoaded(url)) return Promise.resolve();
  if (!canRunScriptsNow()) return loadScript(url).catch(fail);
  try {
    return Promise.resolve(runScriptNow(url));
  } catch (error) {
    return fail(error);
  }
}

export async function LoadJsAsync(url: string, fnDone?: (url: string, ok: boolean, error: unknown) => void) {
  if (isLoaded(url)) return;
  try {
    await loadScript(url);
  } catch (error) {
    fnDone?.(url, false, makeLoadError("LoadJsAsync", url, error as Error).message);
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
