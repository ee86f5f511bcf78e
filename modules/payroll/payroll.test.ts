/*
 * Tests payslips from the record format up to the panel, against a practice server that runs in
 * the same process. `beforeEach` starts the practice again and fills the shared variables, so a
 * test may change `server.userId`, refuse calls or alter rows without undoing it. Requests go
 * through the real managers, and `server.userId` decides whose rights the server applies. The
 * first tests check what is read and sent, the next ones the lists, then rights and the life of a
 * payslip, and the last ones the panel.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { createSSRApp } from "vue";
import { renderToString } from "vue/server-renderer";
import { CConfig, dayToMicroseconds } from "#records";
import { type InProcessServer, startInProcessServer } from "../../server/for-tests/in-process.ts";
import { models } from "../../src/app/models.ts";
import { viewport } from "../../src/ui/viewport.ts";
import { startPractice } from "./for-tests/start-practice.ts";
import type { CPayRollModelMgr } from "./model-mgr.ts";
import PayslipsView from "./panels/PayslipsView.vue";
import { PayslipsPanel } from "./panels/payslips.ts";
import { CPayRoll, type CPayRollMgr } from "./payslips.ts";
import createPayrollRoutes from "./practice.ts";

const path = "/KVB/DAPI/HR/PR/SVO/Payroll";
const [employee, manager, hr] = [1, 2, 3];
let server: InProcessServer;
let managers: CPayRollModelMgr;
let payslips: CPayRollMgr;
let boxTexts: string[];

beforeEach(async () => {
  ({ server, boxTexts, managers } = await startPractice());
  payslips = managers.getPayslipMgr();
  // The viewport belongs to the imported module and outlives a test, so a panel that was left
  // active would affect the next one.
  viewport.state.active = null;
});

// One test replaces `Date`; without this the later tests would run on its day.
afterEach(() => void vi.useRealTimers());

/**
 * Unwraps a successful result and throws the error id otherwise, so an unexpected refusal stops
 * the test at the call that caused it.
 */
const resultOf = async <V>(promise: Promise<{ bOk: true; value: V } | { bOk: false; stErrId: string }>): Promise<V> => {
  const result = await promise;
  if (!result.bOk) throw new Error(result.stErrId);
  return result.value;
};

it("a payslip formats each value by its type, and sends only values that an editor may change", () => {
  const tree = new CConfig();
  // The largest unsigned 32-bit value, 4294967295, is read back as the signed number -1.
  tree.WriteDWord("Salary", "CompDays", 4294967295);
  tree.WriteDouble("Salary\\Rules", "[标准]:Half", 0.5);
  tree.WriteString("Salary\\Rules", "Text", "<b>full</b>");
  tree.WriteVStr("Salary\\Rules", "List", ["", "first", "second"]);
  // 9007199254740993 is 2^53 + 1, which a JavaScript number can't hold exactly, so ids and long
  // values must stay text.
  tree.WriteQWord("Salary\\Rules", "Long", "9007199254740993");
  tree.WriteString("Salary\\Comments", "Text", "why");
  tree.WriteDouble("Salary\\Net Pay Adj.", "Adj. Value", 0);
  tree.WriteDouble("Salary\\Remit Pay Adj.", "Adj. Value", 12.5);
  const payslip = new CPayRoll("9007199254740993", tree);
  expect(payslip).toMatchObject({ nId: "9007199254740993", stSettlementDay: "", stCreateTime: "", stTimestamp: "" });
  expect(payslip.iSalary.nCompDays).toBe(-1);
  // The rules come first, in the order they were written, and the two adjustments follow. Rule
  // values are display text, such as "0.50" for 0.5, but adjustments stay numbers, so 0 isn't
  // "0.00".
  expect(payslips.removeFormulaSetNames(payslip.iSalary.gRules)).toEqual([
    ["Half", "0.50", ""],
    ["Text", "<b>full</b>", "why"],
    ["List", "first", ""],
    ["Long", "9007199254740993", ""],
    ["Net Pay Adj.", 0, ""],
    ["Remit Pay Adj.", 12.5, ""],
  ]);

  payslip.stSettlementDay = "2024-03-25";
  // `iRules` holds the edited rules. A number is written as a double and a text as a string, both
  // under `Salary\Rules`.
  payslip.iSalary.iRules = { Base: 100, Note: "new" };
  const sent = payslip.Export();
  expect(sent.ReadQWord("", "Settlement Day")).toBe(String(dayToMicroseconds("2024-03-25")));
  // The calculated rules, such as Half and Long, are missing from the list because they are only
  // received. The same holds for the comments, the days and the workplace; of the rules, just Base
  // and Note go out.
  expect(sent.listValueNames().map(({ stKey, stValue }) => stKey + stValue)).toEqual([
    ...["ID", "Employee", "State", "Period", "Settlement Day", "Salary SoB", "Creator", "Accounting"],
    ...["Salary\\Final Net Pay", "Salary\\Final Remit Pay", "Salary\\Remarks"],
    ...["Salary\\Net Pay Adj.\\Adj. Value", "Salary\\Net Pay Adj.\\Remarks"],
    ...["Salary\\Remit Pay Adj.\\Adj. Value", "Salary\\Remit Pay Adj.\\Remarks"],
    ...["Salary\\Rules\\Base", "Salary\\Rules\\Note"],
  ]);
});

