// @vitest-environment jsdom
/** Requests that an approver has sent back on the desktop, to their applicant or to an earlier step. */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { type InProcessServer, startInProcessServer } from "../../../server/for-tests/in-process.ts";
import { openRequestsPanel } from "../../../server/for-tests/open-panel.ts";
import { RequestState, requestStoreOf, type StoredRequest } from "../../../server/requests.ts";
import createWorkflowRoutes from "../../../server/routes/workflow-routes.ts";
import { makeTree } from "../../../server/trees.ts";
import { type BoxContent, pageUi } from "../../app/page-ui.ts";
import { CConfig } from "../../core/config.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

/**
 * User ids in the server's company. The manager decides step 0 and the clerk step 1; the deputy is
 * the manager's trustee.
 */
const [employee, manager, clerk, deputy] = [1, 2, 3, 5];
let server: InProcessServer;
let panel: CWorkFlowPanel;
let boxes: BoxContent[];
/**
 * The store's own record, not a copy: the tests read state, step and decisions from it after the
 * panel has acted.
 */
let request: StoredRequest;

/**
 * A function, because `beforeEach` replaces the server and a stored reference would point to the
 * previous one.
 */
const store = () => requestStoreOf(server.company);
const as = (user: number) => ({ user: server.company.people.get(user)!, push() {} });
const form = (To: string) => makeTree({ Trip: { To } });
/**
 * Result 0 approves and 1 rejects. The step is read at the time of the call, so a decision made
 * after a return names the step that the request went back to.
 */
const decision = (result = 0, comments = "") => ({ result, comments, form: new CConfig(), step: request.step });
const comments = () => request.decisions.map((one) => one.comments);
const messages = () => boxes.map(({ markup }) => markup);

/**
 * Replaces `panel` with a new one for this user and preselects approval, so a test can submit
 * right away.
 */
async function open(user: number): Promise<void> {
  panel = await openRequestsPanel(server, user);
  await panel.openOrCreateRequest(request.id);
  panel.shownRequest.setDecision(0);
}

// Leaves each test with a submitted request at step 1, where the manager's approval with an empty
// comment is the only decision. The nested hooks run after this one.
beforeEach(() => {
  server = startInProcessServer([createWorkflowRoutes]);
  boxes = [];
  // Boxes are collected and stay unanswered unless a test calls their `done`.
  pageUi.showBox = (box) => void boxes.push(box);
  store().trusteeIdByApprover.set(manager, deputy);
  const steps = [{ approverCode: "M,1" }, { approverCode: `U,${clerk}` }];
  const scheme = store().addScheme({ name: "Trip", type: 4294967295, columns: { Trip: { To: "text" } }, steps });
  request = store().createRequest(as(employee), scheme.id);
  store().submitRequest(as(employee), request.id, form("Dali"));
  store().decideRequest(as(manager), request.id, decision());
});

describe("a request that went back to its applicant", () => {
  beforeEach(() => store().sendBack(as(clerk), request.id, "please do again"));

  // Resubmitting returns to step 0, and the new approval leads to step 1. The manager's two
  // decisions have the same empty comment, so the third entry shows that the second approval was
  // stored and not mistaken for the first.
  it("can be submitted again without a change, and is decided again with the same comments", async () => {
    await open(employee);
    await panel.OnSubmitBtn();
    expect([request.state, request.step]).toEqual([RequestState.submitted, 0]);
    await open(manager);
    await panel.submitDecision();
    expect([request.step, comments(), boxes]).toEqual([1, ["", "please do again", ""], []]);
  });

  // The request is at step 0 both when the manager opens it and after the second resubmission, so
  // the step alone doesn't reveal the change from "Dali" to "Lhasa". The three decisions are the
  // manager's first approval and the two returns; the refused one adds none.
  it("isn't approved by somebody who hasn't read what the applicant has changed since", async () => {
    store().submitRequest(as(employee), request.id, form("Dali"));
    await open(manager);
    store().sendBack(as(deputy), request.id, "where to?");
    store().submitRequest(as(employee), request.id, form("Lhasa"));
    await panel.submitDecision();
    expect([request.step, request.decisions.length, boxes.length]).toEqual([0, 3, 1]);
    expect(panel.iCurWf.getRequestForm().ReadString("Trip", "To")).toBe("Lhasa");
  });
});

describe("a request that went back to an earlier step", () => {
  // The last argument is the step to return to. Without it, as in the group above, the request
  // goes to its applicant.
  beforeEach(() => store().sendBack(as(clerk), request.id, "please do again", 0));

  // The manager's old approval of step 0 is still among the decisions, and must not pass for the
  // one being submitted now.
  it("isn't approved if the deputy has rejected it meanwhile, also with a decision that was made before", async () => {
    await open(manager);
    store().decideRequest(as(deputy), request.id, decision(1, "too far"));
    await panel.submitDecision();
    expect([request.state, comments(), boxes.length]).toEqual([
      RequestState.rejected,
      ["", "please do again", "too far"],
      1,
    ]);
  });

  it("is approved once if a response gets lost", async () => {
    await open(manager);
    // The server still carries out the call and only the response is lost, which is why three
    // decisions exist after the first attempt. The second attempt finds the stored decision, adds
    // neither a decision nor a box, and closes the request.
    server.lostCalls.add("POST /KVB/GEN/WFE/Approve");
    await panel.submitDecision();
    server.lostCalls.clear();
    expect([comments().length, boxes.length]).toEqual([3, 1]);
    await panel.submitDecision();
    expect([comments().length, boxes.length, panel.currentPage]).toEqual([3, 1, "main"]);
  });
});

it("an approver may send a request back at once, and then it counts as submitted", async () => {
  store().sendBack(as(clerk), request.id, "please do again");
  await open(employee);
  const { submitRequest } = store();
  // The manager's return happens before the response is passed on, so the request is no longer
  // submitted when the panel hears of its success.
  store().submitRequest = (...args) => {
    const response = submitRequest.apply(store(), args);
    store().sendBack(as(manager), request.id, "where to?");
    return response;
  };
  const checkResult = vi.spyOn(panel, "checkResult");
  await panel.OnSubmitBtn();
  store().submitRequest = submitRequest;
  // The check may end after `OnSubmitBtn` does; looking at the messages earlier could miss a wrong
  // one.
  await vi.waitFor(() => expect(checkResult).toHaveResolved());
  expect([comments().at(-1), messages()]).toEqual(["where to?", []]);
});

it("if the server ignores a decision that was made before, the user is told and can change it", async () => {
  store().sendBack(as(clerk), request.id, "please do again", 0);
  await open(manager);
  const { decideRequest } = store();
  // The call succeeds but stores nothing. The manager's earlier approval with the same empty
  // comment is still there, so the panel must not take it as proof of success.
  store().decideRequest = () => {};
  await panel.submitDecision();
  await vi.waitFor(() => expect(messages()).toEqual(["mob.Nothing was stored"]));
  store().decideRequest = decideRequest;
  // Answering the box leads back to the edit page, where the comment can be changed. The final
  // list has one new entry, so the ignored attempt left nothing behind.
  boxes[0]!.done!("ok");
  await vi.waitFor(() => expect(panel.currentPage).toBe("edit"));
  panel.shownRequest.state.comments = "once more";
  await panel.submitDecision();
  expect(comments()).toEqual(["", "please do again", "once more"]);
});
