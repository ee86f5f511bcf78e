interface ModuleGlobals {
  app?: { IMPL?: { BMOD?: Record<string, object> } };
}
/** Returns the module's request type ids that another script has already put on the page, or else `ownIds`. */
export const findRequestTypeIds = (moduleId: string, ownIds: object): object =>
  (globalThis as ModuleGlobals).app?.IMPL?.BMOD?.[moduleId] ?? ownIds;

/** Creates globals for third-party pages and modules. Our own code uses imports instead. */
export function exposeGlobals(names: Record<string, object>): void {
  for (const [path, members] of Object.entries(names)) {
    let parentObject = globalThis as Record<string, unknown>;
    for (const name of path.split(".")) {
      // `hasOwn`, because browsers also make elements available as globals, by their ids
      if (!Object.hasOwn(parentObject, name)) parentObject[name] = {};
      parentObject = parentObject[name] as typeof parentObject;
    }
    Object.assign(parentObject, members);
  }
}
