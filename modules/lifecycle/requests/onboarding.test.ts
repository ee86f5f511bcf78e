/** Check-in: contract dates, manager and first password. Checklists of check-ins and check-outs. */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { CConfig } from "#records";
import { requestStoreOf } from "../../../server/requests.ts";
import { models } from "../../../src/app/models.ts";
import { type BoxContent, pageUi } from "../../../src/app/page-ui.ts";
import type { Field } from "../../../src/workflow/forms/field.ts";
import { CWorkFlow } from "../../../src/workflow/model/workflow.ts";
import { type Practice, startPractice, tryForms } from "../for-tests/start-practice.ts";
import { CWftCheckOut, offboardingRequestType } from "./offboarding.ts";
import { CWftCheckIn, onboardingRequestType } from "./onboarding.ts";

/**
 * Drives the check-in and check-out forms through their fields, as a user would, against a
 * practice company that is new for each test. Inputs go in through input(), and the results are
 * read from the fields or from the tree that would be sent. Tests that need special company data
 * change the practice server first, since forms and models load from it afterwards. The password
 * test goes furthest: it submits a real request and then searches the page's memory.
 */
let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});

/**
 * Opens a blank form with the full set of columns and spreads the model's sections into the
 * result, so that a test can pick Recruitment or Contract directly.
 */
const begin = async () => {
  const { model, open, exportColumns } = tryForms(practice, onboardingRequestType, CWftCheckIn);
  const form = await open(exportColumns(), { isBlank: true });
  return { form, model, open, columns: exportColumns, ...model.fields };
};

describe("the end of a contract", () => {
  // The end is the day before the same day so many months later: 15 March 2024 plus 24 months
  // gives 14 March 2026. The last day of a month leads to the last day of the target month, so 30
  // April plus 1 month is 31 May, less one day. Parts of a month count as days here: half a month
  // is 15 days, which takes 15 February to 1 March and so to 29 February, and 0.1 is 3 days.
  it.each([
    ["2024-03-15", 24, "2026-03-14"],
    ["2020-02-29", 12, "2021-02-27"],
    ["2021-04-30", 1, "2021-05-30"],
    ["2024-01-15", 1.5, "2024-02-29"],
    ["2024-01-15", 12.1, "2025-01-17"],
  ])("%s and %s months end on %s", async (day, length, end) => {
    const { Contract } = await begin();
    Contract.Period.input(length);
    // Months without a first day can't give an end yet.
    expect(Contract["End Date"].value).toBe("");
    Contract["Begin date"].input(day);
    // "Prob End" stays empty because no probation was entered; the two pairs of months and end
    // date don't affect each other.
    expect([Contract["End Date"].value, Contract["Prob End"].value]).toEqual([end, ""]);
  });

  it("that the user has set stays when the begin changes, and is cleared by 0 months", async () => {
    const { form, Contract } = await begin();
    const { "Begin date": day, Period, "End Date": end } = Contract;
    day.input("2024-03-15");
    Period.input(24);
    end.input("2025-12-31");
    day.input("2024-04-01");
    // An end chosen by hand no longer fits 24 months, so the months are emptied, and the new first
    // day has nothing to recalculate from.
    expect([Period.value, end.value]).toEqual([null, "2025-12-31"]);
    const sent = form.toTree().ObtainSubkey("Contract");
    // Empty months are saved as 0, and the end is saved in microseconds, read back as text.
    expect([sent.ReadDouble("", "Period"), sent.ReadQWord("", "End Date")]).toEqual([0, "1767139200000000"]);
    // A typed 0 is a valid entry, unlike a negative number, and removes the end from the saved
    // tree as well.
    Period.input(0);
    expect([Period.valid(), end.value, form.toTree().IsValueExist("Contract", "End Date")]).toEqual([true, "", false]);
    Period.input(9999);
    // 9999 months are 833 years and 3 months: from 1 April 2024 to 1 July 2857, less one day.
    expect(end.value).toBe("2857-06-30");
    // This would end after the year 9999, so no date is shown, but the entered months are still
    // saved.
    Period.input(99999);
    expect([end.value, form.toTree().ReadDouble("Contract", "Period")]).toEqual(["", 99999]);
    Period.input(-1);
    expect(Period.valid()).toBe(false);
  });

  // In a saved request, 0 months can mean two things, and the end date decides: with an end, the
  // months are unknown and shown as "-"; without one, the contract is infinite or there is no
  // probation.
  it.each([
    ["Period:FLOAT=12\nEnd Date:QWORD=1709251200000000", "12 Months", "〈None〉"],
    ["Period:FLOAT=0\nEnd Date:QWORD=1709251200000000\nProb End:QWORD=1709251200000000", "-", "-"],
    ["Period:FLOAT=0", "〈Infinite〉", "〈None〉"],
  ])("that is saved as %s is shown as %s, and the probation as %s", async (text, period, probation) => {
    const { model, open } = tryForms(practice, onboardingRequestType, CWftCheckIn);
    // The words for the months are only shown in a form that can't be edited.
    await open(`[Contract]\nBegin date:QWORD=1700000000000000\nProbation:FLOAT=0\n${text}`, { editable: false });
    const { Period, Probation } = model.fields.Contract;
    expect([Period.text, Probation.text]).toEqual([period, probation]);
  });
});

