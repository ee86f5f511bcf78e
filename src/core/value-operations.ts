/** Adds methods to strings, arrays and dates that third-party code and companies' formulas call. */
import { addPrototypeMethods } from "./add-to-prototype.ts";
import { AppointJoin, Format, IndexOf, reverse, SpliceById } from "./values.ts";

export function extendBuiltInPrototypes(): void {
  addPrototypeMethods(Array.prototype, { IndexOf, AppointJoin, SpliceById });
  addPrototypeMethods(String.prototype, { reverse });
  addPrototypeMethods(Date.prototype, { Format });
}
