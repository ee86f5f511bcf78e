/*
 * Runs the currency table, the request totals and the third-party globals against a practice
 * server that is started again before every test. Currency tests change records through the
 * client's manager, reload the list and then look at names, rates and the company's own currency.
 * Failures are produced by adding calls to the server's refusedCalls. The last test skips the
 * client and submits a form straight to the request store, to check the server's own rule on
 * totals.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import type { RevisionQuery } from "#client";
import { RequestState, requestStoreOf } from "../../server/requests.ts";
import { models } from "../../src/app/models.ts";
import type { CCurrencyMgr } from "./currencies.ts";
import { type Practice, startPractice } from "./for-tests/start-practice.ts";
import { CFINCtl, fillInCompanyCurrency, formatMinutesAsDaysAndHours } from "./globals.ts";
import type { CCurrency } from "./records.ts";
import { formatRequestTotal } from "./summary.ts";

const path = "/KVB/DAPI/FIN/EXP/Currency";
let practice: Practice;
let currencies: CCurrencyMgr;
// The manager is fetched after the start, because each start is given new models; one kept from an
// earlier test would hold that test's table.
beforeEach(async () => {
  practice = await startPractice(4);
  currencies = models().mdlFinMgr!.GetCurrencyMgr();
});

/** Changes a currency on the practice server. */
async function change(id: number, values: Partial<CCurrency>): Promise<void> {
  // The record is loaded first so that the values not named in the change are saved as they were.
  // The list is fetched again afterwards, since names and the company's currency are looked up in
  // it.
  await currencies.load(id);
  Object.assign(currencies.getCurrent(), values);
  expect((await currencies.save()).bOk).toBe(true);
  await currencies.RetriveList();
}

describe("currencies", () => {
  it("are offered in their order while they are active; deprecated ones keep their names", () => {
    // The choice for no currency comes last and has no order text. Currency 4 is deprecated and
    // therefore isn't offered.
    expect(currencies.listCurrencyChoices({ bAddNone: true }).map(([id, name, , order]) => [id, name, order])).toEqual([
      [1, "人民币", "01人民币"],
      [2, "美元", "02美元"],
      [3, "日元", "03日元"],
      [0, "〈None〉", undefined],
    ]);
    // Three cases of a name lookup: a deprecated currency gets a prefix, 0 means none, and an id
    // without a record gives the text for invalid ones.
    expect([4, 0, 9].map((id) => currencies.GetNameById(id))).toEqual(["[Former] 马克", "〈None〉", "〈Invalid〉"]);
    expect(currencies.GetListInfo().map((row) => row.slice(0, 4))).toEqual([
      [1, "人民币", "CNY", 1],
      [2, "美元", "USD", 7.1],
      [3, "日元", "JPY", 0.05],
    ]);
    // With true the deprecated currency is counted too, so there are four rows instead of three.
    expect(currencies.GetListInfo(true).length).toBe(4);
  });

  it("are saved with their exact rate; lists show two decimals", async () => {
    // A rate of 0.0064 would become 0.01 at two decimals, so reading it back unchanged proves that
    // the record itself isn't rounded.
    await change(3, { stRemarks: "r", nExchangeRate: 0.0064 });
    await currencies.load(3);
    expect([currencies.getCurrent().nExchangeRate, currencies.getCurrent().BasicCanWrite()]).toEqual([0.0064, true]);
    expect(currencies.getCurrent().Export().toIni().trim().split("\r\n")).toEqual([
      "ID:DWORD=3",
      "Name:STRING=日元",
      "Abbreviative:STRING=JPY",
      "Exchange Rate:FLOAT=0.0064",
      "Sequence:STRING=03",
      "Remarks:STRING=r",
      "Deprecated:QWORD=0",
    ]);
    // The record holds 0.996, but its list row gets the rounded value 1. Only the row is updated
    // here; nothing is saved.
    currencies.getCurrent().nExchangeRate = 0.996;
    currencies.updateListRow();
    expect(currencies.GetEntityById(3)!.nExchangeRate).toBe(1);
    currencies.removeListRow(3);
    expect(currencies.GetEntityById(3)).toBe(null);
  });

  it("include the company's own: the first with the rate 1, also a deprecated one", async () => {
    const own = () => currencies.GetLocalCurrency()?.stAbbreviative;
    // In the list 1.004 becomes 1, so currencies 1 and 4 both have the rate 1, and the first of
    // them, CNY, stays the company's own.
    await change(4, { nExchangeRate: 1.004 });
    expect(own()).toBe("CNY");
    // Now CNY is listed with 0.99 and no longer matches, which leaves the deprecated DEM as the
    // only currency with the rate 1.
    await change(1, { nExchangeRate: 0.994 });
    expect([own(), formatRequestTotal(131348, "12.5")]).toEqual(["DEM", "DEM 12.50"]);
    // No currency has the rate 1 any more. The total is still formatted, with nothing before the
    // space.
    await change(4, { nExchangeRate: 2 });
    expect([own(), formatRequestTotal(131348, "12.5")]).toEqual([undefined, " 12.50"]);
  });

  it("can be read at a past time; after a failure no values of another record remain", async () => {
    // Points in time are microseconds written as text, hence the factor 1000. The short wait makes
    // sure that the change gets a later time than this one.
    const before = String(Date.now() * 1000);
    await new Promise((resolve) => setTimeout(resolve, 2));
    await change(2, { stName: "美金" });
    const past = { nId: 2, stToPoint: before };
    // The same id gives the old name for the past time and the new name from the current list.
    expect([await currencies.GetCurrencyNameByIdRev(past), currencies.GetNameById(2)]).toEqual(["美元", "美金"]);
    await currencies.loadRevision(past);
    expect([currencies.getCurrent().stName, currencies.getCurrent().bRevision]).toEqual(["美元", true]);
    await currencies.loadListAtTime(past);
    expect(currencies.GetListInfo(false, true).map(([, name]) => name)).toContain("美元");
    const revisions: RevisionQuery = { nId: 2 };
    await currencies.listRevisions(revisions);
    // The first row is the latest revision: its time is used below to ask for the change from the
    // old name to the new one. The two revisions are the sample record and this change.
    const [[, stTime, , , , operator]] = revisions.ggmixResults as [string[]];
    expect([revisions.ggmixResults!.length, operator]).toEqual([2, "赵悦"]);
    const brief: RevisionQuery = { nId: 2, stTime };
    await currencies.loadChangeSummary(brief);
    expect(brief.stDiffBrief).toBe("Name: 美元 → 美金");

    // The record still holds the past values from the successful call above. After the refused one
    // its name must be empty, or a user would take the old values for the answer.
    practice.server.refusedCalls.add(`POST ${path}/GetRev`).add(`POST ${path}/GetMinInfo`);
    await currencies.loadRevision(past);
    expect([currencies.getCurrent().stName, await currencies.GetCurrencyNameByIdRev(past)]).toEqual([
      "",
      "〈Invalid〉",
    ]);
  });

  it("that can't be loaded are reported, and the table doesn't change", async () => {
    // The table was already filled when the practice server started, so this checks that a failed
    // reload keeps the earlier rows and shows exactly one message.
    practice.server.refusedCalls.add(`GET ${path}/RetriveList`);
    await models().mdlFinMgr!.RefreshAll();
    expect([practice.boxTexts.length, currencies.GetNameById(1)]).toEqual([1, "人民币"]);
    expect(practice.boxTexts[0]).toContain("Error loading the currency configurations");
  });
});

