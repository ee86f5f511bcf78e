/** The scripts of modules' views. They come after all that they share: side by side, to run one after the other. */
import { isMissing } from "../app/page.ts";
import type { Tried } from "../app/retry.ts";
import type { ModuleView } from "./module-view.ts";

export const viewLoader = {
  /** Filled in by the shell. */
  load: async (_address: string): Promise<void> => {},
  /** By the addresses of their scripts. */
  views: new Map<string, Pick<ModuleView, "isDefined" | "fail">>(),
};

/** After the page's start: until then a server that is being renewed may not have its files back. */
const longestRenewal = 300_000;

/** A script may get lost on its way: the next tap on the module asks for it again. */
export async function loadView(address: string): Promise<Tried> {
  const view = viewLoader.views.get(address)!;
  const tried: Tried = { bOk: false };
  try {
    await viewLoader.load(address);
    tried.bOk = true;
    if (!view.isDefined) throw new Error(`The view has not registered: ${address}`);
  } catch (error) {
    tried.isFinal = isMissing(error) && performance.now() > longestRenewal;
    view.fail(error, () => void loadView(address));
  }
  return tried;
}

/** For who misses what views bring along, such as request types. */
export async function loadLostViews(): Promise<Tried> {
  const lost = [...viewLoader.views].filter(([, view]) => !view.isDefined);
  const tried = await Promise.all(lost.map(([address]) => loadView(address)));
  const coming = tried.filter(({ bOk }) => !bOk);
  return { bOk: coming.length === 0, isFinal: coming.every(({ isFinal }) => isFinal) };
}
