type Operation = (self: never, ...given: never[]) => unknown;

function define(prototype: object, name: string, property: PropertyDescriptor): void {
  if (!(name in prototype)) Object.defineProperty(prototype, name, { ...property, configurable: true });
}

/**
 * What only pages of others ask of an object: each operation gets that first. They don't show when members are listed, and
 * what the object has keeps its meaning.
 */
export function addPrototypeMethods(prototype: object, operations: Record<string, Operation>): void {
  for (const [name, run] of Object.entries(operations)) {
    const value = function (this: never, ...given: never[]) {
      return run(this, ...given);
    };
    define(prototype, name, { value, writable: true });
  }
}

/** The same for what they read. */
export function addPrototypeGetters(prototype: object, values: Record<string, (self: never) => unknown>): void {
  for (const [name, read] of Object.entries(values)) {
    const get = function (this: never) {
      return read(this);
    };
    define(prototype, name, { get });
  }
}
