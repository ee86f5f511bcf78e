/*
 * Runs the payroll tables against a practice server in the same process and checks the month bits
 * and the table of raises without using its answers. A new server, its message texts and the
 * managers are made before each test, with the administrator signed in. Tests that need a failure
 * add the request to `refusedCalls` or switch `userId`; what was loaded is then read through the
 * managers.
 */
import { beforeEach, describe, expect, it } from "vitest";
import type { InProcessServer } from "../../server/for-tests/in-process.ts";
import { startPractice } from "./for-tests/start-practice.ts";
import type { CPayRollModelMgr } from "./model-mgr.ts";
import { makeAllowedRaisesTable } from "./salary-grades.ts";
import { allMonthsBits, bitByMonth } from "./tables/formula-sets.ts";

const path = "/KVB/DAPI/HR/PR";
const [hr, admin] = [3, 4];
let server: InProcessServer;
let boxTexts: string[];
let managers: CPayRollModelMgr;

beforeEach(async () => {
  ({ server, boxTexts, managers } = await startPractice(admin));
});

it("each month of a formula has a bit", () => {
  // The bits are 1 shifted by 0, 1 and 11. All twelve together give 4096 - 1 = 4095.
  expect([bitByMonth.nM1, bitByMonth.nM2, bitByMonth.nM12, allMonthsBits]).toEqual([1, 2, 2048, 4095]);
});

describe("the tables", () => {
  it("load in one request; a failure changes nothing", async () => {
    // The refusal must be cleared before the second attempt, or that one would fail as well.
    server.refusedCalls.add(`GET ${path}/BatchRetriveList`);
    expect((await managers.BatchRetriveList()).bOk).toBe(false);
    expect(managers.getPeriodMgr().GetNameById(1)).toBe("〈Invalid〉");
    server.refusedCalls.clear();
    await managers.BatchRetriveList();
    const periods = managers.getPeriodMgr();
    expect([0, 2, 3, 9].map((id) => periods.GetNameById(id))).toEqual([
      "〈None〉",
      "月末",
      "[Former] 每月 5 日",
      "〈Invalid〉",
    ]);
    // Drops the further members of a choice, such as `stSp`, and compares the id and the name.
    const last = periods.listPayrollPeriodChoices({ bAddNone: true, bAddAny: true }).map(([id, name]) => [id, name]);
    expect(last).toEqual([
      [1, "每月 25 日"],
      [2, "月末"],
      [0, "〈None〉"],
      [0, "〈Any〉"],
    ]);
    expect(periods.GetTreeData({ bAddNone: true }).map(({ stId, leaf }) => [stId, leaf])).toEqual([
      [1, true],
      [2, true],
      [0, true],
    ]);
    // One cell precedes the five values that a period hands to its row, so the formatted
    // settlement day is at index 5.
    expect(periods.GetListInfo().map((row) => [row.length, row[5]])).toEqual([
      [12, "25 th"],
      [12, "End of month"],
    ]);
    expect(periods.GetListInfo(true)[2]![1]).toContain("#7F7F7F");
    // Rows have seven cells besides their own values: a formula set has three values, which makes
    // 10, and a period has five, which makes 12.
    expect([
      managers.getSocialSecurityMgr().GetListInfo()[0]!.length,
      managers.getSalaryFormulaMgr().GetListInfo()[0]!.length,
    ]).toEqual([12, 10]);
  });

  it("load one after the other on refresh, until one fails", async () => {
    // The social security table would be next, but its request must be missing from the calls
    // after this failure.
    server.refusedCalls.add(`GET ${path}/Period/RetriveList`);
    await managers.RefreshAll();
    expect(server.calls).toEqual([`GET ${path}/SSoB/RetriveList`, `GET ${path}/Period/RetriveList`]);
    expect(boxTexts.join()).toContain("Error occurred while loading payroll period configurations");
  });

  it("save the rules of a formula set by name", async () => {
    const books = managers.getSalaryFormulaMgr();
    const record = books.getCurrent(true);
    const rule = { stFormula: "1", bHideFromReview: true, stRemarks: "r" };
    record.stName = "New";
    record.iSalaryStructure = { Base: { stRemarks: "monthly" } };
    // `Some` gives its months as separate bits and is read back as their sum, 5; `All` gives the
    // sum directly.
    record.iRules = { Some: { ...rule, nActiveMonths: [1, 4] }, All: { ...rule, nActiveMonths: 4095 } };
    expect((await books.add()).bOk).toBe(true);
    expect((await books.load(record.nId)).bOk).toBe(true);
    expect(books.getCurrent().GetSalaryStructure()).toEqual([["Base", "monthly"]]);
    expect(books.getCurrent().GetRules()).toEqual([
      ["Some", "1", 5, true, "r"],
      ["All", "1", 4095, true, "r"],
    ]);
    expect(books.listMonthChoices().slice(10)).toEqual([
      ["Nov", 1024],
      ["Dec", 2048],
      ["〈Any〉", 4095],
    ]);
    // The entry for any month sorts by 4095, after the months, which sort by 0 to 11. It is the
    // one that is checked at first.
    expect(books.GetActiveMonthsTreeData().at(-1)).toMatchObject({ stId: 4095, sorttext: 4095, checked: true });
  });

  // Covers a normal prefix, one with nothing after it, a second "]:" in the name, a prefix that
  // isn't at the start, a missing colon, and empty and undefined names.
  it.each([
    ["[Base]:Overtime", "Overtime"],
    ["[Base]:", "[Base]:"],
    ["[a]:b]:c", "b]:c"],
    ["x[a]:b", "x[a]:b"],
    ["[a] b", "[a] b"],
    ["", ""],
    [undefined, ""],
  ])("remove the prefix from a rule's name: %s", (name, wanted) => {
    expect(managers.getSalaryFormulaMgr().ruleNameWithoutFormulaSet(name)).toBe(wanted);
  });

  it("list each rule name once, including those of former rule sets, without sets that can't be loaded", async () => {
    const ruleSets = managers.getSocialSecurityMgr();
    let found: unknown;
    const fnCb = (items: unknown) => {
      found = items;
    };
    // The promise is ignored because the next line requires the callback to have run already.
    void ruleSets.GetAllSosecItems({ fnCb });
    expect(found).toEqual([]);
    await ruleSets.RetriveList();
    await ruleSets.GetAllSosecItems({ fnCb });
    expect(found).toEqual(["养老", "医疗", "失业", "生育"].map((name) => [name, name]));
    expect(ruleSets.getCurrent().nId).toBe(3);
    // Refuses the request for a single set, while the list loaded above stays in the manager. The
    // names come from the single sets, so none are left.
    server.refusedCalls.add(`POST ${path}/SoSec/Get`);
    await ruleSets.GetAllSosecItems({ fnCb });
    expect(found).toEqual([]);
  });

  it("calculate a trial salary, with the approved raise", async () => {
    // The type is taken from the method because the interface of the query object isn't exported.
    // It also allows the result members that are added later.
    const trial: Parameters<typeof managers.salaryFormulaMgr.CalcSalary>[0] = { nUserId: 1, nSsobId: 1, nSkipMon: 0 };
    server.userId = 1;
    expect((await managers.getSalaryFormulaMgr().CalcSalary(trial)).bOk).toBe(false);
    expect(trial).toEqual({ nUserId: 1, nSsobId: 1, nSkipMon: 0 });
    // The same object is used again as a user who may calculate, and now receives the results.
    server.userId = hr;
    expect((await managers.getSalaryFormulaMgr().CalcSalary(trial)).bOk).toBe(true);
    expect(trial).toMatchObject({ fNetPay: 8363, iRulesResult: { "[标准账套]:岗位津贴": "600.50" } });
  });
});

