import { expect, it } from "vitest";
import { addAliases, applyOverridesOfAliases } from "./aliases.ts";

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
  const enumeratedMembers = [];
  for (const name in table) enumeratedMembers.push(name);
  expect(enumeratedMembers).toEqual(["rowCount", "nCount"]);
  const { GetCount } = table;
  expect([GetCount(), GetCount.call({}), GetCount.call(new Table())]).toEqual([3, 3, 2]);
  const prototype = Table.prototype as typeof table;
  expect(prototype.GetCount.call({ rowCount: 5 })).toBe(5);
  table.GetCount = () => 7;
  expect(table.countRows()).toBe(7);
  expect(new Table().countRows()).toBe(2);
});

it("subclasses can override members under their earlier names, and call the overridden ones", () => {
  class Table {
    constructor() {
      applyOverridesOfAliases(new.target);
    }
    countRows(): number {
      return 2;
    }
    describe(): string {
      return `${this.countRows()} rows`;
    }
  }
  addAliases(Table, { GetCount: "countRows" });
  const TableWithAlias = Table as new () => Table & { GetCount(): number };
  class Visits extends TableWithAlias {
    override GetCount(): number {
      return super.GetCount() + 10;
    }
  }
  class PastVisits extends Visits {
    override GetCount(): number {
      return super.GetCount() + 100;
    }
  }
  class CurrentVisits extends Visits {
    override countRows(): number {
      return super.countRows() + 1000;
    }
  }
  const tables = [new PastVisits(), new CurrentVisits(), new Visits(), new Table()];
  expect(tables.map((table) => table.describe())).toEqual(["112 rows", "1012 rows", "12 rows", "2 rows"]);
});
