/** The scripts of modules' views. They come after all that they share: side by side, to run one after the other. */
import type { ModuleView } from "./module-view.ts";

export const viewLoader = {
  /** Filled in by the shell. */
  load: async (_address: string, _hasRun: () => boolean): Promise<void> => {},
  /** By the addresses of their scripts. */
  views: new Map<string, Pick<ModuleView, "isDefined" | "fail">>(),
};

/** A script may get lost on its way: the next tap on the module asks for it again. `false` says that it has not come. */
export async function loadView(address: string): Promise<boolean> {
  const view = viewLoader.views.get(address)!;
  let hasCome = false;
  try {
    await viewLoader.load(address, () => view.isDefined);
    hasCome = true;
    if (!view.isDefined) throw new Error(`The view has not registered: ${address}`);
  } catch (error) {
    view.fail(error, () => void loadView(address));
  }
  return hasCome;
}

/** For who misses what views bring along, such as request types. `false`: some are still on their way. */
export async function loadLostViews(): Promise<boolean> {
  const lost = [...viewLoader.views].filter(([, view]) => !view.isDefined);
  const have = await Promise.all(lost.map(([address]) => loadView(address)));
  return have.every(Boolean);
}
