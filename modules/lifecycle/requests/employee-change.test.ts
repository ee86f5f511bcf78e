/** Whatever the server does, no request names one person and describes another. */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { models } from "../../../src/app/models.ts";
import type { Field } from "../../../src/workflow/forms/field.ts";
import { lines, type Practice, startPractice, tryForms } from "../for-tests/start-practice.ts";
import { CWftRenewOrStop, contract } from "./contract.ts";
import { CWftFire, dismissal } from "./dismissal.ts";
import { CWftHireOrFire, probation } from "./probation.ts";
import { CWftTransfer, transfer } from "./transfer.ts";

let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});

const types: [name: string, type: { id: number }, model: new () => object, exportFor: number][] = [
  ["contract", contract, CWftRenewOrStop, 3],
  ["probation", probation, CWftHireOrFire, 3],
  ["dismissal", dismissal, CWftFire, 3],
  ["transfer", transfer, CWftTransfer, 0],
];

async function begin([, type, Model]: (typeof types)[number]) {
  const { model, open, columns } = tryForms(practice, type, Model as typeof CWftFire);
  const form = await open(columns(), { isBlank: true });
  return { form, employee: model.fields.Employee, sent: () => lines(form.export()) };
}

/** Answers wait until they are let go. */
function holdAnswers(): (id: number) => void {
  const users = models().GetUserMgr();
  const load = users.GetUserById;
  const held = new Map<number, () => void>();
  vi.spyOn(users, "GetUserById").mockImplementation(async (id) => {
    await new Promise<void>((go) => held.set(Number(id), go));
    return load(id);
  });
  return (id) => held.get(id)!();
}

describe.each(types)("the %s request", (...type) => {
  it("takes only the newest employee's answer, in whatever order they come", async () => {
    const alone = await begin(type);
    const empty = alone.sent();
    alone.employee.UID.input(12);
    await alone.form.isReadyToSave();

    const { form, employee, sent } = await begin(type);
    const release = holdAnswers();
    employee.UID.input(5);
    employee.UID.input(12);
    const named = sent();
    expect(named.filter((line) => !empty.includes(line)).length).toBe(2);
    release(12);
    await vi.waitFor(() => expect(sent()).toEqual(alone.sent()));
    release(5);
    await form.isReadyToSave();
    expect(sent()).toEqual(alone.sent());
    expect(sent()).not.toEqual(named);
  });

  it("describes nobody after a failure, and offers the new employee's requests alone", async () => {
    const { form, employee, sent } = await begin(type);
    const empty = sent();
    employee.UID.input(5);
    await form.isReadyToSave();
    employee.Precursor.preset("727415193600000001");
    practice.server.refused.add("POST /KVB/LCore/User/Get");
    employee.UID.input(12);
    await form.isReadyToSave();
    expect(sent().filter((line) => !empty.includes(line))).toEqual(["UID:DWORD=12", expect.stringContaining("林浩")]);
    const { query, value, readOnly, choices } = employee.Precursor;
    expect([query.nTarget, query.nExportFor, value, readOnly, choices]).toEqual([12, type[3], "0", false, []]);
    expect(practice.boxes.length).toBe(1);
    employee.UID.input(3);
    expect(query.nExportFor).toBe(type[3] && 4);
  });
});

it.each([
  ["contract", contract, CWftRenewOrStop, "Contract", "Employer", "12"],
  ["dismissal", dismissal, CWftFire, "Employee", "!HireDate", "2020-01-01"],
] as const)("a %s draft of somebody who was not known asks again, whatever was typed", async (...row) => {
  const [, type, Model, section, key, typed] = row;
  const forms = () => tryForms<CWftFire>(practice, type, Model as never);
  const { model, open, columns } = forms();
  const form = await open(columns(), { isBlank: true });
  practice.server.refused.add("POST /KVB/LCore/User/Get");
  model.fields.Employee.UID.input(12);
  await form.isReadyToSave();
  (form.fields[section]![key] as Field).input(typed);
  practice.server.refused.clear();
  const draft = await forms().open(form.export().SaveIni());
  const { "!JobPosition": position, "!Dpt": department } = draft.fields.Employee as CWftFire["fields"]["Employee"];
  expect([position.text, department.text, (draft.fields[section]![key] as Field).value]).toEqual([
    "部门经理 [M02]",
    "研发部",
    typed,
  ]);
});

it("a contract asks for the type of an employee who has none", async () => {
  practice.server.company.people.get(5)!.type = 0;
  const { form, employee } = await begin(types[0]!);
  employee.UID.input(5);
  await form.isReadyToSave();
  const { "!Type": present } = form.fields.Employee as CWftRenewOrStop["fields"]["Employee"];
  const { Type, Number: number, Employer } = form.fields.Contract as CWftRenewOrStop["fields"]["Contract"];
  number.input("C1");
  expect([present.text, Type.text, Employer.text === "", form.check()]).toEqual(["", "", false, false]);
  present.input(1);
  expect([form.check(), form.focused]).toEqual([false, Type]);
  Type.input(1);
  expect(form.check()).toBe(true);
});

it("a department that another client has stored with its branch shows below that", async () => {
  const { model, open } = tryForms(practice, dismissal, CWftFire);
  const employee = "[Employee]\nUID:DWORD=1\n!Branch:STRING=HQ\n!Dpt:STRING=HQ\\Sales";
  await open(employee, { editable: false });
  expect(model.fields.Employee["!Dpt"].text).toBe("Sales");
});
