interface ModuleObjects {
  app?: { IMPL?: { BMOD?: Record<string, object> } };
}
/** Who was on the page before the module may have types of their own: these stay. */
export const existingIdsOr = (id: string, types: object): object =>
  (globalThis as ModuleObjects).app?.IMPL?.BMOD?.[id] ?? types;

/** Names on the page by which desktop pages and modules of others reach the client; our own code imports. */
export function exposeGlobals(names: Record<string, object>): void {
  for (const [path, members] of Object.entries(names)) {
    let holder = globalThis as unknown as Record<string, Record<string, unknown>>;
    for (const name of path.split(".")) {
      // an element of the page may answer to the same name
      if (!Object.hasOwn(holder, name)) holder[name] = {};
      holder = holder[name] as typeof holder;
    }
    Object.assign(holder, members);
  }
}
