/**
 * Classes from which modules of others derive. Theirs are functions: they set their own members first and then call the
 * base on themselves, which a class refuses. So it answers a call, too, and adds what is not there yet.
 */
export function callableClass<T extends new () => object>(base: T): T {
  return new Proxy(base, {
    apply(_, self: Record<string, unknown>) {
      for (const name of Object.getOwnPropertyNames(base.prototype)) {
        if (!(name in self)) self[name] = base.prototype[name];
      }
      // what stands in a prototype is shared by all: each object keeps its own requests and records
      for (const [name, value] of Object.entries(new base())) {
        if (!Object.hasOwn(self, name)) self[name] = value;
      }
    },
  });
}
