/** Caches one result of `make` for each company or person. */
export function memoizeByOwner<O extends object, T>(make: (owner: O) => T): (owner: O) => T {
  const made = new WeakMap<O, T>();
  return (owner) => {
    const own = made.get(owner) ?? make(owner);
    made.set(owner, own);
    return own;
  };
}
