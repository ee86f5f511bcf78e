/*
 * Tests the appeal form against an in-process practice server. Each test opens drafts written as
 * INI-like text through `open`, types into the fields of the shared model and compares the tree
 * that the form would send. The cases cover people and departments, legacy names, the order of
 * sections, several approvers, and the members that third-party code calls. A new server and a new
 * model are made before each test, so changes to the company or to refused calls do not carry
 * over.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { CConfig } from "#records";
import type { InProcessServer } from "../../../server/for-tests/in-process.ts";
import { linesOf, parseTree } from "../../../server/for-tests/ini.ts";
import { openForm } from "../../../server/for-tests/open-form.ts";
import { startPracticeClient } from "../../../server/for-tests/try-forms.ts";
import { models } from "../../../src/app/models.ts";
import type { FormContext } from "../../../src/workflow/forms/field.ts";
import { describeFields } from "../../../src/workflow/forms/field-descriptions.ts";
import { CWorkFlow } from "../../../src/workflow/model/workflow.ts";
import { appealRequestType, CWftAppeal } from "./appeal.ts";

let server: InProcessServer;
/**
 * All forms that a test opens share this model, and `model.fields` refers to the form opened last.
 */
let model: CWftAppeal;

beforeEach(async () => {
  ({ server } = await startPracticeClient({ module: "hr-common", routeCreators: [], models: () => ({}) }));
  model = new CWftAppeal();
});

/**
 * The list ends with a separator. The first test expects exactly two choices from it, so no empty
 * choice may appear.
 */
const options = parseTree("Appeal Types:STRING_SET=考勤|薪资|");

/**
 * `o` is spread last, so a test can replace the default `options` as well as set the level or make
 * the form read-only.
 */
async function open(text: string, o: Partial<FormContext> & { isBlank?: boolean } = {}) {
  return openForm(appealRequestType, model, parseTree(text), { options, ...o });
}

/**
 * An empty draft of the applicant's section. It has none of the names with "!", so tests can see
 * which of them the form adds by itself.
 */
const columns = `[Appeal]
  Precursor:QWORD=0
  Type:STRING=
  Indictee:DWORD=0
  Arbiter:DWORD=0
  Desc:STRING=
  Request:STRING=`;

