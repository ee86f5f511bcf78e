/*
 * Checks that a `NamedTable` gives the same rows by id and by iteration, also after a row is set
 * or the list replaced.
 */
import { expect, it } from "vitest";
import { CConfig } from "../core/config.ts";
import { NamedTable } from "./named-table.ts";
import { CNamed } from "./records/company.ts";

const listOf = (names: Record<number, string>): CConfig => {
  const list = new CConfig();
  for (const [id, name] of Object.entries(names)) list.WriteString(`Content\\${id}`, "Name", name);
  return list;
};

it("finds single records and all records, also after the list was refreshed", () => {
  const table = new NamedTable();
  table.refill(listOf({ 1: "Suzhou", 2: "Wuxi" }));
  // Parsed here, so the comparison below shows that iterating reuses this object.
  const held = table.get(2);
  table.set(7, new CNamed(7, listOf({ 7: "Kunshan" }).ObtainSubkey("Content\\7")));
  expect([table.all.map(({ stName }) => stName), table.all[1] === held, table.nameOf(3)]).toEqual([
    ["Suzhou", "Wuxi", "Kunshan"],
    true,
    "",
  ]);
  // `refill` drops the parsed and added rows, so 7 is read from the new list and 1 is gone.
  table.refill(listOf({ 2: "Wuxi New District", 7: "Kunshan East" }));
  expect([table.nameOf(7), table.all.map(({ stName }) => stName)]).toEqual([
    "Kunshan East",
    ["Wuxi New District", "Kunshan East"],
  ]);
});
