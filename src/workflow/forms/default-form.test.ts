/*
 * Tests the form that is built from a config tree alone, with no model that declares its fields.
 * The helper `open` passes a tree or rows of approval steps to the registered form builder, waits
 * until the panel is ready and returns its first form. The tests then enter values, write the form
 * out with `toTree()` and often open the result again, since a draft must come back with the same
 * fields and values. Which request is current matters, so the tests set it before they open a
 * form.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { linesOf, parseTree } from "../../../server/for-tests/ini.ts";
import { startPracticeClient } from "../../../server/for-tests/try-forms.ts";
import { defaultFormId, moduleHooks } from "../../app/hook-registry.ts";
import { models } from "../../app/models.ts";
import { CConfig } from "../../core/config.ts";
import { CBaseWft } from "./base-wft.ts";
import "./default-form.ts";
import { type ApprovalStepRow, CWorkFlow } from "../model/workflow.ts";
import type { Field } from "./field.ts";
import { describeFields } from "./field-descriptions.ts";
import { RequestFormPanel } from "./form-panel.ts";
import type { LiveForm } from "./live-form.ts";

beforeEach(() => startPracticeClient());

/**
 * An array stands for the rows of approval steps, and is opened with `nGenerateStatus` 1 instead
 * of 0. `cfgCust` holds the scheme's options, which formulas can read.
 */
async function open(form: CConfig | ApprovalStepRow[], cfgCust = new CConfig()): Promise<LiveForm> {
  const owner = new RequestFormPanel();
  const args = { nWft: defaultFormId, nGenerateStatus: Array.isArray(form) ? 1 : 0, bEditable: true, cfgCust };
  moduleHooks.runFormBuilder({ iCurWf: models().GetWorkFlowMgr().GetCurWf() }, defaultFormId, form, args, owner);
  // The form becomes ready only some time after the builder has been called. Reading `owner.forms`
  // without waiting could find it unfinished.
  await vi.waitFor(() => expect(owner.editedForm?.state).toBe("ready"));
  return owner.forms[0]!;
}

const field = (form: LiveForm, name: string) => form.findField(name) as Field;

it("shows each value in its section, additional fields last, and saves it in its own type", async () => {
  const tree = new CConfig();
  tree.WriteString("Additional Fields", "Extra", "x");
  tree.WriteDWord("A", "Count", -2);
  tree.WriteDWord("A", "User", 1);
  // The name that was saved with the id. The field must show this text and not the present name of
  // user 1.
  tree.WriteString("A", "~A_UserSaveRawValue", "Old name");
  tree.WriteString("A\\Additional Fields", "Note", "");
  tree.WriteString("A\\Additional Fields", "*Must", "m");
  tree.WriteBool("A\\Inner", "Yes", false);
  tree.WriteDouble("B", "Rate", 1.234);
  models().GetWorkFlowMgr().setCurrentRequest(new CWorkFlow("7", new CConfig()));
  const form = await open(tree);
  // The additional fields come after "Inner", although they were written to the tree before it.
  expect(form.fieldGroups.map(({ title }) => title)).toEqual(["A", "Inner", "Additional Fields", "B"]);
  expect([field(form, "A_User").text, field(form, "A\\Inner_Yes").text]).toEqual(["Old name", "No"]);
  // An asterisk at the start of a name marks a required field.
  expect([
    field(form, "A\\Additional Fields_Note").required,
    field(form, "A\\Additional Fields_*Must").required,
  ]).toEqual([false, true]);
  const out = form.toTree();
  // The number in the DWORD keeps its sign, the rate isn't rounded, and the boolean stays a
  // boolean instead of turning into the "No" that is shown.
  expect([
    out.toIni().includes("Count:DWORD=-2"),
    out.ReadRawValue("B", "Rate"),
    out.ReadRawValue("A\\Inner", "Yes"),
  ]).toEqual([true, 1.234, false]);
  expect(out.ReadString("A\\Additional Fields", "*Must")).toBe("m");
  // a field for a DWORD accepts whole numbers only
  field(form, "A_Count").input(2.5);
  // 2.5 doesn't fit a DWORD, so the check fails and moves the focus to that field.
  expect([form.check(), form.focused?.name]).toEqual([false, "A_Count"]);
  field(form, "A_Count").input(3);
  expect(form.check()).toBe(true);
});