it("filters of 0 are sent; missing and empty arguments aren't", async () => {
  let sent = "";
  // Turns the request body into one line of `name=value` parts and answers with an empty tree,
  // which counts as success.
  const recordBody = ({ body }: { body: CConfig }) => {
    sent = body
      .listValueNames()
      .map(({ stKey, stValue }) => `${stKey}${stValue}=${body.ReadRawValue(stKey, stValue)}`)
      .join(" ");
    return new CConfig();
  };
  const names = ["RetriveList", "BatchCreate", "Create", "Recalculate", "PayAdjust"];
  // From here on the calls reach a server that knows just these five routes, so the cases test the
  // request and not the calculation.
  startInProcessServer([() => Object.fromEntries(names.map((name) => [`POST ${path}/${name}`, recordBody]))]);
  const adjustments = {
    iNetPayAdj: { fAdjValue: 1.5, stRemarks: "a" },
    iRemitPayAdj: { fAdjValue: 0, stRemarks: "" },
  };
  // These arguments are shared by the last two cases. Their zero adjustment and empty remark must
  // be sent, since 0 and "" are how an adjustment is removed.
  const args = { stId: "9007199254740993", iSalary: adjustments, stRemarks: "r" };
  const adjusted =
    "ID=9007199254740993 Args\\Remarks=r Args\\Net Pay Adj.\\Adj. Value=1.5 Args\\Net Pay Adj.\\Remarks=a Args\\Remit Pay Adj.\\Adj. Value=0 Args\\Remit Pay Adj.\\Remarks=";
  // State 0 is a real filter and is sent, while an empty `stBefore` is left out. Compensation days
  // follow the other rule: 3 is sent, 0 is not.
  const cases: [() => Promise<unknown>, string][] = [
    [() => payslips.loadPayslips(), "Offset=0 Limit=20"],
    [() => payslips.loadPayslips({ nState: 0, stBefore: "" }), "Offset=0 Limit=20 State=0"],
    [() => payslips.BatchCreate(2, 0), "PrPrd=2"],
    [() => payslips.CreateSinglePayRoll(7, 3), "UID=7 CompDays=3"],
    [() => payslips.Recalculate({ ...args, nCompDays: 0 }), adjusted],
    [() => payslips.PayAdjust({ ...args, ggstComments: [["Base", "c"]] }), `${adjusted} Args\\Comments\\Base=c`],
  ];
  for (const [ask, wanted] of cases) {
    await ask();
    // Both sides are sorted because the order of the values in the tree doesn't matter here.
    expect(sent.split(" ").sort()).toEqual(wanted.split(" ").sort());
  }
});

