/** Lets third-party code use members of a class under the names that they had in earlier versions. */
export function addAliases<T extends object>(
  { prototype }: { prototype: T },
  memberNames: Record<string, keyof T>,
): void {
  for (const [alias, name] of Object.entries(memberNames)) {
    Object.defineProperty(prototype, alias, {
      configurable: true,
      get(this: T) {
        return this[name];
      },
      set(this: T, value: T[keyof T]) {
        this[name] = value;
      },
    });
  }
}
