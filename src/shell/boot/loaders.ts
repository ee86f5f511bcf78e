/** Adds scripts and style sheets to the page, in the order of their list, each address once. */
import { fileUrl, place, versionedUrl } from "../../app/address.ts";
import { ShowError } from "../../app/boxes.ts";
import { lpk } from "../../app/lpk.ts";
import { pause } from "../../core/pause.ts";
import { each, once } from "../../core/shared-work.ts";
import { gathered } from "./gathered.ts";

function addElement(
  element: HTMLScriptElement | HTMLLinkElement,
  address: string,
  hasWorked = () => true,
): Promise<void> {
  return new Promise<void>((resolve, reject) => {
    const fail = () => {
      element.remove();
      reject(new Error(`Unable to load ${address}`));
    };
    element.id = address;
    element.onload = () => (hasWorked() ? resolve() : fail());
    element.onerror = fail;
    document.head.append(element);
  });
}

/** What scripts have complained of while they ran, by their whole addresses. */
const complaints = new Map<string, string>();
globalThis.addEventListener?.("error", ({ filename, message }) => filename && complaints.set(filename, message), true);
export const complaintAbout = (address: string): string | undefined =>
  complaints.get(new URL(address, location.href).href);

/** `hasRun` tells of the script's work: what has done nothing and complained of nothing was an empty answer. */
export const loadScript = each(once, (address: string, hasRun: () => boolean = () => true) => {
  const script = Object.assign(document.createElement("script"), { src: address, async: false });
  return addElement(script, address, () => hasRun() || complaintAbout(address) !== undefined);
});

/** Nothing is wrong with the line: the server doesn't have it. */
export const isMissing = (address: string): Promise<boolean> =>
  fetch(address).then(
    ({ status }) => status === 404,
    () => false,
  );

/** For what nobody can do without: after a moment the line may be there again. */
export async function loadSurely(...script: Parameters<typeof loadScript>): Promise<void> {
  // what the phone lacks is not on its way
  for (const wait of place.isNative ? [] : [1000, 2000]) {
    try {
      return await loadScript(...script);
    } catch {
      await pause(wait);
    }
  }
  await loadScript(...script);
}

const loadStyle = each(once, (address: string) =>
  addElement(Object.assign(document.createElement("link"), { rel: "stylesheet", href: address }), address),
);

const chunkSize = 10;

const batches: Promise<unknown>[] = [];

/** Waits for all lists that were asked for, also by the scripts in them. */
export async function batchesHaveRun(): Promise<void> {
  for (let done = 0; done < batches.length; ) {
    done = batches.length;
    await Promise.all(batches);
  }
}

/** In a browser many files come in one answer, or in chunks when that fails. Gives the lists that could not be loaded. */
async function loadInOrder(
  load: (address: string) => Promise<void>,
  paths: readonly string[],
  version: string | number,
): Promise<string[][]> {
  const failed: string[][] = [];
  const attempt = async (address: string, list: string[]) => {
    await load(address).catch(() => failed.push(list));
  };
  if (place.isNative) {
    for (const path of paths) await attempt(fileUrl(path), [path]);
    return failed;
  }
  try {
    await load(gathered(paths, version));
  } catch {
    for (let start = 0; start < paths.length; start += chunkSize) {
      const chunk = paths.slice(start, start + chunkSize);
      await attempt(gathered(chunk, version), chunk);
    }
  }
  return failed;
}

const loadAll: typeof loadInOrder = (...given) => {
  const loading = loadInOrder(...given);
  batches.push(loading);
  return loading;
};

export async function BatchLoadJs(paths: readonly string[], version: string | number = place.version): Promise<void> {
  const failed = await loadAll(loadScript, paths, version);
  if (failed.length > 0) throw new Error(failed.flat().join("\n"));
}

/** Reports what cannot be loaded, goes on with the rest and always completes. */
export async function AsyncBatchLoadJs(
  paths: readonly string[],
  version: string | number,
  fnDone?: () => void,
): Promise<void> {
  const failed = await loadAll(loadScript, paths, version);
  if (failed.length > 0) ShowError(lpk("Error"), `Load JS ERROR<br/>${failed.flat().join("\n")}`);
  fnDone?.();
}

export async function BatchLoadCss(paths: readonly string[], version: string | number = place.version): Promise<void> {
  if (place.isNative) await Promise.allSettled(paths.map((path) => loadStyle(versionedUrl(path, version))));
  else await loadAll(loadStyle, paths, version);
}
