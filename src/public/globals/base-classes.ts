/**
 * Lets third-party code call a class without `new`. Its constructors are functions: they set their own members first, and
 * then call the base class as a function on `this`. Such a call adds the members that are missing.
 */
export function callableClass<T extends new () => object>(base: T): T {
  return new Proxy(base, {
    apply(_, self: Record<string, unknown>) {
      for (const name of Object.getOwnPropertyNames(base.prototype)) {
        if (!(name in self)) self[name] = base.prototype[name];
      }
      // `self` may inherit from one shared object: fields with requests and records must be its own
      for (const [name, value] of Object.entries(new base())) {
        if (!Object.hasOwn(self, name)) self[name] = value;
      }
    },
  });
}
