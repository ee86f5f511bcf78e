/**
 * Lets third-party code call a class without `new`. The constructors of such code are functions. They first set their own
 * members, and then call the base class as a function on `this`. This call adds the missing members.
 */
export function makeCallableWithoutNew<T extends new () => object>(base: T): T {
  const addMissingMembers = (self: Record<string, unknown>): void => {
    const memberDescriptors = self instanceof base ? {} : Object.getOwnPropertyDescriptors(base.prototype);
    for (const [name, member] of Object.entries(memberDescriptors)) {
      const currentValue = self[name];
      // a setter belongs to an alias: what `self` has under this name replaces the member with the new name
      if (member.set || !(name in self)) Object.defineProperty(self, name, { ...member, enumerable: true });
      if (member.set && currentValue !== undefined) self[name] = currentValue;
    }
    // only own members count, because `self` may inherit fields from an object that it shares with others
    for (const [name, value] of Object.entries(new base())) {
      if (!Object.hasOwn(self, name)) self[name] = value;
    }
  };
  return new Proxy(base, { apply: (_, self) => addMissingMembers(self) });
}
