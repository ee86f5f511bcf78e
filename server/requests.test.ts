/*
 * Exercises the request store from creating a draft to approval, rejection, sending back and
 * removal, mostly through a leave scheme with two approval steps. Before each test a new company,
 * its store and the scheme are set up, and the helpers act as a person given by id. Person 1
 * applies, person 2 decides step 0 and person 3 decides step 1. Many tests repeat a call as a
 * client does after a lost response, and check that this neither fails nor changes the request
 * twice.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { CConfig } from "../src/core/config.ts";
import { type Company, makeCompany, type Person } from "./company.ts";
import { writeRequest } from "./request-record.ts";
import { type CallContext, RequestState, type RequestStore, requestStoreOf } from "./requests.ts";
import type { Scheme } from "./schemes.ts";
import { skipPush } from "./todos.ts";
import { makeColumnTree, makeTree } from "./trees.ts";

let company: Company;
let requests: RequestStore;
let leave: Scheme;
/**
 * Shared by the tests of this file, so `beforeEach` has to reset its calls.
 */
const onApproved = vi.fn();
const person = (id: number): Person => company.people.get(id)!;
const as = (id: number): CallContext => ({ user: person(id), push: skipPush });
/**
 * Belongs to step 0. A decision on the second step must override `step`, or it is refused as
 * already decided.
 */
const yes = { result: 0, step: 0, comments: "", form: new CConfig() };
/**
 * A rejection without comments would be refused.
 */
const no = { ...yes, result: 1, comments: "too long" };
const form = (days: number) => makeTree({ "Leave Info": { Employee: 5, Days: days } }, leave.columns);

beforeEach(() => {
  onApproved.mockReset();
  company = makeCompany("test");
  requests = requestStoreOf(company);
  leave = requests.addScheme({
    name: "Leave",
    type: 66579,
    options: { "Present Type": ["home"] },
    columns: { "Leave Info": { Employee: "dword", Days: "double" } },
    // The form names employee 5, so the target differs from the applicant, person 1.
    targetIdOf: (sent) => sent.ReadDWord("Leave Info", "Employee"),
    makeSummaryValues: ({ form: sent }) => [sent.ReadDouble("Leave Info", "Days"), "a, b"],
    steps: [{ approverCode: "U,2" }, { approverCode: "U,3", fields: { "HR Confirm": { Remarks: "text" } } }],
    onApproved,
  });
});

/**
 * Leaves the request at step 0, where it waits for person 2.
 */
function submitted(days = 1): string {
  const { id } = requests.createRequest(as(1), leave.id);
  requests.submitRequest(as(1), id, form(days));
  return id;
}

/** Returns the values from which the client makes a request's summary for lists. */
const infoOf = (id: string) => writeRequest(requests.findRequest(id, person(1)), person(1)).ReadString("", "ExtInfo");

it("calls `onApproved` once, when the last step is approved", () => {
  const id = submitted(2);
  requests.decideRequest(as(2), id, yes);
  expect(onApproved).not.toHaveBeenCalled();
  requests.decideRequest(as(3), id, { ...yes, step: 1 });
  // The request is already approved, so this counts as a repeated decision and returns before
  // `onApproved` could run again.
  requests.decideRequest(as(3), id, { ...yes, step: 1 });
  expect(onApproved.mock.calls.map(([request]) => [request.id, request.targetId])).toEqual([[id, 5]]);
  // The text that contains a comma is quoted, so it stays one value.
  expect(infoOf(id)).toBe('2,"a, b"');
});

it("a draft has no summary for lists", () => {
  expect(infoOf(requests.createRequest(as(1), leave.id).id)).toBe("");
});