it("third-party modules can use it with a model and a reader of their own", async () => {
  const [owner, model, input] = [new RequestFormPanel(), new CBaseWft(), new CConfig()];
  owner.setFormModel(model);
  owner.setFormReader(() => input);
  const args = { nGenerateStatus: 0, bEditable: true, cfgCust: new CConfig() };
  const tree = parseTree("[A]\nNote:STRING=n");
  moduleHooks.runFormBuilder({ iCurWf: models().GetWorkFlowMgr().GetCurWf(true) }, defaultFormId, tree, args, owner);
  await vi.waitFor(() => expect(owner.editedForm?.state).toBe("ready"));
  expect(owner.editedForm!.findField("A_Note")).toMatchObject({ value: "n" });
  // The builder must keep the model and the reader that the module has set on the panel, and not
  // put its own in their place.
  expect([owner.getFormModel() === model, owner.readFormInput() === input]).toEqual([true, true]);
});

it("people, departments and places are saved in the type that the scheme has; other values stay", async () => {
  models().GetWorkFlowMgr().GetCurWf(true);
  // The same kinds of record come in different types here: the user as text, the department with
  // 32 bits and the site with 64. The type belongs to the column, not to the control.
  const columns = ["User:STRING=2", "Department:DWORD=12", "Site:QWORD=2", "!Note:STRING=n", "~~Hidden:STRING=h"];
  const form = await open(parseTree(["[A]", ...columns].join("\n")));
  const fieldNames = ["A_User", "A_Department", "A_Site", "A_!Note"];
  // The hidden value gets no field, but it must still be in the saved tree, as the check of the
  // lines below shows.
  expect(form.fieldGroups[0]!.fields.map(({ name }) => name)).toEqual(fieldNames);
  expect(describeFields(form).map(({ stName, nType }) => [stName, nType])).toEqual([
    ["User", CConfig.TYPE_STRING],
    ["Department", CConfig.TYPE_DWORD],
    ["Site", CConfig.TYPE_QWORD],
    ["!Note", CConfig.TYPE_STRING],
  ]);
  field(form, "A_User").input(3);
  // The input is a text and the column a DWORD. For the user it is the other way round: the number
  // 3 is saved as text.
  field(form, "A_Department").input("11");
  field(form, "A_Site").input(1);
  const saved = form.toTree();
  // `arrayContaining` allows further lines in the saved tree. Opening that tree again must not
  // turn them into fields, which the last check makes sure of.
  expect(linesOf(saved)).toEqual(
    expect.arrayContaining([
      "User:STRING=3",
      "Department:DWORD=11",
      "Site:QWORD=1",
      "!Note:STRING=n",
      "~~Hidden:STRING=h",
    ]),
  );
  const again = await open(saved);
  expect(again.fieldGroups[0]!.fields.map(({ name }) => name)).toEqual(fieldNames);
});

it("a large number that was cleared in a draft is still one empty field when the draft is opened again", async () => {
  models().GetWorkFlowMgr().setCurrentRequest(new CWorkFlow("7", new CConfig()));
  const form = await open(parseTree("[A]\nDay:QWORD=5"));
  field(form, "A_Day").input("");
  const again = await open(form.toTree());
  // The cleared number must come back as a single field with an empty value, not as 0 and not with
  // a second field beside it.
  expect(again.fieldGroups[0]!.fields.map((one) => [one.name, (one as Field).value])).toEqual([["A_Day", ""]]);
});

it("formulas can use the scheme's options in a new request, and the latest result is saved", async () => {
  models().GetWorkFlowMgr().GetCurWf(true);
  const columns = new CConfig();
  columns.WriteDouble("Additional Fields", "Days", 0);
  // Written with `true` as the last argument, the text is a formula and not a value. 'CUST' leads
  // to the scheme's options, and `iAdValues` to the other additional fields.
  columns.WriteString("Additional Fields", "Sum", "cfgWfs.ReadDWord('CUST', 'Rate') * iAdValues.Days", true);
  columns.WriteString("Additional Fields", "Wrong", "nobody.home", true);
  // The failing formula logs a warning. The spy keeps it out of the test's output and lets the
  // test check its text.
  const warned = vi.spyOn(console, "warn").mockReturnValue();
  const options = new CConfig();
  options.WriteDWord("", "Rate", 80);
  const form = await open(columns, options);
  expect(field(form, "Additional Fields_Sum").value).toBe("");
  // The inputs follow each other without waiting, so the calculations for 1 and 2 days may be out
  // of date when they end. Only the last may count: 80 * 2.5 = 200.
  for (const days of [1, 2, 2.5]) field(form, "Additional Fields_Days").input(days);
  // Formulas finish asynchronously, so this has to be awaited before the form is written out.
  expect(await form.isReadyToSave()).toBe(true);
  expect(form.toTree().ReadRawValue("Additional Fields", "Sum")).toBe("200");
  // a failing formula doesn't affect the others
  expect(warned).toHaveBeenCalledWith("Error: Wrong: ReferenceError: 'nobody' is not defined");
  warned.mockRestore();
});