it.each([
  [false, ""],
  [true, "实习"],
])("employee type 0 is only valid if the company has such a type: %s", async (hasType, text) => {
  // The type must be on the server before the lists are fetched in the next step.
  if (hasType) practice.server.company.userTypes.push({ id: 0, name: "实习" });
  await models().BatchRetriveList();
  const { model, open } = tryForms(practice, onboardingRequestType, CWftCheckIn);
  // The other required columns are left out, so that check() depends on the type alone.
  const form = await open("[Recruitment]\nType:DWORD=0\n!Branch=");
  const { Type } = model.fields.Recruitment;
  expect([Type.text, form.check()]).toEqual([text, hasType]);
});

// A draft without a name still counts as new, while a saved name shows that somebody has already
// worked on it. From level 1 on, the form belongs to an approver.
it.each([
  ["a new request", "", { isBlank: true }, "Enabled"],
  ["a draft to which only a file was uploaded", "", {}, "Enabled"],
  ["a draft that another client has saved", "Li", {}, "Disabled"],
  ["an approval step", "", { isBlank: true, level: 1 }, "Disabled"],
])("only new forms begin with the company's default: %s", async (_, name, options, expected) => {
  // The options are loaded for each row, so "Disabled" can't come from options that are simply
  // absent.
  await models().GetUserMgr().loadAdvancedOptions();
  const { model, open, exportColumns } = tryForms(practice, onboardingRequestType, CWftCheckIn);
  const { id } = requestStoreOf(practice.server.company).schemes.find(({ type }) => type === onboardingRequestType.id)!;
  const request = Object.assign(new CWorkFlow("7", new CConfig()), { nScheme: id });
  await open(exportColumns().replace("Name:STRING=", `Name:STRING=${name}`), { request, ...options });
  expect(model.fields.Recruitment["Enable NEI Wizard"].text).toBe(expected);
});

it("the form shows an error if the company's options can't be loaded", async () => {
  // The refusal must be set before begin(), because opening the form already asks for the options.
  practice.server.refusedCalls.add("GET /KVB/LCore/User/GetAdvOpt");
  const { form } = await begin();
  expect([form.state, practice.boxTexts[0]]).toEqual(["failed", expect.stringContaining("loading employee")]);
});

it("a new manager of a department reports to the manager above", async () => {
  const { Recruitment } = await begin();
  const { Department, "As Manager": isManager, "!Manager": manager } = Recruitment;
  const nameOf = (id: number) => models().GetUserMgr().GetUserNameById(id);
  Department.input("12");
  expect(manager.value).toBe(nameOf(12));
  // User 12 manages department 12. If the new employee takes over that post, the next manager up,
  // user 4, becomes the one to report to.
  isManager.input(true);
  expect(manager.value).toBe(nameOf(4));
  expect([Recruitment["Enable NEI Wizard"].text, Recruitment["Account Set"].text, Recruitment.Status.text]).toEqual([
    "Enabled",
    "〈None〉",
    "On duty",
  ]);
});

