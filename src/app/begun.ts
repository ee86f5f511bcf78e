/**
 * What people have begun to type is held by the places where they type it, and outlives the page with them. What the page
 * before has left waits here until its place is there.
 */
const places = new Map<string, () => object>();
let left: Record<string, object> = {};

export function leaveInput(kept: object): void {
  left = { ...kept };
}

/**
 * A place that is there now: it takes what waits for it. `held` tells at any time what would be lost with the page, as
 * plain JSON, and changes nothing.
 */
export function holdInput<T extends object>(place: string, held: () => T): T | undefined {
  places.set(place, held);
  const mine = left[place] as T | undefined;
  delete left[place];
  return mine;
}

/** By its places; those that hold nothing are left out. */
export function begunInput(): Record<string, object> {
  const held = [...places].map(([place, ask]) => [place, ask()] as const);
  const all = Object.entries({ ...left, ...Object.fromEntries(held) });
  return Object.fromEntries(all.filter(([, input]) => Object.keys(input).length > 0));
}
