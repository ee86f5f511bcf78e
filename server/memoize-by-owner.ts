/** Caches one result of `create` for each company or person. */
export function memoizeByOwner<O extends object, T>(create: (owner: O) => T): (owner: O) => T {
  const resultByOwner = new WeakMap<O, T>();
  return (owner) => {
    const result = resultByOwner.get(owner) ?? create(owner);
    resultByOwner.set(owner, result);
    return result;
  };
}
