/** What belongs to a company or a person: made when somebody first asks for it. */
export function memoizeByOwner<O extends object, T>(make: (owner: O) => T): (owner: O) => T {
  const made = new WeakMap<O, T>();
  return (owner) => {
    const own = made.get(owner) ?? make(owner);
    made.set(owner, own);
    return own;
  };
}
