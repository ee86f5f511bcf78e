/** Operations that pages of others call on texts, lists and dates themselves. */
import { addOperations } from "./add-operations.ts";
import { AppointJoin, Format, IndexOf, reverse, SpliceById } from "./values.ts";

export function addValueOperations(): void {
  addOperations(Array.prototype, { IndexOf, AppointJoin, SpliceById });
  addOperations(String.prototype, { reverse });
  addOperations(Date.prototype, { Format });
}
