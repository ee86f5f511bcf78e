interface AliasedMember {
  prototype: object;
  name: PropertyKey;
  /** Prototypes of the subclasses that override the member under its alias, without those that inherit from one of them. */
  overridingPrototypes: object[];
}

const aliasedMembers = new Map<string, AliasedMember[]>(); // by alias
const checkedPrototypes = new WeakSet<object>();

const inheritsFrom = (object: unknown, prototype: object): boolean =>
  Object.prototype.isPrototypeOf.call(prototype, object as object);

/** Lets third-party code use members of a class under the names that they had in earlier versions. */
export function addAliases<T extends object>(
  { prototype }: { prototype: T },
  memberNames: Record<string, keyof T>,
): void {
  for (const [alias, name] of Object.entries(memberNames)) {
    const overridingPrototypes: object[] = [];
    aliasedMembers.set(alias, [...(aliasedMembers.get(alias) ?? []), { prototype, name, overridingPrototypes }]);
    Object.defineProperty(prototype, alias, {
      configurable: true,
      enumerable: !(name in prototype), // fields, because third-party code copies records with `for…in`
      get(this: T) {
        // if a subclass overrides the alias, only its `super` comes here
        const overridingPrototype = overridingPrototypes.find((one) => inheritsFrom(this, one));
        const value = overridingPrototype
          ? Reflect.get(Object.getPrototypeOf(overridingPrototype), name, this)
          : this[name];
        const isPrototype = Object.hasOwn(this, "constructor");
        if (typeof value !== "function" || isPrototype || Object.hasOwn(this, name)) return value;
        // third-party code may pass the method on without its object, because many were arrow functions
        return new Proxy(value, {
          apply: (method, self, args) => Reflect.apply(method, inheritsFrom(self, prototype) ? self : this, args),
        });
      },
      set(this: T, value: T[keyof T]) {
        this[name] = value;
      },
    });
  }
}

/**
 * Lets subclasses override members under their aliases: a method `GetCount` then also replaces `countRows`. Constructors of
 * base classes call this with `new.target`.
 */
export function applyOverridesOfAliases({ prototype }: { prototype: object }): void {
  if (checkedPrototypes.has(prototype) || prototype === Object.prototype) return;
  checkedPrototypes.add(prototype);
  applyOverridesOfAliases({ prototype: Object.getPrototypeOf(prototype) });
  for (const alias of Object.getOwnPropertyNames(prototype)) {
    const member = aliasedMembers.get(alias)?.find((one) => inheritsFrom(prototype, one.prototype));
    const method = member && Object.getOwnPropertyDescriptor(prototype, alias);
    if (typeof method?.value !== "function" || Object.hasOwn(prototype, member!.name)) continue;
    Object.defineProperty(prototype, member!.name, method);
    const { overridingPrototypes } = member!;
    if (!overridingPrototypes.some((one) => inheritsFrom(prototype, one))) overridingPrototypes.push(prototype);
  }
}