describe("lists", () => {
  it("pass their rows to the callback, sorted by id, even if another page loads in the meantime", async () => {
    const first = await resultOf(payslips.loadPayslips({ nLimit: 3 }));
    const received: string[][] = [];
    const fnCb = (rows: unknown[][]) => void received.push(rows.map(([id]) => String(id)));
    // Not awaited: the call has taken hold of the first page and is waiting for user names while
    // the next lines replace that page.
    const naming = payslips.GetMobileListInfo({ fnCb });
    payslips.RefreshPayRollTbl(new CConfig());
    const second = await resultOf(payslips.loadPayslips({ nOffset: 3, nLimit: 2 }));
    // The first callback still gets the first page. As `page` is no longer the same array, the
    // second page isn't cleared and is there for the next call.
    await naming;
    await payslips.GetMobileListInfo({ fnCb });
    expect(received).toEqual([first, second].map((rows) => rows.map(({ nId }) => nId).sort()));
    // The previous call has cleared the page. With no rows there are no names to wait for, so the
    // callback runs before the call returns and the next line can check it at once.
    void payslips.GetMobileListInfo({ fnCb });
    expect(received[2]).toEqual([]);
  });

  it("have the cells in the order that third-party grids expect", async () => {
    // The name cells are looked up in these tables, so they must be filled before the rows are
    // made.
    await managers.BatchRetriveList();
    await payslips.loadPayslips({ nState: 2, nLimit: 1 });
    const [row] = payslips.GetListInfo();
    // The groups in `makeGridRow` add up: 6 + 2 + 5 + 7 + 4 + 2 + 2 = 28 cells.
    expect(row!.length).toBe(28);
    expect(row!.slice(6, 8)).toEqual(["7913.00", "7913.00"]);
    // Cells 14 to 17 hold the titles of the state, the period, the formula set and the social
    // security plan. A cell inserted before them would shift all four.
    expect(row!.slice(14, 18)).toEqual(["Paid", "每月 25 日", "标准账套", "苏州社保"]);
    expect(payslips.listStateChoices().at(-1)).toEqual([-1, "〈Any〉"]);
  });

  it("keep their rows when a query adds others", async () => {
    const [row] = await resultOf(payslips.loadPayslips({ nState: 2, nLimit: 1 }));
    // Marks the row object, to tell later whether the query has replaced it.
    row!.stTimestamp = "mine";
    const query = new CConfig();
    for (const [name, value] of Object.entries({ Field: 7, Oper: 0 })) query.WriteDWord("Expr\\0000", name, value);
    query.WriteString("Expr\\0000", "Rhs", "1");
    await resultOf(payslips.AdvQuery([{ stQueryKey: "a", cfgQueryExprData: query, bWithLimit: true }], { nLimit: 4 }));
    // Four rows match and one of them has state 0. The argument 0 must filter; only a missing or
    // null state returns all of them.
    expect([payslips.GetAdvQueryListInfo().length, payslips.GetAdvQueryListInfo(0).length]).toEqual([4, 1]);
    // One of the four results is already on the page, so the page grows from 1 to 1 + 3 = 4 rows
    // and keeps its marked object.
    expect([payslips.GetListInfo().length, payslips.find(row!.nId)?.stTimestamp]).toEqual([4, "mine"]);
  });
});

