interface ModuleObjects {
  app?: { IMPL?: { BMOD?: Record<string, object> } };
}
/** Returns `types`, or the request type ids that another script has already put on the page for this module. */
export const existingIdsOr = (id: string, types: object): object =>
  (globalThis as ModuleObjects).app?.IMPL?.BMOD?.[id] ?? types;

/** Creates globals by which third-party pages and modules use the client. Our own code imports. */
export function exposeGlobals(names: Record<string, object>): void {
  for (const [path, members] of Object.entries(names)) {
    let holder = globalThis as unknown as Record<string, Record<string, unknown>>;
    for (const name of path.split(".")) {
      // an element with this id is also a global
      if (!Object.hasOwn(holder, name)) holder[name] = {};
      holder = holder[name] as typeof holder;
    }
    Object.assign(holder, members);
  }
}