it("the best grade with the lowest pay has the highest raise", () => {
  const rows = makeAllowedRaisesTable();
  const shown = rows.map(([grade, ...cells]) => [
    grade,
    ...cells.map((one) => `${one.stBgColor.slice(1)} ${one.nHigh}`),
  ]);
  // The range is chosen by column - row + 3, with rows from 0. Grade 5 in band 1 gives 1 - 4 + 3 =
  // 0, the highest raise. Grade 1 in band 1 gives 4, which is replaced by 5, so it gets 0%.
  expect([shown[0], shown[2], shown[4]]).toEqual([
    [1, "FFFF99 0", "FFFF99 0", "FFCC99 0", "FFCC00 0", "FF9900 0", "FF6600 0", "FF0000 0"],
    [3, "99FF99 7", "CCFFCC 5", "CCFFFF 2", "FFFF99 0", "FFCC99 0", "FFCC00 0", "FF9900 0"],
    [5, "00FF00 11", "66FF66 9", "99FF99 7", "CCFFCC 5", "CCFFFF 2", "FFFF99 0", "FFCC99 0"],
  ]);
  // All three positions give index 4. Row 1 with column 2 and row 0 with column 1 would too, but
  // they are moved to index 5 and so are missing here.
  expect(rows[2]![3]!.gAsso).toEqual([
    { nRow: 2, nCol: 3 },
    { nRow: 3, nCol: 4 },
    { nRow: 4, nCol: 5 },
  ]);
});
