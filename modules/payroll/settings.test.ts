/*
 * Checks the payroll managers against an in-process practice server, and the extensions and
 * request forms mostly on config trees built by hand. Before a test, a new server and a new
 * manager are made, so loaded tables and refusals don't carry over. Tests steer the server through
 * `refused` and `userId`, then look at what the managers return, at the recorded `calls` and at
 * the texts in `boxes`. The later tests write values into a tree under their stored names, read
 * them through the model, export it and inspect the resulting tree.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { CConfig, GetUTCSecond, NOT_VALID_Number } from "#records";
import type { InProcess } from "../../server/for-tests/in-process.ts";
import { startPractice } from "../../server/for-tests/try-forms.ts";
import { models } from "../../src/app/models.ts";
import { CExtSite, CHRPRUserExtMgr, CUserExt } from "./extensions.ts";
import { CPayRollModelMgr } from "./model-mgr.ts";
import payrollArea from "./practice.ts";
import { CWftSalaryAdj } from "./requests/salary-adjustment.ts";
import { CWftSalarySchemeAdj } from "./requests/salary-plan.ts";
import { GetSalaryGradeStatisticsModelData } from "./salary-grades.ts";

const path = "/KVB/DAPI/HR/PR";
const [hr, admin] = [3, 4];
let server: InProcess;
let boxes: string[];
let payroll: CPayRollModelMgr;

beforeEach(async () => {
  payroll = new CPayRollModelMgr();
  // Inside this callback the local `models` hides the imported one, which a later test needs for
  // the user manager.
  const models = () => ({ mdlPayRollModelMgr: payroll });
  ({ server, boxes } = await startPractice({ module: "payroll", areas: [payrollArea], models, userId: admin }));
  // Empties the array in place, so that requests made while starting don't count. The refresh test
  // compares the whole list.
  server.calls.length = 0;
});

describe("the tables", () => {
  it("load in one request; a failure changes nothing", async () => {
    // A refusal is keyed by method and path, in the same form as the entries of `server.calls`.
    server.refused.add(`GET ${path}/BatchRetriveList`);
    expect((await payroll.BatchRetriveList()).bOk).toBe(false);
    // Period 1 exists on the server, so the invalid name proves that the failed request left the
    // table empty.
    expect(payroll.GetPrdMgr().GetNameById(1)).toBe("〈Invalid〉");
    server.refused.clear();
    await payroll.BatchRetriveList();
    const periods = payroll.GetPrdMgr();
    // The ids stand for four cases: no period, a current one, a former one, which gets a prefix,
    // and one that isn't in the table.
    expect([0, 2, 3, 9].map((id) => periods.GetNameById(id))).toEqual([
      "〈None〉",
      "月末",
      "[Former] 每月 5 日",
      "〈Invalid〉",
    ]);
    // None and Any share the id 0, so only their names tell them apart. The former period 3 isn't
    // offered as a choice.
    const last = periods.GetComboInfo({ bAddNone: true, bAddAny: true }).map(([id, name]) => [id, name]);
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
    // Cell 5 has the settlement day in words: a day number with a suffix, or the text for the last
    // day of the month.
    expect(periods.GetListInfo().map((row) => [row.length, row[5]])).toEqual([
      [12, "25 th"],
      [12, "End of month"],
    ]);
    // The former period is the third row and appears only when asked for; its name cell contains a
    // grey color.
    expect(periods.GetListInfo(true)[2]![1]).toContain("#7F7F7F");
    expect([payroll.GetSosecMgr().GetListInfo()[0]!.length, payroll.GetSsobMgr().GetListInfo()[0]!.length]).toEqual([
      12, 10,
    ]);
  });

  it("load one after the other on refresh, until one fails", async () => {
    // Refusing the second table shows the order and the stop: the formula sets have been
    // requested, the periods fail, and no request for the social security table follows. A refused
    // request is recorded too.
    server.refused.add(`GET ${path}/Period/RetriveList`);
    await payroll.RefreshAll();
    expect(server.calls).toEqual([`GET ${path}/SSoB/RetriveList`, `GET ${path}/Period/RetriveList`]);
    expect(boxes.join()).toContain("Error occurred while loading payroll period configurations");
  });

  it("save the rules of a set of books by name", async () => {
    const books = payroll.GetSsobMgr();
    const record = books.GetCurSsob(true);
    const rule = { stFormula: "1", bHideFromReview: true, stRemarks: "r" };
    record.stName = "New";
    record.iSalaryStructure = { Base: { stRemarks: "monthly" } };
    // Months can be given as a list of bits or as one number. The list [1, 4] is saved as 1 + 4 =
    // 5, January and March; 4095 has all twelve bits.
    record.iRules = { Some: { ...rule, nActiveMonths: [1, 4] }, All: { ...rule, nActiveMonths: 4095 } };
    expect((await books.Add()).bOk).toBe(true);
    // Loads the added record again by its id, so that the expectations below look at what the
    // server stored and not at the object filled in above.
    expect((await books.GetById(record.nId)).bOk).toBe(true);
    expect(books.GetCurSsob().GetSalaryStructure()).toEqual([["Base", "monthly"]]);
    expect(books.GetCurSsob().GetRules()).toEqual([
      ["Some", "1", 5, true, "r"],
      ["All", "1", 4095, true, "r"],
    ]);
    // Skips January to October. November is 1 shifted by 10, which is 1024, and December is 2048.
    expect(books.GetActiveMonths().slice(10)).toEqual([
      ["Nov", 1024],
      ["Dec", 2048],
      ["〈Any〉", 4095],
    ]);
    expect(books.GetActiveMonthsTreeData().at(-1)).toMatchObject({ stId: 4095, sorttext: 4095, checked: true });
  });

  // A prefix is removed only if it starts the name, ends with "]:" and has text after it. The
  // first "]:" counts, so "[a]:b]:c" keeps "b]:c". Other names come back whole, and undefined
  // becomes an empty text.
  it.each([
    ["[Base]:Overtime", "Overtime"],
    ["[Base]:", "[Base]:"],
    ["[a]:b]:c", "b]:c"],
    ["x[a]:b", "x[a]:b"],
    ["[a] b", "[a] b"],
    ["", ""],
    [undefined, ""],
  ])("remove the prefix from a rule's name: %s", (name, wanted) => {
    expect(payroll.GetSsobMgr().SubstrSsobPrefix(name)).toBe(wanted);
  });

  it("list each rule name once, including those of former rule sets, without sets that can't be loaded", async () => {
    const ruleSets = payroll.GetSosecMgr();
    let found: unknown;
    const fnCb = (items: unknown) => {
      found = items;
    };
    // Not awaited on purpose: with no list loaded, the callback must have run with an empty list
    // before the call returns.
    void ruleSets.GetAllSosecItems({ fnCb });
    expect(found).toEqual([]);
    await ruleSets.RetriveList();
    await ruleSets.GetAllSosecItems({ fnCb });
    expect(found).toEqual(["养老", "医疗", "失业", "生育"].map((name) => [name, name]));
    // Collecting the names changes the current record: set 3 is current afterwards, so a caller
    // can't rely on the one selected before.
    expect(ruleSets.GetCurSosec().nId).toBe(3);
    // With the single sets refused, the callback still runs and gets an empty list, which replaces
    // the names found before.
    server.refused.add(`POST ${path}/SoSec/Get`);
    await ruleSets.GetAllSosecItems({ fnCb });
    expect(found).toEqual([]);
  });

  it("calculate a trial salary, with the approved raise", async () => {
    const trial: Parameters<typeof payroll.mdlSsobMgr.CalcSalary>[0] = { nUserId: 1, nSsobId: 1, nSkipMon: 0 };
    // User 1 is refused the calculation. The query object must then stay as it was, because
    // results are written into it only on success.
    server.userId = 1;
    expect((await payroll.GetSsobMgr().CalcSalary(trial)).bOk).toBe(false);
    expect(trial).toEqual({ nUserId: 1, nSsobId: 1, nSkipMon: 0 });
    server.userId = hr;
    expect((await payroll.GetSsobMgr().CalcSalary(trial)).bOk).toBe(true);
    // Rule names keep their formula set in brackets, and rule values arrive as formatted text,
    // while the net pay is a number.
    expect(trial).toMatchObject({ fNetPay: 8363, iRulesResult: { "[标准账套]:岗位津贴": "600.50" } });
  });
});

describe("the data of users and sites", () => {
  // A function, so that each test gets its own trees and can write into them.
  const emptyInfo = () => ({ cfgExt: new CConfig(), cfgPermInfo: new CConfig() });

  it("is empty for a user without any", () => {
    expect(new CUserExt(emptyInfo())).toMatchObject({
      iHrPrSettings: { nPayrollPeriod: 0, nSocialSecurity: 0, nCCenter: 0, stTaxOU: "" },
      iHrPrSsob: { nSSoB: 0, iSalaryStructure: {} },
      gDailyrec: [],
    });
  });

  it("is written without changing other modules' sections", () => {
    const user = emptyInfo();
    // This value belongs to another module and must survive the export, as must the old salary
    // item below.
    user.cfgExt.WriteDWord("#user.hr.other.", "Value", 7);
    user.cfgExt.WriteDouble("#user.hr.pr.ssob.\\Salary Structure\\Old", "Value", 1);
    const at = (list: string, key: string) => `#user.hr.pr.dailyrec.\\${list}\\${key}`;
    // Neither this record nor the pending one has a Delta. In force it is read as 0, but a pending
    // one shows an empty text.
    user.cfgExt.WriteString(at("in force", "00000"), "Desc", "a");
    user.cfgExt.WriteDouble(at("in force", "00001"), "Delta", 2);
    user.cfgExt.WriteString(at("tmp", "00000"), "Desc", "c");
    // The permission value 1 allows reading but not writing.
    user.cfgPermInfo.WriteDWord("", "#user.hr.pr.ssob.", 1);
    const ext = new CUserExt(user);
    expect([ext.SsobCanRead(), ext.SsobCanWrite()]).toEqual([true, false]);
    // Pending records come before those in force, and higher keys before lower ones. Both lists
    // can use the key 00000, so the last member is needed to tell them apart.
    expect(ext.gDailyrec).toEqual([
      ["00000", "", "c", "", "", false],
      ["00001", 2, "", "", "", true],
      ["00000", 0, "a", "", "", true],
    ]);

    // `GetSalaryStructure` returns a copy, so this 5 is lost and Old stays 1. The next line writes
    // to the section itself, so New is exported as 3.
    ext.GetSalaryStructure().Old = 5;
    ext.iHrPrSsob.iSalaryStructure.New = 3;
    const record = { Delta: 1, Desc: "d", OccurrenceDay: "2024-03-05" };
    // Eleven records make the last key 00010, which shows that new numbers are padded to five
    // digits.
    ext.gDailyrecInforce = Array.from({ length: 11 }, () => record);
    ext.Export(user);
    const { cfgExt } = user;
    expect(cfgExt.ReadQWord(at("in force", "00010"), "Occurrence Day")).toBe(String(GetUTCSecond("2024-03-05")));
    // Export removes all daily records before it writes the lists that were handed over. No
    // pending list was set, so the old pending record is gone.
    expect(cfgExt.IsSubkeyExist(at("tmp", "00000"))).toBe(false);
    expect([ext.gDailyrecInforce, ext.gDailyrecTmp]).toEqual([[], []]);
    const salary = (item: string) => cfgExt.ReadDouble(`#user.hr.pr.ssob.\\Salary Structure\\${item}`, "Value");
    expect([salary("Old"), salary("New"), cfgExt.ReadDWord("#user.hr.other.", "Value")]).toEqual([1, 3, 7]);
  });

  it("is loaded with the user and the site", async () => {
    server.userId = hr;
    await models().GetUserMgr().GetUserById(1);
    const extensions = new CHRPRUserExtMgr();
    // The extension manager doesn't load anything here; it gets the data of the user whom the user
    // manager has just loaded.
    extensions.SetCurSelUserExtInfo(models().GetUserMgr().ExportCurrentUser());
    expect(extensions.GetCurUserExt()!.GetSalaryStructure()).toEqual({ 基本工资: 8625, 岗位津贴: 600.5 });
    const site = emptyInfo();
    site.cfgExt = server.company.sites[1]!.ext!;
    expect(new CExtSite(site).iPayroll).toEqual({ nDftPrd: 1, nDftSoSec: 2 });
  });
});

describe("third-party code reads and writes a salary adjustment", () => {
  it("of one employee", () => {
    const blank = new CWftSalaryAdj();
    // A day given as a date is kept as UTC seconds in text form.
    blank.ResetSalaryAdj({ stEffectiveDay: "2024-02-29" });
    expect(blank.GetEffectiveDay()).toBe(String(GetUTCSecond("2024-02-29")));
    expect([new CWftSalaryAdj(new CConfig()).GetUID(), new CWftSalaryAdj().GetEffectiveDay()]).toEqual([0, ""]);
    const form = new CConfig();
    const section = form.GainSubkey("Salary Adj.");
    section.WriteDWord("", "UID", 7);
    // The displayed name of the user is read from this older value name, but exported as "!UID"
    // further down.
    section.WriteString("", "~Salary Adj._UIDSaveRawValue", "Lin");
    section.WriteString("", "~UserDptSaveRawValue", "Sales");
    section.WriteDouble("", "Current Salary", 5000);
    section.WriteDouble("", "After Adj.", 5200.5);
    section.WriteQWord("", "Effective Day", GetUTCSecond("2024-03-05"));
    const model = new CWftSalaryAdj(form);
    const read = [
      model.GetUID(),
      model.GetUIDTxt(),
      model.GetDpt(),
      model.GetCurrentSalaryTxt(),
      model.GetAfterAdjTxt(),
    ];
    expect(read).toEqual([7, "Lin", "Sales", "5000", "5200.5"]);
    expect([model.GetEffectiveDay(), model.GetEffectiveDayTxt()]).toEqual([
      String(GetUTCSecond("2024-03-05")),
      "2024-03-05",
    ]);
    // The model is filled with new values after reading the form, so the export must contain these
    // and not the ones read.
    model.ResetSalaryAdj({ nUID: 8, stUIDSRV: "Chen", fAfterAdj: 6000, stReason: "good", stEffectiveDay: "" });
    const sent = new CConfig();
    model.ExportSalaryAdj(sent);
    const saved = sent.ObtainSubkey("Salary Adj.");
    expect([saved.ReadDWord("", "UID"), saved.ReadString("", "!UID"), saved.ReadDouble("", "After Adj.")]).toEqual([
      8,
      "Chen",
      6000,
    ]);
    // An empty day is still written, as the number for an invalid value. The two optional columns
    // are left out when empty.
    expect(saved.ReadQWord("", "Effective Day")).toBe(String(NOT_VALID_Number));
    expect([saved.IsValueExist("", "Precursor"), saved.IsValueExist("", "Benefits Changes")]).toEqual([false, false]);
  });

  it("of several employees, as a config tree", () => {
    const form = new CConfig();
    form.WriteString("SalaryAdjustment", "~tblUser", "rows");
    const model = new CWftSalarySchemeAdj(form);
    const { sttblUser } = model.iSalaryAdjustment;
    expect([model.GetTblUser(), sttblUser, model.GetTblMgr(), model.GetPayTimes()]).toEqual(["rows", "rows", "", 0]);
    const sent = new CConfig();
    // Without grades nothing is exported, not even the section that was read from the form.
    model.ExportSalaryAdjustment(sent);
    expect(sent.IsEmpty()).toBe(true);
    const cfgGrad = new CConfig();
    cfgGrad.WriteDWord("Grades", "5", 11);
    // Resetting replaces the section by an empty one, which clears `tblUser`, and keeps the
    // grades. The export then puts the grades tree in the place of the section.
    model.ResetSalaryAdjustment({ cfgGrad });
    model.ExportSalaryAdjustment(sent);
    expect(sent.ReadDWord("SalaryAdjustment\\Grades", "5")).toBe(11);
    expect(model.GetTblUser()).toBe("");
  });
});

it("the best grade with the lowest pay has the highest raise", () => {
  const rows = GetSalaryGradeStatisticsModelData();
  const shown = rows.map(([grade, ...cells]) => [
    grade,
    ...cells.map((one) => `${one.stBgColor.slice(1)} ${one.nHigh}`),
  ]);
  // Grades 1, 3 and 5 are compared. Within a grade the highest raise falls or stays at 0 as the
  // pay band rises: 11, 9, 7, 5, 2, 0, 0 for grade 5.
  expect([shown[0], shown[2], shown[4]]).toEqual([
    [1, "FFFF99 0", "FFFF99 0", "FFCC99 0", "FFCC00 0", "FF9900 0", "FF6600 0", "FF0000 0"],
    [3, "99FF99 7", "CCFFCC 5", "CCFFFF 2", "FFFF99 0", "FFCC99 0", "FFCC00 0", "FF9900 0"],
    [5, "00FF00 11", "66FF66 9", "99FF99 7", "CCFFCC 5", "CCFFFF 2", "FFFF99 0", "FFCC99 0"],
  ]);
  // Cell 0 of a row is the grade, so index 3 is the third pay band. The cells with its raise lie
  // on a diagonal, which ends at grade 3 because the two lowest grades get none.
  expect(rows[2]![3]!.gAsso).toEqual([
    { nRow: 2, nCol: 3 },
    { nRow: 3, nCol: 4 },
    { nRow: 4, nCol: 5 },
  ]);
});
