/*
 * Checks the accessors that third-party code uses on the two salary request forms, after the
 * practice environment has been started once for all tests. Each test builds a form as a config
 * tree, reads it through a model, then resets the model and exports it to a new tree. The exported
 * trees show which keys are written and which are left out.
 */
import { beforeAll, describe, expect, it } from "vitest";
import { CConfig, dayToMicroseconds, unsetTime } from "#records";
import { startPractice } from "../for-tests/start-practice.ts";
import { CWftSalaryAdj } from "./salary-adjustment.ts";
import { CWftSalarySchemeAdj } from "./salary-plan.ts";

beforeAll(async () => {
  await startPractice();
});

describe("third-party code reads and writes a salary adjustment", () => {
  it("of one employee", () => {
    const blank = new CWftSalaryAdj();
    // 29 February makes the conversion from day to microseconds pass through a leap day.
    blank.ResetSalaryAdj({ stEffectiveDay: "2024-02-29" });
    expect(blank.GetEffectiveDay()).toBe(String(dayToMicroseconds("2024-02-29")));
    // Missing values read as 0 or an empty text, whether the model gets an empty tree or none.
    expect([new CWftSalaryAdj(new CConfig()).GetUID(), new CWftSalaryAdj().GetEffectiveDay()]).toEqual([0, ""]);
    const form = new CConfig();
    const section = form.GainSubkey("Salary Adj.");
    section.WriteDWord("", "UID", 7);
    // The keys with "~" hold the display texts of the form. They are read by `GetUIDTxt` and
    // `GetDpt`, while the number itself stays under "UID".
    section.WriteString("", "~Salary Adj._UIDSaveRawValue", "Lin");
    section.WriteString("", "~UserDptSaveRawValue", "Sales");
    section.WriteDouble("", "Current Salary", 5000);
    section.WriteDouble("", "After Adj.", 5200.5);
    section.WriteQWord("", "Effective Day", dayToMicroseconds("2024-03-05"));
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
      String(dayToMicroseconds("2024-03-05")),
      "2024-03-05",
    ]);
    // The day is emptied on purpose, to see below how a cleared date is exported.
    model.ResetSalaryAdj({ nUID: 8, stUIDSRV: "Chen", fAfterAdj: 6000, stReason: "good", stEffectiveDay: "" });
    const sent = new CConfig();
    model.ExportSalaryAdj(sent);
    const saved = sent.ObtainSubkey("Salary Adj.");
    // The name comes out under "!UID", not under the "~" key from which display texts were read.
    expect([saved.ReadDWord("", "UID"), saved.ReadString("", "!UID"), saved.ReadDouble("", "After Adj.")]).toEqual([
      8,
      "Chen",
      6000,
    ]);
    // An empty day is sent as the value for an unset time instead of being dropped.
    expect(saved.ReadQWord("", "Effective Day")).toBe(String(unsetTime));
    // Fields that were never set leave no key at all, so the receiver can tell them from empty
    // ones.
    expect([saved.IsValueExist("", "Precursor"), saved.IsValueExist("", "Benefits Changes")]).toEqual([false, false]);
  });

  it("of several employees, as a config tree", () => {
    const form = new CConfig();
    form.WriteString("SalaryAdjustment", "~tblUser", "rows");
    const model = new CWftSalarySchemeAdj(form);
    const { sttblUser } = model.iSalaryAdjustment;
    // The method and the `iSalaryAdjustment` object give the same text. What the form lacks reads
    // as an empty text or 0.
    expect([model.GetTblUser(), sttblUser, model.GetTblMgr(), model.GetPayTimes()]).toEqual(["rows", "rows", "", 0]);
    const sent = new CConfig();
    model.ExportSalaryAdjustment(sent);
    // A display text that was only read is not sent back, so nothing is exported yet.
    expect(sent.IsEmpty()).toBe(true);
    const cfgGrad = new CConfig();
    // The grades form a subtree with keys of their own, which must arrive below "SalaryAdjustment"
    // unchanged.
    cfgGrad.WriteDWord("Grades", "5", 11);
    model.ResetSalaryAdjustment({ cfgGrad });
    model.ExportSalaryAdjustment(sent);
    expect(sent.ReadDWord("SalaryAdjustment\\Grades", "5")).toBe(11);
    // A reset also clears what it isn't given: the text read from the form is gone.
    expect(model.GetTblUser()).toBe("");
  });
});
