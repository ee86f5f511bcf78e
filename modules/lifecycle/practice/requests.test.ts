/** Effects of approved requests on the practice server, and the contract data that the client reads. */
import { beforeEach, describe, expect, it } from "vitest";
import { CConfig } from "#records";
import { RequestState, requestStoreOf } from "../../../server/requests.ts";
import { skipPush, todoStoreOf } from "../../../server/todos.ts";
import { makeTree, type ValueTree } from "../../../server/trees.ts";
import { CHREMUserExtMgr, CUserExt } from "../extensions.ts";
import { type Practice, startPractice } from "../for-tests/start-practice.ts";

let practice: Practice;
// Each test changes people and requests, so each one gets a new practice server.
beforeEach(async () => {
  practice = await startPractice();
});

/**
 * A function, because the server is replaced before each test and doesn't exist yet when the tests
 * are defined.
 */
const serverRequests = () => requestStoreOf(practice.server.company);
/**
 * The scheme's checks and effects run here as well, so the call throws if the server refuses the
 * request. The applicant is HR unless another id is given.
 */
function addApproved(type: number, form: ValueTree, applicantId = 3) {
  const scheme = serverRequests().schemes.find((one) => one.type === type)!;
  return serverRequests().addSampleRequest({ scheme, applicantId, state: RequestState.approved, daysAgo: 0, form });
}
/**
 * Returns the ids of the employees whom HR's to-dos of this type are about.
 */
const todos = (type: number) =>
  todoStoreOf(practice.server.company)
    .listTodosOf(practice.server.company.people.get(3)!)
    .filter((todo) => todo.type === type)
    .map(({ targetId }) => targetId);

describe("the server refuses a request", () => {
  // Person 5 is not on probation, and 17 is. The id 0 belongs to nobody. Nobody may apply for a
  // check-out, not even HR, and the number 10005 belongs to an employee who hasn't left.
  it.each([
    [66307, { Employee: { UID: 5 } }, "err.hr.em.wf.probation.user_status"],
    [66311, { Employee: { UID: 17 } }, "err.hr.em.wf.fire.user_status"],
    [66308, { Employee: { UID: 0 } }, "err.basic.user.not_exist"],
    [66309, { Employee: { UID: 0 } }, "err.basic.user.not_exist"],
    [66306, {}, "err.wfe.may_not_apply"],
    [66305, { Recruitment: { Name: "Nova", Number: "10005" } }, "err.hr.em.wf.checkin.user_status"],
  ])("of type %i with the values %j: %s", (type, form, errorId) => {
    // The comparison covers the error id and ignores the other properties of the refusal.
    expect(() => addApproved(type, form)).toThrow(expect.objectContaining({ errorId }));
  });
});

it("a check-in that was sent back and is submitted again creates no second employee", () => {
  const { people } = practice.server.company;
  const scheme = serverRequests().schemes.find((one) => one.type === 66305)!;
  const [hr, approver] = [3, 4].map((id) => ({ user: people.get(id)!, push: skipPush }));
  const form = { Recruitment: { Name: "Nova", Department: "12", Site: 1, Type: 1 }, Contract: { Number: "C7" } };
  const { submitted: state } = RequestState;
  // The state "submitted" makes the scheme create the employee at once, so the count on the next
  // line already includes the new person.
  const request = serverRequests().addSampleRequest({ scheme, applicantId: 3, state, daysAgo: 0, form });
  const [count, employeeId] = [people.size, request.targetId];
  serverRequests().sendBack(approver!, request.id, "which site?");
  // Sends the same form again. The expected single contract "C7" shows that the second submission
  // replaced the first one's row.
  serverRequests().submitRequest(hr!, request.id, request.form);
  const contracts = new CUserExt({ cfgExt: people.get(employeeId)!.sections, cfgPermInfo: new CConfig() }).gCtList;
  expect([people.size, request.targetId, contracts.map((one) => one.Number)]).toEqual([count, employeeId, ["C7"]]);
});

it("HR has a to-do for each contract or probation that ends soon, until the request about it is approved", () => {
  // The sample data alone causes these two reminders: probation for 17 and contract for 5.
  expect([todos(66307), todos(66308)]).toEqual([[17], [5]]);
  addApproved(66307, { Employee: { UID: 17, Status: 1 }, Suggestion: { Positive: true } });
  // The new contract becomes the last row. Its end lies beyond the 30 days, so the reminder goes
  // away.
  addApproved(66308, { Employee: { UID: 5 }, Suggestion: { Renew: true }, Contract: { Number: "C9", Period: 12 } });
  const { people } = practice.server.company;
  expect([todos(66307), todos(66308), people.get(17)!.status]).toEqual([[], [], 1]);
  const contracts = new CUserExt({ cfgExt: people.get(5)!.sections, cfgPermInfo: new CConfig() }).gCtList;
  // The row keys have two digits and follow the order of storage, with the sample contract first.
  expect(contracts.map((one) => [one.stSeq, one.Number, one.Period])).toEqual([
    ["00", "HT-10005", 36],
    ["01", "C9", 12],
  ]);
});

