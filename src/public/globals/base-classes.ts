/**
 * Lets third-party code call a class without `new`. The constructors of such code are functions. They first set their own
 * members, and then call the base class as a function on `this`. This call adds the missing members.
 */
export function makeCallableWithoutNew<T extends new () => object>(base: T): T {
  return new Proxy(base, {
    apply(_, self: Record<string, unknown>) {
      for (const name of Object.getOwnPropertyNames(base.prototype)) {
        if (!(name in self)) self[name] = base.prototype[name];
      }
      // only own members count, because `self` may inherit fields from an object that it shares with others
      for (const [name, value] of Object.entries(new base())) {
        if (!Object.hasOwn(self, name)) self[name] = value;
      }
    },
  });
}
