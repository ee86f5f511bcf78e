/** Forms without some columns of the scheme, or without the common HR module. */
import { beforeEach, expect, it } from "vitest";
import { readMainPack, readPackFolder } from "../../../scripts/language-packs.ts";
import { setLanguagePack } from "../../../src/app/lpk.ts";
import { models } from "../../../src/app/models.ts";
import { CLangPack } from "../../../src/core/lang-pack.ts";
import { lines, type Practice, startPractice, tryForms } from "../for-tests/start-practice.ts";
import { CWftRenewOrStop, contractRenewalOrEndRequestType } from "./contract.ts";
import { CWftFire, dismissalRequestType } from "./dismissal.ts";
import { CWftCheckIn, onboardingRequestType } from "./onboarding.ts";
import { CWftHireOrFire, probationRequestType } from "./probation.ts";
import { CWftTransfer, transferRequestType } from "./transfer.ts";

/**
 * Opens request forms on deliberately thin scheme texts and compares what the fields show with
 * what toTree() would save. startPractice gives each test a new practice, and tryForms joins it
 * with a request type and a model class. The text passed to open() decides which columns the form
 * has, while exportColumns() supplies the full set. The last test also changes the shared models
 * and the language pack, so it must do that before it opens a form.
 */
let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});

it.each([
  ["Renew", contractRenewalOrEndRequestType, CWftRenewOrStop],
  ["Positive", probationRequestType, CWftHireOrFire],
] as const)(
  "%s begins with the value of the scheme's column, and is only saved if there is one",
  async (question, type, Model) => {
    const { open } = tryForms<object>(practice, type, Model);
    // Reason is there so that the Suggestion section exists even when the column under test is
    // left out.
    const sent = async (columns: string) =>
      (await open(`[Suggestion]\nReason:STRING=\n${columns}`, { isBlank: true })).toTree().ObtainSubkey("Suggestion");
    // A missing answer has to differ from a saved "no", so this asks whether the value exists
    // instead of reading it.
    expect((await sent("")).IsValueExist("", question)).toBe(false);
    // Both values are tried because a form with a fixed default would pass with one of them.
    for (const value of [true, false])
      expect((await sent(`${question}:BOOL=${value}`)).ReadBool("", question)).toBe(value);
    expect((await sent("")).ReadRawValue("Evaluation", "Skill")).toBe(0);
  },
);

it("if the scheme has no column for the employee, the employee's details are saved empty", async () => {
  const form = await tryForms(practice, dismissalRequestType, CWftFire).open("[Employee]\nPrecursor:QWORD=0", {
    isBlank: true,
  });
  expect(form.fieldGroups.flatMap(({ fields }) => fields.map(({ name }) => name))).toEqual(["Employee_Precursor"]);
  // Counted in microseconds from 1970, this is the first day of the year 1, the value saved for a
  // day that is empty.
  const noDay = "QWORD=-62135596800000000";
  expect(lines(form.toTree().ObtainSubkey("Employee"))).toEqual(
    expect.arrayContaining([
      "UID:DWORD=0",
      "!Type:DWORD=0",
      "!Branch:STRING=",
      `!HireDate:${noDay}`,
      `!EndDate:${noDay}`,
    ]),
  );
});

it("without the common HR module the forms open, with empty lists and invalid positions", async () => {
  Object.assign(models(), { mdlHRCMNMgr: undefined });
  // The forms get texts from these two packs alone; where both have a key, the module's text wins
  // because it is merged last.
  const packs = await Promise.all([readMainPack("lpk", "en"), readPackFolder("modules/lifecycle/lpk/en")]);
  setLanguagePack(new CLangPack(Object.assign({}, ...packs)));
  const { model, open, exportColumns } = tryForms(practice, onboardingRequestType, CWftCheckIn);
  const opened = await open(exportColumns(), { isBlank: true });
  expect(opened.state).toBe("ready");
  const { Recruitment, Job } = model.fields;
  // Nothing can look up position 5 now, so the field keeps the id but shows the text for an
  // invalid one.
  Job["Job Position"].value = 5;
  expect([Recruitment["Account Set"].choices, Job["Salary Type"].choices, Job["Job Position"].text]).toEqual([
    [],
    [],
    "〈Invalid〉",
  ]);
  const transferForms = tryForms(practice, transferRequestType, CWftTransfer);
  const form = await transferForms.open(transferForms.exportColumns(), { isBlank: true });
  const { UID, Position, Department, Type } = transferForms.model.fields.Employee;
  UID.input(12);
  // The employee's facts are compared after this has resolved, not directly after the input.
  await form.isReadyToSave();
  expect([Position.value, Department.value, Type.text]).toEqual(["〈Invalid〉", "研发部", "〈Invalid〉"]);
  // "<Invalid>" is only shown, never saved
  expect([
    form.toTree().ReadString("Employee", "Position"),
    opened.toTree().ReadString("Job", "!Job Position"),
  ]).toEqual(["", ""]);
  // all labels are in the module's own language pack
  const groups = [opened, form].flatMap((one) => one.fieldGroups);
  const labels = groups.flatMap(({ fields }) => fields.map(({ label }) => label));
  expect(labels.filter((label) => label.startsWith("hr_"))).toEqual([]);
  // Known labels must be found too, otherwise an empty list of labels would pass the check above.
  expect(labels).toEqual(expect.arrayContaining(["Account Set:", "Reasons:"]));
});
