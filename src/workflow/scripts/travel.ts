/** How config trees travel in the JSON between the page and the interpreter. */

/** No name that a company gives to a field begins like this. */
export const treeMark = "\0tree";

export const isTree = <D>(value: unknown): value is { [treeMark]: D } =>
  typeof value === "object" && value !== null && Object.hasOwn(value, treeMark);