describe("permissions", () => {
  it("only HR can read the payslips of others", async () => {
    server.userId = hr;
    const [managerPayslip] = await resultOf(payslips.loadPayslips({ nEmployee: manager }));
    expect(managerPayslip!.nEmployee).toBe(manager);
    server.userId = employee;
    // Asking for someone else's payslips isn't an error: the list is just empty. Reading one by
    // its id, as below, does fail.
    expect(await resultOf(payslips.loadPayslips({ nEmployee: manager }))).toEqual([]);
    // The limit of 200 lies above the 111 payslips, so one page holds them all; the default of 20
    // would cut them off.
    const all = await resultOf(payslips.loadPayslips({ nLimit: 200 }));
    expect([all.length, new Set(all.map(({ nEmployee }) => nEmployee))]).toEqual([111, new Set([employee])]);
    expect((await payslips.GetById(managerPayslip!.nId)).bOk).toBe(false);
    // The employee is refused even on an own payslip. The methods are fields that work without
    // their object, so they can be called from an array.
    for (const act of [payslips.Confirm, payslips.Pay, payslips.Remove]) {
      expect(await act(all[0]!.nId)).toMatchObject({ stErrId: "err.websvo.no_right" });
    }
  });

  it("managers can't read the salaries of their employees", async () => {
    // The manager's request succeeds as well. The server leaves the salary section out of the
    // response instead of refusing it.
    const sectionsOf = async (reader: number) => {
      server.userId = reader;
      const { cfgExt } = await resultOf(models().GetUserMgr().loadUser(employee));
      return cfgExt.IsSubkeyExist("#user.hr.pr.ssob.");
    };
    expect([await sectionsOf(employee), await sectionsOf(manager), await sectionsOf(hr)]).toEqual([true, false, true]);
  });

  it("HR creates, adjusts, confirms and pays a payslip", async () => {
    server.userId = hr;
    expect((await payslips.CreateSinglePayRoll(20, 1)).bOk).toBe(true);
    expect(await payslips.CreateSinglePayRoll(20, 1)).toMatchObject({ stErrId: "err.websvo.duplicated" });
    // The default value keeps the destructuring from failing on an empty list; the empty id would
    // then make the read below fail.
    const [{ nId: id } = { nId: "" }] = await resultOf(payslips.loadPayslips({ nEmployee: 20 }));
    // Reads the payslip again on each call, so the checks see the server's values and not an
    // earlier copy.
    const payslip = () => resultOf(payslips.read(id));
    const before = await payslip();
    expect([before.nState, before.SalaryCanWrite(), before.iSalary.nCompDays]).toEqual([0, true, 1]);
    const iSalary = { iNetPayAdj: { fAdjValue: 100, stRemarks: "x" }, iRemitPayAdj: { fAdjValue: -20, stRemarks: "" } };
    const changes = { stId: id, iSalary, stRemarks: "r" };
    await resultOf(payslips.PayAdjust({ ...changes, ggstComments: [["福利", "new"]] }));
    const adjusted = await payslip();
    expect(adjusted.iSalary.nFinalNetPay).toBeCloseTo(before.iSalary.nFinalNetPay + 100);
    // The net adjustment also raises the remitted pay: +100 - 20 = +80, measured from the net pay
    // before the change.
    expect(adjusted.iSalary.nFinalRemitPay).toBeCloseTo(before.iSalary.nFinalNetPay + 80);
    // A comment changes just the third cell; the rule's name and value stay.
    expect(adjusted.iSalary.gRules.find(([name]) => name === "福利")).toEqual(["福利", "餐补", "new"]);
    await resultOf(payslips.Recalculate({ ...changes, nCompDays: 3 }));
    expect((await payslip()).iSalary.nFinalNetPay).toBeGreaterThan(adjusted.iSalary.nFinalNetPay);
    // The request leaves out 0 days, and the server takes the missing value as 0, so the earlier 3
    // days don't remain.
    await resultOf(payslips.Recalculate({ ...changes, nCompDays: 0 }));
    expect((await payslip()).iSalary.nCompDays).toBe(0);
    // A payslip must be confirmed before it can be paid: the states go from 0 to 1 to 2.
    expect(await payslips.Pay(id)).toMatchObject({ stErrId: "err.pr.payroll.state" });
    await resultOf(payslips.Confirm(id));
    await resultOf(payslips.BatchPay(1));
    expect(await payslip()).toMatchObject({ nState: 2, nAccounting: hr });
    expect(await payslips.Remove(id)).toMatchObject({ stErrId: "err.pr.payroll.state" });

    await resultOf(payslips.BatchCreate(1));
    // The limit has to stay above the number of payslips in a state, otherwise the counts below
    // would be those of a full page.
    const waiting = async (nState: number) => (await resultOf(payslips.loadPayslips({ nState, nLimit: 200 }))).length;
    const count = await waiting(0);
    expect(count).toBeGreaterThan(100);
    await resultOf(payslips.BatchRecalculate(1, 2));
    // The 1 is a formula set here, while `BatchCreate` and `BatchPay` take a period.
    await resultOf(payslips.BatchConfirm(1));
    expect([await waiting(0), await waiting(1)]).toEqual([0, count]);
    const [confirmed] = await resultOf(payslips.loadPayslips({ nState: 1 }));
    // A confirmed payslip can still be removed, unlike the paid one above.
    await resultOf(payslips.Remove(confirmed!.nId));
    expect(await waiting(1)).toBe(count - 1);
  });

  // Settlement on day 28 gives 29 January to 28 February: from the day after the last settlement
  // up to this one. Day 29 gives the calendar month instead, 1 to 29 February. Day 5 crosses the
  // year, from 6 December to 5 January.
  it.each([
    ["2023-02-10", 28, "2023-01-29", "2023-02-28"],
    ["2024-02-29", 29, "2024-02-01", "2024-02-29"],
    ["2025-01-01", 5, "2024-12-06", "2025-01-05"],
  ])("on %s, a period that is settled on day %i lasts from %s to %s", async (today, settlementDay, begin, end) => {
    // Replaces `Date` but no timers, so code that waits for a timeout still goes on. The time has
    // no zone, so it is noon on that day wherever the test runs.
    vi.useFakeTimers({ toFake: ["Date"], now: new Date(`${today}T12:00:00`) });
    const { company } = startInProcessServer([createPayrollRoutes]);
    const period = Object.assign(managers.getPeriodMgr().getCurrent(true), {
      stName: "new",
      stSettlementDay: settlementDay,
    });
    await resultOf(managers.getPeriodMgr().add());
    // Puts employee 20 into the new period directly in the server's data, so that `BatchCreate`
    // has someone to create a payslip for.
    company.people.get(20)!.sections.WriteDWord("#user.hr.pr.settings.", "Payroll Period", period.nId);
    await resultOf(payslips.BatchCreate(period.nId));
    const [row] = await resultOf(payslips.loadPayslips({ nPeriod: period.nId }));
    const payslip = await resultOf(payslips.GetById(row!.nId));
    expect([payslip.stBeginDate, payslip.stEndDate]).toEqual([begin, end]);
  });

  it("the callback of a new salary plan gets the response as its first argument", async () => {
    const callbackArguments: [CConfig, boolean, string][] = [];
    const fnCb = (...given: [CConfig, boolean, string]) => void callbackArguments.push(given);
    // The first call is made without HR rights. The callback runs even so, with a response that
    // has no ID, `false` and the error id.
    await payslips.Create(new CConfig(), fnCb);
    server.userId = hr;
    await payslips.Create(new CConfig(), fnCb);
    const shown = callbackArguments.map(([response, isDone, errorId]) => [
      response.IsValueExist("", "ID"),
      isDone,
      errorId,
    ]);
    expect(shown).toEqual([
      [false, false, "err.websvo.no_right"],
      [true, true, ""],
    ]);
  });

  it("updating a row from a payslip keeps the row's other values; a new row gets all values", async () => {
    server.userId = hr;
    const [row] = await resultOf(payslips.loadPayslips({ nState: 0, nLimit: 1 }));
    const payslip = await resultOf(payslips.GetById(row!.nId));
    // `payslip` is the manager's current record, so these changes are what `updateListRow` copies.
    Object.assign(payslip, { nState: 1, nSite: 99 });
    payslips.updateListRow();
    // The state is copied but the site keeps its 2, because `AssignFrom` leaves the workplace
    // alone.
    expect(row).toMatchObject({ nState: 1, nSite: 2 });
    // Empties the page, so the same payslip is now added as a new row, with site 99 and its
    // salary.
    payslips.RefreshPayRollTbl(new CConfig());
    payslips.updateListRow();
    expect(payslips.find(row!.nId)).toMatchObject({ nSite: 99, iSalary: row!.iSalary });
    for (const nId of ["9", "10"]) {
      Object.assign(payslip, { nId });
      payslips.updateListRow();
    }
    // The ids are compared as numbers: 9 comes before 10, which a text sort would reverse. The row
    // that was added first ends up last.
    expect(payslips.GetListInfo().map(([id]) => id)).toEqual(["9", "10", row!.nId]);
  });
});