describe("an appeal", () => {
  it("fills in the applicant, and the departments of all people in it", async () => {
    const form = await open(columns, { isBlank: true });
    const { Appeal } = model.fields;
    expect([Appeal["!Applicant"].text, Appeal["!Applicant_Dpt"].text, Appeal["!Applicant"].readOnly]).toEqual([
      "林悦",
      "恒远精密\\销售部",
      true,
    ]);
    expect(Appeal.Type.choices.map(({ text }) => text)).toEqual(["考勤", "薪资"]);
    // Only the type is missing at this point. The respondent can stay empty, as the next test
    // shows.
    expect(form.check()).toBe(false);
    Appeal.Type.input("薪资");
    // Entering a person also runs the rule that looks up the department, which is checked in the
    // sent tree below.
    Appeal.Indictee.input(12);
    expect(form.check()).toBe(true);
    expect([Appeal["!Applicant"].name, Appeal["!Indictee_Dpt"].name]).toEqual([
      "Appeal_Applicant",
      "Appeal_Indictee_ownerdpt",
    ]);
    // Names and departments are sent as texts beside the ids. The arbiter was never chosen, so an
    // empty name is expected.
    const sent = form.toTree().ObtainSubkey("Appeal");
    expect(
      ["!Applicant", "!Applicant_Dpt", "!Indictee", "!Indictee_Dpt", "!Arbiter"].map((name) =>
        sent.ReadString("", name),
      ),
    ).toEqual(["林悦", "恒远精密\\销售部", models().GetUserMgr().GetUserNameById(12), "恒远精密\\研发部", ""]);
    expect([sent.ReadDWord("", "Indictee"), sent.ReadQWord("", "Precursor")]).toEqual([12, "0"]);
  });

  it("can be submitted by an applicant without a department", async () => {
    // The form loads the list of people while it opens, so the department has to be removed before
    // that.
    server.company.people.get(1)!.departmentId = "";
    const form = await open(columns, { isBlank: true });
    model.fields.Appeal.Type.input("薪资");
    expect([model.fields.Appeal["!Applicant_Dpt"].text, form.check()]).toEqual(["", true]);
  });

  it("fails to load without the list of people", async () => {
    // The form asks for this list only when it is editable and at level 0, which are the
    // conditions of a new appeal.
    server.refusedCalls.add("GET /KVB/LCore/User/RetriveMinInfoList");
    expect((await open(columns, { isBlank: true })).state).toBe("failed");
  });

  it("reads values under their legacy names and writes them under the current ones", async () => {
    const form = await open(`[Appeal]
      Indictee:DWORD=12
      ~~Appeal_IndicteeSaveRawValue:STRING=Old Name
      ~~Appeal_Indictee_ownerdptSaveRawValue:STRING=Old Department
      [Results]
      Verification:DWORD=2
      Cut_off_Day:QWORD=1709596800000000
      [Review]
      Actual_Completion_Date:QWORD=1709596800000000`);
    // The texts stored with the appeal win over the current data of employee 12, because the rule
    // fills in only what is empty.
    expect([model.GetAppealIndicteeTxt(), model.GetAppealIndicteeDpt()]).toEqual(["Old Name", "Old Department"]);
    // The stored day counts microseconds since 1970 in UTC: 1709596800 seconds after that start is
    // midnight on 2024-03-05.
    expect([model.GetCutoffDay(), model.GetCutoffDayTxt()]).toEqual(["1709596800000000", "2024-03-05"]);
    expect(model.GetActualCompletionDateTxt()).toBe("2024-03-05");
    expect(model.fields.Results["Cut off Day"].name).toBe("Results_Cut_off_Day");
    const sent = form.toTree();
    expect(sent.ReadString("Appeal", "!Indictee")).toBe("Old Name");
    expect(sent.ReadQWord("Results", "Cut off Day")).toBe("1709596800000000");
    expect(sent.ReadQWord("Review", "Actual Completion Date")).toBe("1709596800000000");
    // Both fields are optional columns that this draft lacks, so saving must not add them.
    expect([sent.IsValueExist("Appeal", "Type"), sent.IsValueExist("Review", "Feedback")]).toEqual([false, false]);
  });

  it("is unchanged if it is only opened, and always stores the departments", async () => {
    // The stored name "Then" and the one-letter texts differ from the current user data, so a form
    // that refreshed them on opening would fail the comparison.
    const stored = `${columns.replace("Indictee:DWORD=0", "Indictee:DWORD=12\n!Indictee:STRING=Then")}
      !Applicant:STRING=A
      !Applicant_Dpt:STRING=B
      !Indictee_Dpt:STRING=C
      !Arbiter:STRING=
      !Arbiter_Dpt:STRING=`;
    const form = await open(stored);
    // Both sides are sorted because only the set of lines matters here, not the order in which the
    // form writes them.
    expect(linesOf(form.toTree()).sort()).toEqual(linesOf(parseTree(stored)).sort());
    // This draft has no department columns at all, yet they are expected in the result because
    // those fields are marked with `alwaysSaved`.
    const short = (await open("[Appeal]\nDesc:STRING=", { isBlank: true })).toTree();
    expect(["!Indictee_Dpt", "!Arbiter_Dpt"].map((name) => short.IsValueExist("Appeal", name))).toEqual([true, true]);
  });

  it("shows the sections in the order of the scheme", async () => {
    // The definitions have Results before Review, so the reversed draft proves that the order
    // comes from the tree.
    const form = await open("[Review]\nFeedback:STRING=\n[Results]\nConclusion:STRING=", { isBlank: true, level: 1 });
    expect(form.fieldGroups.map(({ title }) => title)).toEqual(["Review", "Results"]);
  });

  it("keeps the results of each approver apart", async () => {
    const results = "[Results]\nVerification:DWORD=0\nConclusion:STRING=\nCut off Day:QWORD=0";
    // Three forms are opened on one model: the appeal itself, the finished results of the first
    // approver, and the blank results of the second.
    await open(columns, { editable: false });
    const first = await open(results.replace("Conclusion:STRING=", "Conclusion:STRING=first"), {
      editable: false,
      level: 1,
    });
    const second = await open(results, { isBlank: true, level: 2 });
    // These inputs reach the second approver's form, since it was opened last.
    model.fields.Results.Verification.input(2);
    model.fields.Results.Conclusion.input("second");
    const sent = second.toTree();
    expect([sent.ReadDWord("Results", "Verification"), sent.ReadString("Results", "Conclusion")]).toEqual([
      2,
      "second",
    ]);
    // A day that nobody entered is sent as this negative number, although the draft had 0.
    expect(sent.ReadQWord("Results", "Cut off Day")).toBe("-62135596800000000");
    // A form sends only its own section, and a read-only form sends nothing.
    expect([sent.IsSubkeyExist("Appeal"), first.toTree().IsEmpty()]).toEqual([false, true]);
    // The first form still holds its own conclusion after the second one was filled in.
    expect(first.fieldGroups[0]!.fields.map((field) => "text" in field && field.text)).toContain("first");
  });

  it("lists its fields for third-party code, each once", async () => {
    // The scheme of the request defines an additional field. Its type is expected as a set of
    // texts, as in the scheme, although the draft stores a plain text.
    const request = new CWorkFlow("7", parseTree("[Scheme Info\\Additional Fields]\nPriority:STRING_SET=low|high"));
    const draft = `${columns}\n[Results]\nCut_off_Day:QWORD=0\n[Additional Fields]\nPriority:STRING=low`;
    const fields = describeFields(await open(draft, { request }));
    expect(fields.map(({ stName, nType, stRealName }) => [stName, nType, stRealName])).toEqual([
      ["Appeal_Applicant", CConfig.TYPE_STRING, "Appeal_Applicant"],
      ["Appeal_Applicant_Dpt", CConfig.TYPE_STRING, "Appeal_Applicant_Dpt"],
      ["Precursor", CConfig.TYPE_QWORD, "Appeal_Precursor"],
      ["Type", CConfig.TYPE_STRING, "Appeal_Type"],
      ["Indictee", CConfig.TYPE_DWORD, "Appeal_Indictee"],
      ["Appeal_Indictee_ownerdpt", CConfig.TYPE_STRING, "Appeal_Indictee_ownerdpt"],
      ["Arbiter", CConfig.TYPE_DWORD, "Appeal_Arbiter"],
      ["Appeal_Arbiter_ownerdpt", CConfig.TYPE_STRING, "Appeal_Arbiter_ownerdpt"],
      ["Desc", CConfig.TYPE_STRING, "Appeal_Desc"],
      ["Request", CConfig.TYPE_STRING, "Appeal_Request"],
      ["Cut_off_Day", CConfig.TYPE_QWORD, "Results_Cut_off_Day"],
      ["Priority", CConfig.TYPE_STRING_SET, "Additional Fields_Priority"],
    ]);
  });

  it("has the members that third-party code calls", () => {
    // No form is opened here: the model must also work when code imports a tree and calls its
    // members directly.
    model.Import(parseTree(columns));
    model.ResetAppeal({ nIndictee: 12, stIndictee: "Somebody", stDesc: "d" });
    model.ResetResults({ stCutoffDay: "", nVerification: 1 });
    expect([model.iAppeal.nIndictee, model.iAppeal.stIndictee, model.iAppeal.stDesc]).toEqual([12, "Somebody", "d"]);
    const sent = new CConfig();
    // Both exports write into the same tree, each into its own section.
    model.ExportAppeal(sent);
    model.ExportResults(sent);
    expect([sent.ReadString("Appeal", "!Indictee"), sent.ReadQWord("Appeal", "Precursor")]).toEqual(["Somebody", "0"]);
    expect(sent.ReadQWord("Results", "Cut off Day")).toBe("-62135596800000000");
    // The day is accepted as a stored number and as a formatted text, and both must export the
    // same number.
    for (const stCutoffDay of ["1709596800000000", "2024-03-05"]) {
      model.ResetResults({ stCutoffDay });
      model.ExportResults(sent);
      expect([model.GetCutoffDayTxt(), sent.ReadQWord("Results", "Cut off Day")]).toEqual([
        "2024-03-05",
        "1709596800000000",
      ]);
    }
    // A reset replaces the whole section: members left out go back to 0 or an empty text instead
    // of keeping their last value.
    model.ResetAppeal({});
    expect([model.GetAppealIndictee(), model.GetAppealIndicteeTxt(), model.GetAppealDesc()]).toEqual([0, "", ""]);
  });
});
