/*
 * Checks that values survive being written to a config tree and read back through column
 * definitions. The classes at the top serve as examples of a list row, a full record with rights,
 * and a record with converted, repeated and nested columns. Trees are written by Export,
 * writeColumns or makeServerTree, and read by a record's constructor or readColumns. Several tests
 * also check which values are missing from the tree.
 */
import { describe, expect, it } from "vitest";
import { CConfig } from "./config.ts";
import { BITS_READ } from "./permissions.ts";
import * as r from "./record.ts";

const money = { stName: r.text("Name"), nExchangeRate: r.double("Exchange Rate"), _bCanUse: r.bool("_Can Use") };
class CPartCurrency extends r.defineListRow(money) {}
class CCurrency extends r.defineFullRecord({ ...money, stRemarks: r.text("Remarks") }) {
  CustCanRead() {
    return this.hasRight("#fin.exp.currency.cust.", BITS_READ);
  }
}

/**
 * Members hold hours while the tree holds minutes: 1.5 is written as 90. Rounding keeps the stored
 * number whole.
 */
const hours = (wire: string) =>
  r.mapColumn(
    r.signed(wire),
    (minutes) => minutes / 60,
    (amount) => Math.round(amount * 60),
  );
const rules = (noTimes: number) =>
  r.rows("Rules", [r.key(), r.text("Condition"), hours("Minutes"), r.signed("Max. Times", noTimes)], 2);
/**
 * Shared by the vacation type and its nested pending solution, so that both have the same columns.
 */
const solution = { bWithNatureDay: r.bool("With Nature Day"), gRules: rules(-1) };
class CVacationType extends r.defineFullRecord({
  ...solution,
  iPendingSolution: r.sentIfGiven(
    r.nested("Pending Solution", { stEffectiveDay: r.day("Effective Day"), ...solution }),
  ),
}) {}

