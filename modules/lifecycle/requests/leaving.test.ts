/** Resignation and retirement show the current user's details, and keep saved ones. */
import { beforeEach, expect, it } from "vitest";
import { CConfig } from "#records";
import { models } from "../../../src/app/models.ts";
import { findRequestsToLink } from "../../../src/workflow/forms/request-picker.ts";
import { lines, type Practice, startPractice, tryForms } from "../for-tests/start-practice.ts";
import { CWftResign, CWftRetire, resignationRequestType, retirementRequestType } from "./leaving.ts";

let practice: Practice;
beforeEach(async () => {
  // User 1 is logged in, and these requests take their details from that user.
  practice = await startPractice(1);
});

it("a new request shows the current user's details, also if another user is loaded meanwhile", async () => {
  const { model, open, exportColumns } = tryForms(practice, retirementRequestType, CWftRetire);
  // Not awaited yet, so that user 12 is loaded while the form is still opening. A form that relied
  // on the user manager's current record could then show the wrong person.
  const opening = open(exportColumns(), { isBlank: true });
  await Promise.all([opening, models().GetUserMgr().loadUser(12)]);
  const { Employee } = model.fields;
  const shown = Object.values(Employee).map(({ text }) => text);
  // The texts come in the order in which the fields are declared, so reordering those fields
  // changes this list.
  expect(shown.slice(0, 10)).toEqual([
    "〈None〉",
    "林悦",
    "销售代表 [S01]",
    "恒远精密",
    "恒远精密\\销售部",
    "合同工",
    "2021-03-01",
    "苏州",
    "陈悦",
    "On duty",
  ]);
  expect([Employee.Precursor.query.nTarget, Employee.Precursor.query.nExportFor]).toEqual([1, 4]);
  const sent = (await opening).toTree().ObtainSubkey("Employee");
  // The type is shown as text but sent as its number.
  expect([sent.ReadDWord("", "!Type"), sent.ReadBool("", "Early retirement")]).toEqual([2, false]);
});

/**
 * Covers three cases: name and status have saved texts, the department is saved as an empty text,
 * and the employee type has no line at all.
 */
const legacyRequest = `[Employee]
  Precursor:QWORD=0
  Reason:STRING=the sea
  ~~UseNameSaveRawValue:STRING=Name then
  ~~DptSaveRawValue:STRING=
  ~~StatusSaveRawValue:STRING=Part-time`;

// An editable form fills the empty department and the absent type from the current user, but keeps
// the saved name and status. A read-only form loads no user, so both gaps stay empty and no status
// number is in its tree.
it.each([
  [true, ["Name then", "恒远精密\\销售部", "Part-time", "合同工"], 1],
  [false, ["Name then", "", "Part-time", ""], undefined],
])("saved texts aren't replaced by current ones; editable: %s", async (editable, expected, status) => {
  const { model, open } = tryForms(practice, resignationRequestType, CWftResign);
  const form = await open(legacyRequest, { editable });
  const { "!Employee": name, "!Dpt": department, "!Status": state, "!Type": type } = model.fields.Employee;
  expect([name, department, state, type].map(({ text }) => text)).toEqual(expected);
  expect(form.toTree().ReadRawValue("Employee", "!Status")).toBe(status);
});

// These are the two calls that opening an editable form depends on: the user first, then that
// user's department. The empty tree means that a half-loaded form has nothing to send.
it.each(["POST /KVB/LCore/User/Get", "POST /KVB/LCore/Group/Get"])(
  "if %s fails, the form shows an error and can't overwrite the saved request",
  async (call) => {
    practice.server.refusedCalls.add(call);
    const { open } = tryForms(practice, resignationRequestType, CWftResign);
    const form = await open(legacyRequest);
    expect([form.state, await form.isReadyToSave(), form.toTree().IsEmpty()]).toEqual(["failed", false, true]);
  },
);

it("a request that renews another one gets the same precursor", async () => {
  const { model, open, exportColumns } = tryForms(practice, resignationRequestType, CWftResign);
  const form = await open(exportColumns(), { isBlank: true });
  const requestWithPrecursor = (id: string) => {
    const cfgModelForm = new CConfig();
    // The id is a string because a number can't hold it exactly: 727415193600000001 is above 2^53.
    cfgModelForm.WriteQWord("Employee", "Precursor", id);
    return { nModelWfeId: "9", cfgModelForm };
  };
  const renew = resignationRequestType.prepareSuccessor as (form: object, from: object) => void;
  const { Precursor } = model.fields.Employee;
  // "0" means that the old request had no precursor. The picker stays open for a choice, and just
  // the renewed request 9 is linked.
  renew(form, requestWithPrecursor("0"));
  // the renewed request is always linked, so that it can't be renewed twice
  expect([Precursor.value, Precursor.readOnly, findRequestsToLink(form.requestPickers)]).toEqual(["0", false, ["9"]]);
  // A real precursor is taken over and locked, and both requests are linked, the renewed one
  // first.
  renew(form, requestWithPrecursor("727415193600000001"));
  expect([Precursor.value, Precursor.readOnly, findRequestsToLink(form.requestPickers)]).toEqual([
    "727415193600000001",
    true,
    ["9", "727415193600000001"],
  ]);
  expect(lines(form.toTree())).toContain("Precursor:QWORD=727415193600000001");
});
