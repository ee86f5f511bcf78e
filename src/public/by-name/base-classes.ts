/**
 * Classes from which modules of others derive. Theirs are functions: they set their own members first and then call the
 * base on themselves, which a class refuses. So it answers a call, too, and adds what is not there yet.
 */
export function asBase<T extends new () => object>(base: T): T {
  return new Proxy(base, {
    apply(_, self: object) {
      const made = new base();
      const members = {
        ...Object.getOwnPropertyDescriptors(base.prototype),
        ...Object.getOwnPropertyDescriptors(made),
      };
      for (const [name, member] of Object.entries(members)) {
        if (!(name in self)) Object.defineProperty(self, name, member);
        Reflect.deleteProperty(made, name);
      }
      // its arrow functions know no other `this` than the new object: there they find what `self` has
      Object.setPrototypeOf(made, self);
    },
  });
}
