/** After choosing another employee, a request never shows details of the previous one. */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { models } from "../../../src/app/models.ts";
import type { Field } from "../../../src/workflow/forms/field.ts";
import { lines, type Practice, startPractice, tryForms } from "../for-tests/start-practice.ts";
import { CWftRenewOrStop, contractRenewalOrEndRequestType } from "./contract.ts";
import { CWftFire, dismissalRequestType } from "./dismissal.ts";
import { CWftHireOrFire, probationRequestType } from "./probation.ts";
import { CWftTransfer, transferRequestType } from "./transfer.ts";

let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});

/**
 * The last column is the nExportFor that the precursor query has for an employee other than the
 * current user. Transfer has 0, which stays 0 whoever is chosen.
 */
const types: [name: string, type: { id: number }, model: new () => object, exportFor: number][] = [
  ["contract", contractRenewalOrEndRequestType, CWftRenewOrStop, 3],
  ["probation", probationRequestType, CWftHireOrFire, 3],
  ["dismissal", dismissalRequestType, CWftFire, 3],
  ["transfer", transferRequestType, CWftTransfer, 0],
];

/**
 * Opens a blank request and returns a function that reads the lines it would send at that moment.
 * The cast is enough for all four models because the tests that use this helper generically touch
 * just the Employee section.
 */
async function begin([, type, Model]: (typeof types)[number]) {
  const { model, open, exportColumns } = tryForms(practice, type, Model as typeof CWftFire);
  const form = await open(exportColumns(), { isBlank: true });
  return { form, employee: model.fields.Employee, sent: () => lines(form.toTree()) };
}

/** Holds back loaded users until the returned function is called with their id. */
function holdResponses(): (id: number) => void {
  const users = models().GetUserMgr();
  // Taken before the spy is installed; afterwards loadUser is the mock, which would call itself.
  const load = users.loadUser;
  const heldResponses = new Map<number, () => void>();
  vi.spyOn(users, "loadUser").mockImplementation(async (id) => {
    // The resolver is stored as soon as loadUser is called, and the real load begins once it is
    // released. A second request for the same id would replace the first resolver.
    await new Promise<void>((go) => heldResponses.set(Number(id), go));
    return load(id);
  });
  // Throws if that user hasn't been requested yet, so a test must choose the employee before
  // releasing.
  return (id) => heldResponses.get(id)!();
}

describe.each(types)("the %s request", (...type) => {
  it("ignores a late response about the previous employee", async () => {
    // The reference form chooses 12 directly and never sees 5. It has to finish loading before
    // holdResponses, or it would wait for a release as well.
    const expected = await begin(type);
    const empty = expected.sent();
    expected.employee.UID.input(12);
    await expected.form.isReadyToSave();

    const { form, employee, sent } = await begin(type);
    const release = holdResponses();
    employee.UID.input(5);
    employee.UID.input(12);
    const withoutDetails = sent();
    // Before any answer arrives, the two lines that differ from a blank form are the employee's id
    // and name.
    expect(withoutDetails.filter((line) => !empty.includes(line)).length).toBe(2);
    release(12);
    await vi.waitFor(() => expect(sent()).toEqual(expected.sent()));
    // The answer for 5 arrives after 12 is already shown, and must change nothing.
    release(5);
    await form.isReadyToSave();
    expect(sent()).toEqual(expected.sent());
    // Guards against a pass in which no details were loaded at all and both forms stayed equally
    // empty.
    expect(sent()).not.toEqual(withoutDetails);
  });

  it("shows the current manager if the list of users still has the department before a transfer", async () => {
    const [expected, afterTransfer] = [await begin(type), await begin(type)];
    expected.employee.UID.input(12);
    await expected.form.isReadyToSave();
    // The entry in the list is changed after the reference form has loaded, so the reference holds
    // the current manager. The second form must reach the same lines despite the outdated entry.
    models().GetUserMgr().GetUserEntityById(12)!.stDepartment = "141";
    afterTransfer.employee.UID.input(12);
    await afterTransfer.form.isReadyToSave();
    expect(afterTransfer.sent()).toEqual(expected.sent());
  });

  it("has empty details if the employee can't be loaded, and offers only the new employee's requests", async () => {
    const { form, employee, sent } = await begin(type);
    const empty = sent();
    employee.UID.input(5);
    await form.isReadyToSave();
    // Gives the request about employee 5 a precursor, which must not survive the change to 12.
    employee.Precursor.preset("727415193600000001");
    practice.server.refusedCalls.add("POST /KVB/LCore/User/Get");
    employee.UID.input(12);
    await form.isReadyToSave();
    expect(sent().filter((line) => !empty.includes(line))).toEqual(["UID:DWORD=12", expect.stringContaining("林浩")]);
    // value, readOnly and choices are copies from this moment, while query is the live object that
    // the last expectation reads again.
    const { query, value, readOnly, choices } = employee.Precursor;
    // "0" means no precursor, and readOnly is false again so that one of the new employee's
    // requests can be chosen.
    expect([query.nTarget, query.nExportFor, value, readOnly, choices]).toEqual([12, type[3], "0", false, []]);
    expect(practice.boxTexts.length).toBe(1);
    employee.UID.input(3);
    // Employee 3 is the current user, so 3 && 4 gives 4, while transfer's 0 && 4 stays 0. Nothing
    // is awaited: the query changes with the choice, not with the loaded record.
    expect(query.nExportFor).toBe(type[3] && 4);
  });
});

