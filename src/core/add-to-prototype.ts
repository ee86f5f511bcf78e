type PrototypeMethod = (self: never, ...args: never[]) => unknown;

function defineIfMissing(prototype: object, name: string, property: PropertyDescriptor): void {
  if (!(name in prototype)) Object.defineProperty(prototype, name, { ...property, configurable: true });
}

/**
 * Adds methods for third-party code to a prototype. They aren't enumerable and never replace an existing member. Each
 * method gets its object as the first argument.
 */
export function addPrototypeMethods(prototype: object, operations: Record<string, PrototypeMethod>): void {
  for (const [name, run] of Object.entries(operations)) {
    const method = function (this: never, ...args: never[]) {
      return run(this, ...args);
    };
    defineIfMissing(prototype, name, { value: method, writable: true });
  }
}

/** Adds getters for third-party code. They follow the rules of `addPrototypeMethods`. */
export function addPrototypeGetters(prototype: object, values: Record<string, (self: never) => unknown>): void {
  for (const [name, read] of Object.entries(values)) {
    const getter = function (this: never) {
      return read(this);
    };
    defineIfMissing(prototype, name, { get: getter });
  }
}