describe("columns", () => {
  it("read and write a record; values that are never sent are left out", () => {
    const response = r.makeServerTree(CCurrency, {
      stName: "Euro",
      nExchangeRate: 0.9,
      _bCanUse: true,
      stRemarks: "x",
    });
    // The value 4 is the bit for managing. It is one of the bits in BITS_READ, so CustCanRead is
    // true without the bit for viewing.
    response.WriteDWord("_PermInfo", "#fin.exp.currency.cust.", 4);
    // FullRecord keeps the CUST subkey as a tree, so Export must return this value although no
    // column describes it.
    response.WriteString("CUST\\A", "a", "b");
    const currency = new CCurrency(7, response);
    expect([currency.nId, currency.stName, currency._bCanUse, currency.CustCanRead()]).toEqual([7, "Euro", true, true]);
    const sent = currency.Export();
    // "_Can Use" and the timestamps were in the response, but a client doesn't send them. The ID
    // is written because it isn't 0.
    expect(sent.listValueNames().map(({ stKey, stValue }) => stKey + stValue)).toEqual([
      "ID",
      "Name",
      "Exchange Rate",
      "Remarks",
      "Deprecated",
      "CUST\\A\\a",
    ]);
  });

  it("read missing values as defaults; a list row without the value `Deprecated` is deprecated, a new record isn't", () => {
    // An empty tree was passed, so the missing time is read as the unset time, which differs from
    // "0" and counts as deprecated. Its display text is still empty.
    const row = new CPartCurrency("12", new CConfig());
    expect([row.nId, row.stName, row.nExchangeRate, row.bIsDeprecated, row.stDeprecatedDisValue]).toEqual([
      12,
      "",
      0,
      true,
      "",
    ]);
    // Without a tree, the constructor sets the deprecation time to "0", so a new record is active.
    expect(new CCurrency().nStatus).toBe(1);
    const folder = r.makeServerTree(r.defineRecord({ stPhrase: r.text("SP") }), { stPhrase: "wjj" });
    // The class's own column "SP" must win over the standard column "_SP" for the same member.
    // This works because the class's columns are read last.
    expect(new (r.defineListRow({ _stSp: r.text("SP") }))(1, folder).stSp).toBe("wjj");
  });

  it("convert values, and keep the order of more than 99 rows", () => {
    const type = new CVacationType();
    type.gRules = Array.from({ length: 101 }, (_, index) => ["", `r${index}`, 1.5, index]);
    const tree = type.Export();
    // Row 100 has 1.5 hours, hence 90 minutes. The pending solution was never set, so not even an
    // empty subkey may appear.
    expect([tree.ReadDWord("Rules\\100", "Minutes"), tree.IsSubkeyExist("Pending Solution")]).toEqual([90, false]);
    const again = new CVacationType(1, tree);
    // Sorting subkey names as text would put "100" between "10" and "11". Comparing the conditions
    // r0 to r100 reveals such a mistake.
    expect(again.gRules.map((rule) => rule[1])).toEqual(type.gRules.map((rule) => rule[1]));
    expect(again.gRules[100]).toEqual(["100", "r100", 1.5, 100]);
    expect(again.iPendingSolution).toBeUndefined();
  });

  it("keep 64-bit ids, days and empty list positions", () => {
    const columns = {
      id: r.qword("ID"),
      date: r.day("Date"),
      none: r.day("None"),
      gaps: r.rows("Gaps", { v: r.dword("v") }, "index"),
      byKey: r.rows("Keys", { id: r.key(), v: r.dword("v") }),
    };
    const gaps: { v: number }[] = [];
    // Leaves positions 0 and 1 empty. The row must come back at position 2, not move to the front.
    gaps[2] = { v: 5 };
    const tree = r.writeColumns(columns, new CConfig(), {
      id: "9223372036854775807",
      date: "2024-03-05",
      none: "",
      gaps,
      byKey: [{ id: "9007199254740993", v: 1 }],
    });
    // Both ids exceed the range in which a number is exact: 9007199254740993 is 2 to the power of
    // 53 plus 1. They must therefore stay strings.
    const read = r.readColumns(columns, tree);
    expect([read.id, read.date, read.none, read.gaps.length, read.gaps[2], read.byKey[0]?.id]).toEqual([
      "9223372036854775807",
      "2024-03-05",
      "",
      3,
      { v: 5 },
      "9007199254740993",
    ]);
  });

  it("leave out unset optional values; `section` clears its subkey, `nested` doesn't", () => {
    const columns = {
      a: r.sentIfGiven(r.dword("a")),
      b: r.sentIfNonZero(r.dword("b")),
      c: r.withDefault(r.text("c"), "-"),
      part: r.nested("Part", { x: r.dword("x") }),
      section: r.section("Section", { x: r.dword("x") }),
    };
    const tree = new CConfig();
    tree.fillFromIni("[Part]\r\nold:DWORD=1\r\n[Section]\r\nold:DWORD=1");
    // The 0 of a is sent because it was given, while the 0 of b is left out. The missing c is
    // written with its default.
    r.writeColumns(columns, tree, { a: 0, b: 0, part: { x: 2 }, section: { x: 3 } });
    expect(tree.listValueNames().map(({ stKey, stValue }) => stKey + stValue)).toEqual([
      "a",
      "c",
      "Part\\old",
      "Part\\x",
      "Section\\x",
    ]);
    const { a, b } = columns;
    // For both kinds of optional column, null counts as not given.
    expect(r.writeColumns({ a, b }, new CConfig(), { a: null, b: null }).IsEmpty()).toBe(true);
  });

  it("read all values of a subkey by name or by position", () => {
    const columns = {
      shares: r.values("Shares", r.dword),
      reviewers: r.values("Reviewers", r.text, 2),
      hasDiscussion: r.exists("Diz", true),
      hasEvaluation: r.exists("Eval"),
      begin: r.localTime("Begin"),
      none: r.localTime("None"),
    };
    // Twelve entries make positions with two digits. All have the name "x", which is not kept,
    // because this column stores entries by position.
    const reviewers = Array.from({ length: 12 }, (_, index): [string, string] => ["x", `R${index}`]);
    // The names include a backslash, an empty name and a leading underscore, and all must come
    // back unchanged and in this order.
    const shares: [string, number][] = [
      ["Sales\\North", 3],
      ["", 0],
      ["_Rest", 2],
    ];
    const given = { shares, reviewers, hasDiscussion: true, hasEvaluation: true, begin: "2024-03-05 09:30", none: "" };
    const tree = r.writeColumns(columns, new CConfig(), given);
    // Position 11 is the last reviewer. "Eval" is defined without true, so its subkey isn't
    // written even though the value is true.
    expect([tree.ReadString("Reviewers", "11"), tree.IsSubkeyExist("Eval")]).toEqual(["R11", false]);
    const read = r.readColumns(columns, tree);
    expect(read.reviewers.map(([, name]) => name)).toEqual(reviewers.map(([, name]) => name));
    // The given reviewers replace those read, as their names differ and the previous check covered
    // their values. The evaluation is read as false because it was never written.
    expect({ ...read, reviewers }).toEqual({ ...given, hasEvaluation: false });
  });
});