// Each row holds the request type, the applicant, the form, the expected exit type and the final
// status. Person 1 is the one who leaves in all of them. The first two apply for themselves, and
// HR applies in the others.
it.each([
  [66310, 1, { Employee: { Reason: "x" } }, 2, 8],
  [66312, 1, { Employee: { Reason: "x" } }, 4, 6],
  [66311, 3, { Employee: { UID: 1 } }, 1, 8],
  [66308, 3, { Employee: { UID: 1 }, Suggestion: { Renew: false } }, 3, 8],
])(
  "an approved request of type %i creates a check-out, and an employee who has left can be checked in again",
  (type, applicant, form, exit, status) => {
    const { company } = practice.server;
    const leaver = company.people.get(1)!;
    addApproved(type, form, applicant);
    // The approval above has already created the check-out, and HR finds it among its own
    // requests.
    const [checkOut] = serverRequests().listRequests(company.people.get(3)!, { nExportFor: 0, nWfType: 66306 });
    const section = checkOut!.form.ObtainSubkey("Check Out");
    expect([section.ReadDWord("", "Type"), section.ReadString("", "Name"), checkOut!.targetId]).toEqual([
      exit,
      "林悦",
      1,
    ]);
    const hr = { user: company.people.get(3)!, push: skipPush };
    // The created check-out still waits for HR to submit it. Before that, no approver can decide
    // on it.
    serverRequests().submitRequest(hr, checkOut!.id, checkOut!.form);
    // The order matters: user 4 decides the first step and HR the second.
    for (const id of [4, 3]) {
      const acting = { user: company.people.get(id)!, push: skipPush };
      // The empty form has no "HR" section, so the exit date falls back to today and the exit
      // takes effect within the test.
      const decision = { comments: "no", form: new CConfig() };
      // The refused rejection must leave the step open, or the approval on the next line would
      // fail.
      expect(() => serverRequests().decideRequest(acting, checkOut!.id, { ...decision, result: 1 })).toThrow();
      serverRequests().decideRequest(acting, checkOut!.id, { ...decision, result: 0 });
    }
    // The row "00" is the employee's first exit.
    expect([leaver.status, leaver.sections.ReadDWord("#user.hr.exitinfo.\\00", "Type")]).toEqual([status, exit]);
    // A retired employee has status 6 and can't be checked in by the former number.
    if (status !== 8) return;
    addApproved(66305, {
      Recruitment: { Name: "林悦", Number: leaver.employeeNumber, Department: "12", Site: 1, Type: 1 },
    });
    // The form names neither a status nor a probation, so the status is 0. The filled digest shows
    // that the login works again.
    expect([leaver.status, leaver.departmentId, leaver.account!.passwordDigest === ""]).toEqual([0, "12", false]);
  },
);

it("the client reads a user's contracts, and writes only columns that are set", () => {
  const users = new CHREMUserExtMgr();
  // Each call also selects the extension it creates, and the lines below go on with the one from
  // the last call.
  const read = (tree: ValueTree) =>
    users.selectExtension({ cfgExt: makeTree(tree), cfgPermInfo: new CConfig() }).GetLastContractEndDate();
  expect([users.getSelectedExtension(), read({})]).toEqual([undefined, undefined]);
  // Microseconds since 1970: 1609372800 seconds is midnight UTC on 2020-12-31.
  const ended = { "End Date": 1609372800000000n };
  // The last contract decides even if it has no end date. The end of an earlier contract isn't
  // used instead.
  expect(read({ "#user.hr.contractinfo.": { "00": ended, "01": { Number: "2" } } })).toBe("");
  expect(read({ "#user.hr.contractinfo.": { "00": { Number: "1" }, "01": ended } })).toBe("2020-12-31");
  const written = new CConfig();
  // This is row "00" of the last tree read, which had nothing but a number.
  const [contract] = users.getSelectedExtension()!.gCtList;
  // "-" marks a length that isn't a number of months, so "Period" must be missing from the names
  // below, while "Probation" is written.
  Object.assign(contract!, { Period: "-", Probation: 3 });
  users.getSelectedExtension()!.Export({ cfgExt: written, cfgPermInfo: new CConfig() });
  const names = written.ObtainSubkey("#user.hr.contractinfo.\\00").listValueNames(false);
  // Unset end dates and an unset WfID are left out as well, but empty texts such as "Remarks" are
  // written.
  expect(names.map(({ stValue }) => stValue)).toEqual([
    "Number",
    "Type",
    "Begin date",
    "Probation",
    "Employer",
    "Employer Path",
    "Remarks",
  ]);
});
