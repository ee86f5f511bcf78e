/**
 * Operations that pages of others call on texts, lists and dates themselves. They don't show when members are listed,
 * and what the language has keeps its meaning.
 */
import { AppointJoin, Format, IndexOf, reverse, SpliceById } from "./values.ts";

type Operation = (value: never, ...rest: never[]) => unknown;

const operations: [prototype: object, Record<string, Operation>][] = [
  [Array.prototype, { IndexOf, AppointJoin, SpliceById }],
  [String.prototype, { reverse }],
  [Date.prototype, { Format }],
];

export function addOperations(): void {
  for (const [prototype, own] of operations) {
    for (const [name, run] of Object.entries(own)) {
      if (name in prototype) continue;
      const value = function (this: unknown, ...rest: unknown[]) {
        return (run as (...all: unknown[]) => unknown)(this, ...rest);
      };
      Object.defineProperty(prototype, name, { value, configurable: true, writable: true });
    }
  }
}