it.each([
  ["contract", contractRenewalOrEndRequestType, CWftRenewOrStop, "Contract", "Employer", "12"],
  ["dismissal", dismissalRequestType, CWftFire, "Employee", "!HireDate", "2020-01-01"],
] as const)("a %s draft without details loads them when it is opened, and keeps what was typed", async (...row) => {
  const [, type, Model, section, key, typed] = row;
  const forms = () => tryForms<CWftFire>(practice, type, Model as never);
  const { model, open, exportColumns } = forms();
  const form = await open(exportColumns(), { isBlank: true });
  // With the user call refused, the draft is saved with an employee but without details.
  practice.server.refusedCalls.add("POST /KVB/LCore/User/Get");
  model.fields.Employee.UID.input(12);
  await form.isReadyToSave();
  (form.fields[section]![key] as Field).input(typed);
  practice.server.refusedCalls.clear();
  // The draft is opened from its saved text in a new set of forms, now that the server answers
  // again.
  const draft = await forms().open(form.toTree().toIni());
  const { "!JobPosition": position, "!Dpt": department } = draft.fields.Employee as CWftFire["fields"]["Employee"];
  // Position and department were empty and get loaded, while the typed value is kept, although the
  // employee's record has a value for that field too.
  expect([position.text, department.text, (draft.fields[section]![key] as Field).value]).toEqual([
    "部门经理 [M02]",
    "研发部",
    typed,
  ]);
});

it("a contract requires the employee type if the employee has none", async () => {
  practice.server.company.people.get(5)!.userTypeId = 0;
  const { form, employee } = await begin(types[0]!);
  employee.UID.input(5);
  await form.isReadyToSave();
  const { "!Type": currentType } = form.fields.Employee as CWftRenewOrStop["fields"]["Employee"];
  const { Type, Number: number, Employer } = form.fields.Contract as CWftRenewOrStop["fields"]["Contract"];
  // The contract number is required as well. Filling it leaves the two employee types as the
  // reason why the check fails.
  number.input("C1");
  expect([currentType.text, Type.text, Employer.text === "", form.check()]).toEqual(["", "", false, false]);
  currentType.input(1);
  // The current type and the contract's type are separate required fields: filling the first
  // doesn't fill the second, and the failed check moves the focus there.
  expect([form.check(), form.focused]).toEqual([false, Type]);
  Type.input(1);
  expect(form.check()).toBe(true);
});

it("a department that is saved as a path is shown without its branch", async () => {
  const { model, open } = tryForms(practice, dismissalRequestType, CWftFire);
  // The double backslash stands for one, so the saved department is HQ\Sales. Without the branch
  // HQ, "Sales" remains.
  const employee = "[Employee]\nUID:DWORD=1\n!Branch:STRING=HQ\n!Dpt:STRING=HQ\\Sales";
  await open(employee, { editable: false });
  expect(model.fields.Employee["!Dpt"].text).toBe("Sales");
});
