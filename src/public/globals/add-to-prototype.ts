type Operation = (self: never, ...args: never[]) => unknown;

function define(prototype: object, name: string, property: PropertyDescriptor): void {
  if (!(name in prototype)) Object.defineProperty(prototype, name, { ...property, configurable: true });
}

/**
 * Adds methods for third-party code to a prototype. They aren't enumerable and never replace an existing member. Each
 * method gets its object as the first argument.
 */
export function addPrototypeMethods(prototype: object, operations: Record<string, Operation>): void {
  for (const [name, run] of Object.entries(operations)) {
    const value = function (this: never, ...args: never[]) {
      return run(this, ...args);
    };
    define(prototype, name, { value, writable: true });
  }
}

/** Adds getters for third-party code. They follow the rules of `addPrototypeMethods`. */
export function addPrototypeGetters(prototype: object, values: Record<string, (self: never) => unknown>): void {
  for (const [name, read] of Object.entries(values)) {
    const get = function (this: never) {
      return read(this);
    };
    define(prototype, name, { get });
  }
}