describe("repeating a call with the same data", () => {
  it("succeeds for a submission, a decision and a removal", () => {
    const [precursor, id] = [submitted(), requests.createRequest(as(1), leave.id).id];
    requests.linkPrecursor(as(1), precursor, id);
    requests.submitRequest(as(1), id, form(1));
    // The successor is submitted by now. The call passes only because the link exists already; a
    // new link would need a draft.
    expect(() => requests.linkPrecursor(as(1), precursor, id)).not.toThrow();
    expect(() => requests.submitRequest(as(1), id, form(1))).not.toThrow();
    // Two days instead of one make this a different form, so it is handled as a new submission and
    // refused.
    expect(() => requests.submitRequest(as(1), id, form(2))).toThrow(
      expect.objectContaining({ errorId: "err.wfe.already_submitted" }),
    );
    requests.decideRequest(as(2), id, no);
    expect(() => requests.decideRequest(as(2), id, no)).not.toThrow();
    expect(() => requests.decideRequest(as(2), id, yes)).toThrow(
      expect.objectContaining({ errorId: "err.wfe.already_decided" }),
    );
    // Equal to the last decision except for the person, which is enough to make it no repetition.
    expect(() => requests.decideRequest(as(3), id, no)).toThrow(
      expect.objectContaining({ errorId: "err.wfe.already_decided" }),
    );
    // Neither the repeated nor the refused decisions were recorded.
    expect(requests.findRequest(id, person(1)).decisions).toHaveLength(1);

    const draft = requests.createRequest(as(1), leave.id).id;
    requests.removeRequest(as(1), draft);
    expect(() => requests.removeRequest(as(1), draft)).not.toThrow();
    // Only the applicant who removed the request may repeat the removal. For others it doesn't
    // exist.
    expect(() => requests.removeRequest(as(2), draft)).toThrow(
      expect.objectContaining({ errorId: "err.wfe.not_exist" }),
    );
  });
});

describe("a request that was sent back", () => {
  it("can be submitted again without a change, and needs a new decision", () => {
    const id = submitted();
    const request = requests.findRequest(id, person(1));
    requests.decideRequest(as(2), id, yes);
    requests.sendBack(as(3), id, "please do again");
    // The one to-do left for the applicant is the one to submit again.
    expect([request.state, requests.todoStore.listTodosOf(person(1))]).toEqual([
      RequestState.preparing,
      [expect.objectContaining({ ownerId: 1 })],
    ]);
    // The form equals the submitted one, but the state is `preparing`, so this is a real
    // submission and not a repetition.
    requests.submitRequest(as(1), id, form(1));
    requests.decideRequest(as(2), id, yes);
    // the client repeats the decision, because the response got lost
    requests.decideRequest(as(2), id, yes);
    // The three decisions are the first approval, the sending back and the second approval. The
    // repeated one adds nothing, and step 1 is still open.
    expect([request.state, request.step, request.decisions.length]).toEqual([RequestState.submitted, 1, 3]);
  });

  it("doesn't take a decision for a repeated one if somebody else has decided on the step since", () => {
    const id = submitted();
    // Trustees are looked up when a step is entered. The request is at step 0 already, so person 5
    // becomes its trustee only when it is sent back there.
    requests.trusteeIdByApprover.set(2, 5);
    requests.decideRequest(as(2), id, yes);
    requests.sendBack(as(3), id, "please do again", 0);
    requests.decideRequest(as(5), id, no);
    // Person 2 did send this decision before, but the latest one on step 0 is now the rejection by
    // person 5.
    expect(() => requests.decideRequest(as(2), id, yes)).toThrow(
      expect.objectContaining({ errorId: "err.wfe.already_decided" }),
    );
  });
});

it("links a precursor again after its successor was rejected, but not before", () => {
  const [precursor, rejected] = [submitted(), requests.createRequest(as(1), leave.id).id];
  requests.linkPrecursor(as(1), precursor, rejected);
  const again = requests.createRequest(as(1), leave.id).id;
  // The linked successor is still a draft, and only a rejected or revoked one may be replaced.
  expect(() => requests.linkPrecursor(as(1), precursor, again)).toThrow(
    expect.objectContaining({ errorId: "err.wfe.already_cited" }),
  );
  requests.submitRequest(as(1), rejected, form(1));
  requests.decideRequest(as(2), rejected, no);
  requests.linkPrecursor(as(1), precursor, again);
  expect(requests.findRequest(precursor, person(1)).successorId).toBe(again);
});