// The amount is the first field of a comma-separated text and may be quoted: "1234.567" becomes
// 1234.57. An empty first field leaves the currency alone, an empty text gives nothing, and the
// last two types show no total even with an amount.
it("lists show a request's total", () => {
  for (const [type, info, text] of [
    [131345, "12.5", "CNY 12.50"],
    [131349, '"1234.567",x\r\ny', "CNY 1234.57"],
    [131346, ",x", "CNY "],
    [131347, "", ""],
    [131350, "12.5", ""],
    [66577, "12.5", ""],
  ] as const) {
    expect(formatRequestTotal(type, info)).toBe(text);
  }
});

// Hours of 0 count as not given, so 1440 minutes are one day of 24 hours. With 8 hours a day, 600
// minutes are 480 for the day and 120 left, which is 2 hours. Negative values stay in hours.
it("formatMinutesAsDaysAndHours counts 24 hours per day by default", () => {
  for (const [minutes, hours, text] of [
    [90, undefined, "1.5 hours"],
    [1440, 0, "1 Days"],
    [1500, 24, "1 Days and 1 hours"],
    [600, 8, "1 Days and 2 hours"],
    [0, 8, "0 hours"],
    [-90, 8, "-1.5 hours"],
  ] as const) {
    expect(formatMinutesAsDaysAndHours(minutes, hours)).toBe(text);
  }
});

it("desktop grids get the company's currency, and lose totals without rows", () => {
  const row = (values: Record<string, unknown>) => ({
    values,
    get: (name: string) => values[name],
    set: (name: string, value: unknown) => void Object.assign(values, { [name]: value }),
    commit: vi.fn(),
  });
  // The empty text is filled with currency 1. The 0 in the other column counts as a value and must
  // stay, and a call without a row must do nothing.
  const [empty, chosen] = [row({ Currency: "" }), row({ Other: 0 })];
  fillInCompanyCurrency({ iRecord: empty });
  fillInCompanyCurrency({ iRecord: chosen, dataIndex: "Other" });
  fillInCompanyCurrency({});
  expect([empty.values.Currency, empty.commit.mock.calls.length, chosen.values.Other]).toEqual([1, 1, 0]);

  const grid = (rows: ReturnType<typeof row>[]) => ({
    each: (visit: (one: (typeof rows)[0]) => void) => rows.forEach(visit),
    remove: vi.fn(),
  });
  const [used, unused] = [row({ ID: 1 }), row({ ID: 2 })];
  const totals = grid([used, unused]);
  // The row has its currency as text and the total has its ID as a number; they must match all the
  // same. Only the total with ID 2 is removed.
  new CFINCtl().FinWfeTotalGridRemoveUnUseCurrencyRecord(grid([row({ Currency: "1" })]), totals);
  expect(totals.remove.mock.calls).toEqual([[[unused]]]);
});

it("the practice server refuses totals that don't match the rows", async () => {
  const requests = requestStoreOf(practice.server.company);
  const user = practice.server.company.people.get(1)!;
  const draft = requests.listRequests(user, { nExportFor: 0, nWfType: 131348, nState: RequestState.preparing })[0]!;
  // Works on a copy of the form, so a refused attempt leaves the draft as it was for the next one.
  // It returns a function because expect has to make the call itself to catch the refusal.
  const submit = (total: string, id = 4) => {
    const form = draft.form.copySubtree();
    form.RemoveSubkey("Subtotal\\Currency");
    if (total) form.WriteDouble(`Subtotal\\Currency\\${id}`, "Subtotal", total);
    return () => requests.submitRequest({ user, push: () => {} }, draft.id, form);
  };
  // The draft's rows add up to 880 in currency 4. Refused are a wrong sum, a missing total, and
  // the right sum under another currency.
  for (const wrong of [submit("879"), submit(""), submit("880", 1)]) expect(wrong).toThrow();
  submit("880")();
  expect(draft.state).toBe(RequestState.submitted);
});
