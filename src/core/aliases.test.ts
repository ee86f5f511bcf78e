import { expect, it } from "vitest";
import { addAliases } from "./aliases.ts";

it("third-party code can call, read and replace members under their earlier names", () => {
  class Table {
    rowCount = 2;
    countRows(): number {
      return this.rowCount;
    }
  }
  addAliases(Table, { GetCount: "countRows", nCount: "rowCount" });
  const table = new Table() as Table & { GetCount: () => number; nCount: number };
  table.nCount += 1;
  expect([table.GetCount(), table.nCount]).toEqual([3, 3]);
  table.GetCount = () => 7;
  expect(table.countRows()).toBe(7);
  expect(new Table().countRows()).toBe(2);
});