describe("the panel", () => {
  const call = `POST ${path}/RetriveList`;

  it("shows each amount beside its name", async () => {
    const panel = new PayslipsPanel();
    await panel.LoadFirst();
    // Sets known amounts, one whole and one with a single decimal, to show that both get two
    // decimals.
    Object.assign(panel.payslips.rows[0]!.iSalary, { nFinalNetPay: 5100, nFinalRemitPay: 4980.5 });
    const html = await renderToString(createSSRApp(PayslipsView, { panel }));
    // Removing the tags joins neighbouring texts, so the first amount runs straight into the next
    // name.
    const shownText = html.replace(/<[^>]*>/g, "");
    expect(shownText).toContain("Final Net Pay: 5100.00Final Remit Pay: 4980.50");
  });

  it("shows every paid payslip once and in order, even if some requests fail", async () => {
    const panel = new PayslipsPanel();
    server.refusedCalls.add(call);
    expect(await panel.LoadFirst()).toBe(false);
    // the list shows the reason, not a message box
    expect([panel.payslips.failed?.stErrId, boxTexts]).toEqual(["err.practice.refused", []]);
    server.refusedCalls.clear();
    await panel.LoadFirst();
    // A set keeps the order of first insertion and ignores repeats, so rows that are seen again in
    // later rounds change neither the count nor the order.
    const days = new Set<string>();
    for (let page = 0; page < 8; page += 1) {
      for (const row of panel.payslips.rows) {
        expect([row.nState, row.nEmployee]).toEqual([2, employee]);
        days.add(row.stSettlementDay);
      }
      // In the middle of the list both a further page and a full reload are refused. The rows must
      // stay the same array, and the next round continues from there.
      if (page === 2) {
        server.refusedCalls.add(call);
        const before = panel.payslips.rows;
        expect(await panel.payslips.load({ bIsBottomLoad: true })).toBe(false);
        expect(await panel.payslips.load()).toBe(false);
        expect(panel.payslips.rows).toBe(before);
        server.refusedCalls.clear();
      }
      await panel.payslips.load({ bIsBottomLoad: true });
    }
    // Days are written as year, month and day, so sorting them as text sorts them by date;
    // reversed, the newest comes first.
    expect([days.size, [...days]]).toEqual([110, [...days].sort().reverse()]);
  });

  it("opens the payslip that was tapped last, and none if the user has left the panel", async () => {
    const panel = new PayslipsPanel();
    viewport.state.active = panel;
    await panel.LoadFirst();
    const [first, second] = panel.payslips.rows;
    // Both requests start before either is answered, so the second tap must win whichever response
    // comes first.
    await Promise.all([panel.openPayslip(first!), panel.openPayslip(second!)]);
    expect(panel.state.payslip?.nId).toBe(second!.nId);
    // Rule values have two decimals, while the adjustments 200 and -50.5 are shown as plain
    // numbers.
    expect(panel.state.rows.map(([name, value]) => `${name} ${value}`)).toEqual([
      ...["基本工资 8125.00", "岗位津贴 600.50", "补偿 0.00", "社保 -812.50", "考勤说明 全勤", "福利 餐补"],
      ...["Net Pay Adj. 200", "Remit Pay Adj. -50.5"],
    ]);
    panel.closePayslip();
    expect(panel.state).toEqual({ payslip: null, rows: [] });
    server.refusedCalls.add(`POST ${path}/Get`);
    const opening = panel.openPayslip(first!);
    // the user leaves and returns before the response
    viewport.state.active = null;
    // The same panel is active again, yet the request belongs to the earlier visit, so its failure
    // shows no message.
    viewport.state.active = panel;
    await opening;
    expect(boxTexts).toEqual([]);
    // The call is still refused. This time the user stays, so one message appears and no payslip
    // opens.
    await panel.openPayslip(first!);
    expect([boxTexts.length, panel.state.payslip]).toEqual([1, null]);
  });
});
