/** Lets third-party code use members of a class under the names that they had in earlier versions. */
export function addAliases<T extends object>(
  { prototype }: { prototype: T },
  memberNames: Record<string, keyof T>,
): void {
  for (const [alias, name] of Object.entries(memberNames)) {
    const isMethod = name in prototype;
    Object.defineProperty(prototype, alias, {
      configurable: true,
      enumerable: !isMethod, // because third-party code copies records with `for…in`
      get(this: T) {
        const value = this[name];
        // third-party code may pass a method on without its object, but calls those of a prototype with another one
        return isMethod && typeof value === "function" && !Object.hasOwn(this, "constructor")
          ? value.bind(this)
          : value;
      },
      set(this: T, value: T[keyof T]) {
        this[name] = value;
      },
    });
  }
}