it("a required number begins with 0; if it was cleared in a draft, it is still missing when the draft is opened again", async () => {
  models().GetWorkFlowMgr().GetCurWf(true);
  const columns = new CConfig();
  for (const name of ["*Sum", "*Rate", "Count"]) columns.WriteDouble("Additional Fields", name, 0);
  const form = await open(columns);
  expect([field(form, "Additional Fields_*Sum").text, form.check()]).toEqual(["0", true]);
  field(form, "Additional Fields_*Sum").input(null);
  const draft = form.toTree();
  const request = new CWorkFlow("7", new CConfig());
  // The reopened draft needs the columns in the request's scheme, because the request now has an
  // id and is no longer new.
  request.cfgScheme.Import("", columns);
  models().GetWorkFlowMgr().setCurrentRequest(request);
  const again = await open(draft);
  const values = ["*Sum", "*Rate", "Count"].map((name) => field(again, `Additional Fields_${name}`).value);
  // Only the number that the user cleared is null. The untouched "*Rate" is still 0, which counts
  // as filled in, so the check stops at "*Sum" alone.
  expect([values, again.check(), again.focused?.name]).toEqual([[null, 0, 0], false, "Additional Fields_*Sum"]);
  field(again, "Additional Fields_*Sum").input(5);
  // Once a number has been entered, no entry "!*Sum" may remain, or the field could seem cleared
  // the next time.
  expect([again.check(), again.toTree().IsValueExist("Additional Fields", "!*Sum")]).toEqual([true, false]);

  request.cfgScheme.insertWithoutCopying("Step Fields\\00", columns);
  // The fields of an approval step start afresh: "*Sum" is 0 here, although it was cleared in the
  // draft of the request.
  const step = await open(request.listPendingStepRows());
  expect([field(step, "Additional Fields_*Sum").value, step.check()]).toEqual([0, true]);
});

it("formulas and markers of open lists that other clients have saved in place of a value aren't shown", async () => {
  const columns = new CConfig();
  // The "..." at the start marks an open list, in which the user may also enter a text of their
  // own.
  columns.WriteVStr("Additional Fields", "City", ["...", "Paris"]);
  columns.WriteString("Additional Fields", "Sum", "nobody.home", true);
  columns.WriteString("Additional Fields", "Note", "");
  const request = new CWorkFlow("7", new CConfig());
  request.cfgScheme.Import("", columns);
  models().GetWorkFlowMgr().setCurrentRequest(request);
  const form = await open(parseTree("[Additional Fields]\nCity:STRING=...\nSum:STRING=nobody.home\nNote:STRING=..."));
  // City and Sum hold just what their columns have, the marker and the formula, so both are shown
  // as empty. Note is a plain text, where "..." may be what the user typed, so it stays.
  expect(["City", "Sum", "Note"].map((name) => field(form, `Additional Fields_${name}`).text)).toEqual(["", "", "..."]);
});

it('sections and fields can have names such as "constructor"', async () => {
  models().GetWorkFlowMgr().GetCurWf(true);
  const tree = new CConfig();
  const names = ["constructor", "toString", "__proto__", "valueOf", "hasOwnProperty"];
  // Gives each of the five sections all five names. On an ordinary object "__proto__" would set
  // the prototype instead of adding a member, and the others would be found even when absent.
  for (const section of names) for (const name of names) tree.WriteString(section, name, `${section} ${name}`);
  const form = await open(tree);
  expect(form.fieldGroups.map(({ title }) => title)).toEqual(names);
  // Compares the complete text, so a name that was lost, added or moved would make the test fail.
  expect(form.toTree().toIni()).toBe(tree.toIni());
});
