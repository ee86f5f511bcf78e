/**
 * Lets third-party code use members of a class under the names that they had in earlier versions. To override a member
 * in a subclass, third-party code needs the name that our code calls: such a member keeps its old name.
 */
export function addAliases<T extends object>(
  { prototype }: { prototype: T },
  memberNames: Record<string, keyof T>,
): void {
  for (const [alias, name] of Object.entries(memberNames)) {
    Object.defineProperty(prototype, alias, {
      configurable: true,
      enumerable: !(name in prototype), // as the member itself: fields are enumerable, methods aren't
      get(this: T) {
        return this[name];
      },
      set(this: T, value: T[keyof T]) {
        this[name] = value;
      },
    });
  }
}
