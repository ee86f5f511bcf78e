/** The scripts of modules' views. They come after all that they share: side by side, to run one after the other. */
import type { ModuleView } from "./module-view.ts";

export const viewLoader = {
  /** Filled in by the shell. */
  load: async (_address: string): Promise<void> => {},
  /** By the addresses of their scripts. */
  views: new Map<string, Pick<ModuleView, "isDefined" | "fail">>(),
};

/** A script may get lost on its way: the next tap on the module asks for it again. */
export async function loadView(address: string): Promise<void> {
  const view = viewLoader.views.get(address)!;
  try {
    await viewLoader.load(address);
    if (!view.isDefined) throw new Error(`The view has not registered: ${address}`);
  } catch (error) {
    view.fail(error, () => void loadView(address));
  }
}

/** For who misses what views bring along, such as request types. */
export async function loadLostViews(): Promise<void> {
  const lost = [...viewLoader.views].filter(([, view]) => !view.isDefined);
  await Promise.all(lost.map(([address]) => loadView(address)));
}
