/** Operations that pages of others call on texts, lists and dates themselves. */
import { addPrototypeMethods } from "./add-to-prototype.ts";
import { AppointJoin, Format, IndexOf, reverse, SpliceById } from "./values.ts";

export function addValueOperations(): void {
  addPrototypeMethods(Array.prototype, { IndexOf, AppointJoin, SpliceById });
  addPrototypeMethods(String.prototype, { reverse });
  addPrototypeMethods(Date.prototype, { Format });
}