it("links only precursors that the user may read, and only to a draft of the user", () => {
  const [own, foreign] = [requests.createRequest(as(1), leave.id).id, requests.createRequest(as(6), leave.id).id];
  // The precursor is a draft of person 6, which person 1 can't read.
  expect(() => requests.linkPrecursor(as(1), foreign, own)).toThrow(
    expect.objectContaining({ errorId: "err.wfe.not_exist" }),
  );
  const sent = submitted();
  // Person 2 may read the precursor as its approver, but not the draft of person 1.
  expect(() => requests.linkPrecursor(as(2), sent, own)).toThrow(
    expect.objectContaining({ errorId: "err.wfe.not_exist" }),
  );
  // Here the order is reversed: the successor would be a request that is already submitted.
  expect(() => requests.linkPrecursor(as(1), own, sent)).toThrow(
    expect.objectContaining({ errorId: "err.wfe.already_submitted" }),
  );
});

it("releases a precursor only if it is linked to a draft of the user", () => {
  const [precursor, own] = [submitted(), requests.createRequest(as(1), leave.id).id];
  requests.linkPrecursor(as(1), precursor, own);
  // the approver may read the precursor
  expect(() => requests.linkPrecursor(as(2), precursor, "0")).toThrow(
    expect.objectContaining({ errorId: "err.wfe.not_exist" }),
  );
  // the client repeats the call if the response got lost
  for (let count = 0; count < 2; count += 1) requests.linkPrecursor(as(1), precursor, "0");
  expect(requests.findRequest(precursor, person(1)).successorId).toBe("0");
  requests.linkPrecursor(as(1), precursor, own);
  requests.submitRequest(as(1), own, form(1));
  // Once the successor is submitted, the link can't be released by the applicant any more.
  expect(() => requests.linkPrecursor(as(1), precursor, "0")).toThrow(
    expect.objectContaining({ errorId: "err.wfe.already_submitted" }),
  );
});

it("a request can be created for a user, with a to-do that stays until it is submitted", () => {
  const pushed = vi.fn();
  const checkOut = requests.addScheme({
    name: "Check-out",
    type: 66306,
    columns: { "Check Out": { Name: "text", "Proposed LWD": "qword" } },
    steps: [],
  });
  const request = requests.createRequestFor(
    3,
    checkOut,
    { "Check Out": { Name: "Lin", "Proposed LWD": 5 } },
    pushed,
    9,
  );
  expect(request.form.ReadQWord("Check Out", "Proposed LWD")).toBe("5");
  expect(pushed).toHaveBeenCalledWith(3, "Todo.Add", expect.stringContaining(request.id));
  // Has no effect yet, because a draft still waits for its applicant.
  requests.removeTodosAboutRequestChanges(as(3), request);
  expect(requests.todoStore.listTodosOf(person(3))).toHaveLength(1);
  requests.submitRequest(as(3), request.id, request.form);
  // Without steps, the submission approves the request at once. The target stays 9, because the
  // scheme has no `targetIdOf` that would replace it.
  expect([request.state, request.targetId, requests.todoStore.listTodosOf(person(3))]).toEqual([
    RequestState.approved,
    9,
    [],
  ]);
});

it("writes the cells of rows in the types of their section's columns", () => {
  const sheet = makeColumnTree({ Sheet: { Amount: "double" } });
  // The row "0000" has no columns of its own, so `Amount` takes its type from the section `Sheet`.
  expect(makeTree({ Sheet: { "0000": { Amount: 40 } } }, sheet).ReadDouble("Sheet\\0000", "Amount")).toBe(40);
});