it("the first password is only in the message box, and nowhere in memory after that has closed", async () => {
  const shown: BoxContent[] = [];
  // Boxes are collected here instead of being drawn, so that the test can read the password.
  pageUi.showBox = (box) => shown.push(box);
  const written = vi.spyOn(console, "log");
  const { form, Recruitment, Contract } = await begin();
  Recruitment.Name.input("新人");
  Recruitment.Department.input("11");
  Contract["Begin date"].input("2024-03-15");
  const workflows = models().GetWorkFlowMgr();
  const scheme = models().GetWFSMgr().getCurrentScheme()!.nId;
  await workflows.CreateWorkFlow({ nWfsID: scheme });
  // The submission goes through the practice server, so the response holds a password that was
  // really generated.
  const result = await workflows.SubmitWorkFlow({ nWfID: workflows.GetCurWf().stId, cfgFormData: form.toTree() });
  expect(result.bOk).toBe(true);
  // the user has left the form before the response arrived
  form.close();
  onboardingRequestType.events!.OnAfterSubmit!(form as never);

  // splice also empties the list, so the test keeps the box only in this variable.
  const [box] = shown.splice(0);
  const person = [...practice.server.company.people.values()].at(-1)!;
  const { secret = "" } = box!;
  expect([box!.title, secret.length, box!.markup]).toEqual([
    "",
    8,
    `Employee Number: ${person.employeeNumber}\nInitial password: `,
  ]);
  expect(models().GetUserMgr().listUserChoices().at(-1)).toEqual([person.id, "新人", ` ${person.employeeNumber}`]);

  // Objects already visited are skipped; without this, references in a circle would never end.
  const seen = new Set<unknown>();
  const holds = (value: unknown): boolean => {
    if (typeof value === "string") return value.includes(secret);
    if (typeof value !== "object" || value === null || seen.has(value)) return false;
    seen.add(value);
    return Object.values(value).some(holds);
  };
  // The response is searched as text, and the calls of console.log are included because a password
  // in the log would also outlive the box.
  const places = [models(), form, workflows.GetSubmitReturnData().toIni(), written.mock.calls, pageUi];
  expect(places.map(holds)).toEqual(places.map(() => false));
  // check that `holds` finds the password where it is: otherwise the test above proves nothing
  expect([seen.size > 100, holds({ tree: [secret] })]).toEqual([true, true]);
});

describe("a checklist", () => {
  it("keeps texts from the desktop page, and shows items that only the scheme has", async () => {
    const { model, open } = tryForms(practice, offboardingRequestType, CWftCheckOut);
    // "at home" is free text where the checklist now has numbered answers, and Badge is a column
    // that checklistItems doesn't know.
    const form = await open("[IT]\nDevice:STRING=at home\nBadge:DWORD=2\nAccount:DWORD=0", { level: 1 });
    const { Device, Badge, Account } = model.fields.IT as Record<string, Field<unknown>>;
    expect([Device!.text, Device!.choices.map(({ text }) => text)]).toEqual([
      "at home",
      ["Done", "Not done", "Not needed", "at home"],
    ]);
    // An unknown item has its column name as its label, and 0 means that nobody has answered yet.
    expect([Badge!.label, Badge!.text, Account!.text]).toEqual(["Badge", "Not done", ""]);
    Badge!.input(1);
    Device!.input(3);
    const sent = form.toTree().ObtainSubkey("IT");
    // A chosen answer is sent as a number even though the scheme declares Device as text.
    expect([sent.ReadRawValue("", "Badge"), sent.ReadRawValue("", "Device")]).toEqual([1, 3]);
    Device!.input("at home");
    expect(form.toTree().ReadString("IT", "Device")).toBe("at home");
  });

  it.each([
    ["STRING=", "2024-03-01"],
    ["QWORD=0", ""],
  ])(
    "of HR starts with the proposed last working day if the scheme's column is an empty text: Effective Day:%s",
    async (column, day) => {
      const { model, open } = tryForms(practice, offboardingRequestType, CWftCheckOut);
      // The first opening only puts the proposed day into the model; the HR step opened next on
      // the same model takes it from there.
      await open("[Check Out]\nType:DWORD=3\nProposed LWD:QWORD=1709251200000000", { editable: false });
      const form = await open(`[HR]\nEffective Day:${column}`, { isBlank: true, level: 2 });
      expect((model.fields.HR["Effective Day"] as Field<string>).value).toBe(day);
      expect(form.check()).toBe(day !== "");
    },
  );
});

it("an exit interview offers the company's reasons, and clears a saved reason that isn't offered any more", async () => {
  const { model, open } = tryForms(practice, offboardingRequestType, CWftCheckOut);
  const form = await open("[Exit Interview]\nReason:STRING=旧\nRemarks:STRING=", { level: 2 });
  const { Reason } = model.fields["Exit Interview"];
  // The practice company offers three reasons. The old one isn't among them, so the required field
  // is empty and the form is not valid.
  expect([Reason.choices.length, Reason.value, form.check()]).toEqual([3, "", false]);
});
