// @vitest-environment jsdom
/** Requests that the user leaves while the server is still working on them, and requests with unsaved input. */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { delayNextResponse, type InProcessServer, startInProcessServer } from "../../../server/for-tests/in-process.ts";
import { openRequestsPanel } from "../../../server/for-tests/open-panel.ts";
import { RequestState, requestStoreOf } from "../../../server/requests.ts";
import createWorkflowRoutes from "../../../server/routes/workflow-routes.ts";
import { moduleHooks } from "../../app/hook-registry.ts";
import { type BoxContent, pageUi } from "../../app/page-ui.ts";
import { setRestoredInput } from "../../app/unsaved-input.ts";
import { CConfig } from "../../core/config.ts";
import { startNavigation } from "../../ui/pending-navigation.ts";
import type { Field, FieldTypes, Picker, PrecursorQuery, Rows } from "../forms/field.ts";
import { fieldSet, requestPicker, rowList, textBox } from "../forms/field-types.ts";
import { defineFormModel } from "../forms/form-model.ts";
import { registerRequestType } from "../forms/register-workflow.ts";
import { refreshRequest } from "./conflicts.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

const [employee, manager] = [1, 2];
const type = 791;
/**
 * The common part of the paths. With a method before it and a name after it, it is an entry for
 * refusedCalls or lostCalls; countCalls and delayResponse compare just the end.
 */
const call = "/KVB/GEN/WFE/";
let server: InProcessServer;
let panel: CWorkFlowPanel;
let boxes: BoxContent[];
let scheme: number;

/**
 * The form can refer to earlier requests in two ways: by a single picker, and by a picker in each
 * row of a list. The tests of links need both, because removing a row also removes its picker.
 */
class CWftTrip extends defineFormModel({
  Trip: fieldSet("Trip", { To: textBox("To"), Precursor: requestPicker("Precursor", { nState: 4 }) }),
  Loans: fieldSet("Loans", {
    Grid: rowList({ Loan: requestPicker("Loan", {}, { link: "always" }) }, { with: "Loan" }),
  }),
}) {}

/**
 * Looked up at each use, because beforeEach replaces the server.
 */
const serverRequests = () => requestStoreOf(server.company);
/**
 * Puts a request straight into the server's store, without a call from the client. The tests keep
 * the returned object: changing its state or form acts like a change made elsewhere, and its
 * successorId shows later what the client has linked.
 */
const seeded = (state: number, to = "Xi'an") =>
  serverRequests().addSampleRequest({
    scheme: serverRequests().findScheme(scheme),
    applicantId: employee,
    state,
    daysAgo: 0,
    form: { Trip: { To: to } },
  });
type Seeded = ReturnType<typeof seeded>;
/**
 * What the server has for the employee, whoever uses the panel. The tests rely on the newest
 * request coming first, so own()[0] is the one just created.
 */
const own = () => serverRequests().listRequests(server.company.people.get(employee)!, { nExportFor: 0 });
/**
 * Searched again at each use, because the panel and the request on the screen change during a
 * test. In spite of the cast it gives nothing until the form has loaded, which is why tests wait
 * for it to be truthy.
 */
const to = () => panel.findField("Trip_To") as Field;
const countCalls = (name: string) => server.calls.filter((one) => one.endsWith(call + name)).length;

beforeEach(async () => {
  server = startInProcessServer([createWorkflowRoutes]);
  boxes = [];
  // Boxes are recorded instead of shown. A question therefore stays open until the test calls its
  // done with "ok" or "cancel", and an unexpected error shows up as an extra entry.
  pageUi.showBox = (box) => void boxes.push(box);
  registerRequestType({ id: type, title: "Trip", model: CWftTrip } as never);
  const columns = { Trip: { To: "text", Precursor: "qword" } } as const;
  scheme = serverRequests().addScheme({ name: "Trip by train", type, columns, steps: [{ approverCode: "M,1" }] }).id;
  panel = await openRequestsPanel(server, employee);
});

/** Holds back the response to a call that the server has handled. The returned function sends it. */
function delayResponse(name: string): () => void {
  // A promise runs its executor at once, so the empty function has been replaced by the real one
  // before it is returned.
  let send = () => {};
  const wait = new Promise<void>((resolve) => {
    send = resolve;
  });
  // There is one such handler for the server, so a second delayResponse replaces the first. It
  // holds back every call of this name until send is called; after that, further calls wait for a
  // promise that is already resolved and pass.
  server.delayResponse = async (one) => (one.endsWith(call + name) ? wait : undefined);
  return send;
}

/**
 * Leaves a new request on the screen with its scheme and one field filled in. Nothing has been
 * created on the server yet: that happens at the first save, submit or upload, so tests can still
 * delay or refuse the Create call.
 */
async function write(text: string): Promise<void> {
  await panel.openOrCreateRequest();
  panel.cmbScheme.SetValue({ value: scheme });
  await panel.OnSchemeChange();
  await vi.waitFor(() => expect(to()).toBeTruthy());
  to().input(text);
}

describe("an action that fails after the user has left the request", () => {
  // The rows are functions because boxes and panel get their values in beforeEach, after this
  // table has been built.
  it.each([
    ["Open", async () => boxes[0]!.done!("ok")],
    ["New Request", () => panel.openOrCreateRequest()],
  ])("shows which request it was; %s opens it again with its input", async (_, openAgain) => {
    await write("Kunming");
    panel.shownRequest.state.remarks = "by night";
    const sendResponse = delayResponse("Create");
    // The server creates the request, but the client sees a failure. It can't know whether the
    // request exists, so the input has to survive for another attempt.
    server.lostCalls.add(`POST ${call}Create`);
    const saved = panel.saveAndCloseRequest();
    await vi.waitFor(() => expect(countCalls("Create")).toBe(1));
    panel.GoBack();
    await panel.openOrCreateRequest();
    // While an action runs, hasUnsavedInput is false, so the request being saved isn't offered
    // again: the user gets an empty one, and no box has appeared yet.
    expect([panel.currentPage, panel.shownRequest.state.remarks, boxes.length]).toEqual(["edit", "", 0]);
    panel.GoBack();
    // The answer comes when the request is no longer on the screen, so reportFailure keeps the
    // text until the action ends. The box then carries the scheme's name as its title, since the
    // user sees another page.
    sendResponse();
    await saved;
    await vi.waitFor(() => expect(boxes).toHaveLength(1));
    expect([boxes[0]!.title, boxes[0]!.markup]).toEqual(["Trip by train", expect.stringContaining("err.")]);
    await openAgain();
    await vi.waitFor(() => expect(panel.currentPage).toBe("edit"));
    expect([to().value, panel.shownRequest.state.remarks]).toEqual(["Kunming", "by night"]);
    server.lostCalls.clear();
    await panel.saveAndCloseRequest();
    // The second attempt goes through and brings both the remarks and the form, although the first
    // one ended without an answer.
    expect([own()[0]!.remarks, own()[0]!.form.ReadString("Trip", "To")]).toEqual(["by night", "Kunming"]);
  });

  it.each(["saveAndCloseRequest", "OnSubmitBtn"] as const)("shows one error for a failed upload: %s", async (act) => {
    await write("Kunming");
    server.refusedCalls.add(`POST ${call}ATT/AddTo`);
    const sendResponse = delayResponse("Create");
    // Not awaited: the upload needs the request's id, and the response to Create is held back
    // until further down.
    void panel.shownRequest.filesPanel.upload.upload(new File(["x"], "a.txt"));
    const acted = panel[act]();
    // The upload and the action both need the request on the server. They share one
    // pendingCreation, so there is a single Create call.
    await vi.waitFor(() => expect(countCalls("Create")).toBe(1));
    panel.GoBack();
    await panel.openOrCreateRequest();
    panel.GoBack();
    sendResponse();
    await acted;
    await vi.waitFor(() => expect(boxes).toHaveLength(1));
    expect([boxes[0]!.title, boxes[0]!.markup]).toEqual(["Trip by train", "err.practice.refused"]);
    // Also after OnSubmitBtn the request is still a draft: a failed upload stops the submission,
    // but the form has been saved.
    expect(own()[0]!.state).toBe(RequestState.preparing);
    boxes[0]!.done!("ok");
    await vi.waitFor(() => expect([panel.currentPage, to().value]).toEqual(["edit", "Kunming"]));
    // what was saved in the background isn't somebody else's change
    to().input("Lhasa");
    // The count of boxes stays at 1, so this save raises no question about a conflict with the
    // save before it.
    await panel.saveAndCloseRequest();
    expect([own()[0]!.form.ReadString("Trip", "To"), boxes.length]).toEqual(["Lhasa", 1]);
  });

  it("shows no error for the upload of a request that was closed without saving", async () => {
    await panel.openOrCreateRequest(seeded(RequestState.preparing).id);
    server.refusedCalls.add(`POST ${call}ATT/AddTo`);
    const sent = panel.shownRequest.filesPanel.upload.upload(new File(["x"], "a.txt"));
    panel.GoBack();
    // A running upload counts as input, so going back asks first. With "cancel" the request leaves
    // the open ones, and reportUploadFailure then shows nothing. Taking the question out of the
    // list lets the test expect no boxes at the end.
    boxes.pop()!.done!("cancel");
    expect([await sent, panel.currentPage, boxes]).toEqual([false, "main", []]);
  });

  it.each(["stays", "goes back"])(
    "shows no error for the upload of a request that was removed; the user %s",
    async (how) => {
      await panel.openOrCreateRequest(seeded(RequestState.preparing).id);
      server.refusedCalls.add(`POST ${call}ATT/AddTo`);
      // Holding back this response keeps the removal running while the upload fails, so the
      // failure meets a request that is busy and about to disappear.
      const sendResponse = delayResponse("Remove");
      const removed = panel.RemoveWfe();
      boxes.pop()!.done!("ok");
      await vi.waitFor(() => expect(countCalls("Remove")).toBe(1));
      const sent = panel.shownRequest.filesPanel.upload.upload(new File(["x"], "a.txt"));
      if (how === "goes back") panel.GoBack();
      // The upload has to end before the removal is answered; the other order would not test an
      // error that arrives during the action.
      await sent;
      sendResponse();
      await removed;
      expect([panel.currentPage, panel.openRequests.all, boxes]).toEqual(["main", [], []]);
    },
  );

  it("shows an error if somebody else has submitted the request, and can open that version", async () => {
    const { id } = seeded(RequestState.preparing);
    await panel.openOrCreateRequest(id);
    // The request is submitted directly in the store, as from another device. The panel still
    // takes it for a draft, so its Remove call will be refused.
    serverRequests().submitRequest({ user: server.company.people.get(employee)!, push() {} }, id, new CConfig());
    const removed = panel.RemoveWfe();
    boxes.pop()!.done!("ok");
    // Waits one microtask at a time, so the user leaves as soon as the removal is busy. A check at
    // longer intervals could miss that short time.
    while (!panel.shownRequest.state.isBusy) await null;
    panel.GoBack();
    await removed;
    expect(boxes).toEqual([expect.objectContaining({ markup: expect.stringContaining("err.wfe.already_submitted") })]);
    // Here "ok" opens what the server has now, not the draft that the panel knew.
    boxes[0]!.done!("ok");
    await vi.waitFor(() => expect([panel.currentPage, panel.iCurWf.nState]).toEqual(["edit", RequestState.submitted]));
  });
});

it("a draft that was removed elsewhere while it was being saved opens again as a new request, with its links", async () => {
  const rejected = seeded(RequestState.rejected);
  await write("Kunming");
  // The draft refers to an earlier request, and saving it makes it that request's successor. This
  // is the link that has to be made again later.
  (panel.findField("Trip_Precursor") as Field).input(rejected.id);
  await panel.saveAndCloseRequest();
  const draft = own()[0]!;
  await panel.openOrCreateRequest(draft.id);
  to().input("Lhasa");
  serverRequests().removeRequest({ user: server.company.people.get(employee)!, push() {} }, draft.id);
  // The save finds no request any more. Since there is input, resetToNewRequest empties the id,
  // keeps the form and marks its request pickers, so that the link is written again for the new
  // id.
  const saved = panel.saveAndCloseRequest();
  panel.GoBack();
  await saved;
  // The user doesn't want to see it at once. The input is kept all the same, and asking for a new
  // request brings it back.
  boxes[0]!.done!("cancel");
  await panel.openOrCreateRequest();
  expect(to().value).toBe("Lhasa");
  await panel.saveAndCloseRequest();
  // The successor is the newly created request, not the removed draft, whose id the link had
  // before.
  expect([own()[0]!.form.ReadString("Trip", "To"), rejected.successorId]).toEqual(["Lhasa", own()[0]!.id]);
});

it("a request with an unsaved decision shows again after the user has closed the request that they opened next", async () => {
  const [first, second, third] = [1, 2, 3].map(() => seeded(RequestState.submitted)) as [Seeded, Seeded, Seeded];
  // Decisions are made by the approver, so this test replaces the employee's panel.
  panel = await openRequestsPanel(server, manager);
  await panel.openOrCreateRequest(first.id);
  panel.showDecisionPage();
  // From here the first request has an unsaved decision: choice 1 with a comment. Opening the
  // second must neither lose it nor send it.
  panel.shownRequest.setDecision(1);
  panel.shownRequest.state.comments = "which train?";
  await panel.openOrCreateRequest(second.id);
  const { state } = panel.shownRequest;
  // the last choice is preselected for the next request
  expect([panel.currentPage, panel.iCurWf.stId, state.comments, state.decision]).toEqual(["edit", second.id, "", 1]);
  panel.shownRequest.setDecision(0);
  await panel.submitDecision();
  // Only the request on the screen was decided; the one waiting behind it is still submitted.
  expect([second.state, first.state]).toEqual([RequestState.approved, RequestState.submitted]);
  const decision = () => [
    panel.currentPage,
    panel.iCurWf.stId,
    panel.shownRequest.state.comments,
    panel.shownRequest.state.decision,
  ];
  expect(decision()).toEqual(["edit", first.id, "which train?", 1]);
  // The manager shared by the panel has to follow the screen. If it still pointed to the second
  // request, later actions could reach the wrong one.
  expect(panel.requestMgr.GetCurWf().stId).toBe(first.id);
  // the server saves only the comments; the choice is kept here
  await panel.saveDecisionDraft();
  await panel.openOrCreateRequest(third.id);
  // Sets the preselected choice to 0. If the first request shows 1 afterwards, it can't come from
  // lastDecision, so it must have been kept for that request.
  panel.shownRequest.setDecision(0);
  await panel.openOrCreateRequest(first.id);
  expect(decision()).toEqual(["edit", first.id, "which train?", 1]);
  // the choice is also kept if the comments are empty
  panel.shownRequest.state.comments = "";
  // With empty comments the server's draft gives no sign of a saved decision. buildForms then
  // depends on the entry in decisionsSavedAsDraft, and without it would preselect 0.
  await panel.saveDecisionDraft();
  await panel.openOrCreateRequest(third.id);
  panel.shownRequest.setDecision(0);
  await panel.openOrCreateRequest(first.id);
  expect(decision()).toEqual(["edit", first.id, "", 1]);
  // after the decision was submitted, its choice isn't kept any more
  panel.shownRequest.setDecision(0);
  await panel.submitDecision();
  expect([first.state, panel.openRequests.decisionsSavedAsDraft.has(first.id)]).toEqual([RequestState.approved, false]);
});

it("a request that is changed while it is being opened again is open only once", async () => {
  const { id } = seeded(RequestState.preparing);
  await panel.openOrCreateRequest(id);
  // The second opening waits for its Get, and the user types in the meantime. The late response
  // must not replace the changed form or add a second copy.
  const sendResponse = delayResponse("Get");
  const opened = panel.openOrCreateRequest(id);
  to().input("Lhasa");
  sendResponse();
  await opened;
  expect([panel.openRequests.all.length, to().value]).toEqual([1, "Lhasa"]);
});

it("back leads to the view from which the request was opened last", async () => {
  const { id } = seeded(RequestState.preparing);
  const toTodos = vi.fn();
  await panel.openOrCreateRequest(id);
  to().input("Lhasa");
  // The draft is already open with input, so the same form is shown again. The way back, however,
  // has to be the one given with this later call.
  await panel.openOrCreateRequest(id, { bIsNeedSetActive: true, fnCustEditGoBack: toTodos });
  panel.GoBack();
  // The typed text makes GoBack ask first; the way back is taken after the answer.
  boxes[0]!.done!("cancel");
  await vi.waitFor(() => expect(toTodos).toHaveBeenCalledOnce());
});

it("if a type's hook allows a submit late, another request that the user has opened since doesn't change", async () => {
  const other = seeded(RequestState.preparing, "Lhasa");
  await write("Kunming");
  let agree = () => {};
  // The hook keeps its argument and returns nothing. That is neither consent nor the false that
  // stops the action, so the request is no longer busy and the user can go on elsewhere.
  moduleHooks.addActionHook(type, "OnSubmit", (goOn) => {
    agree = goOn;
  });
  const submitted = panel.OnSubmitBtn();
  await vi.waitFor(() => expect(panel.shownRequest.state.isBusy).toBe(false));
  // Remembered now, because iCurWf will be the other request when the hook agrees.
  const { stId } = panel.iCurWf;
  await panel.openOrCreateRequest(other.id);
  panel.shownRequest.state.remarks = "by night";
  // The consent arrives while another request is on the screen. It has to continue with the
  // request for which the hook was asked, and leave the remarks of the visible one alone.
  agree();
  await submitted;
  expect([own().find(({ id }) => id === stId)!.state, panel.iCurWf.stId, panel.shownRequest.state.remarks]).toEqual([
    RequestState.submitted,
    other.id,
    "by night",
  ]);
  panel.ActiveMain();
  expect(panel.currentPage).toBe("main");
});

it("choosing the same scheme again keeps the form, also while it is loading", async () => {
  await panel.openOrCreateRequest();
  // The first round starts loading the form; the second chooses the same scheme while that may
  // still be going on. A second load must not replace the form.
  for (const _ of [1, 2]) {
    // the field has no value while its list is open
    panel.cmbScheme.open();
    panel.cmbScheme.choose([scheme, "Trip by train", ""]);
  }
  await vi.waitFor(() => expect(to()).toBeTruthy());
  to().input("Kunming");
  panel.cmbScheme.open();
  // Collected while the list is open and the field has no value. The scheme must still be in the
  // saved input, or the text would have no form to return to after a reload.
  const [saved] = panel.collectUnsavedInput();
  expect([saved!.scheme, JSON.stringify(saved!.input)]).toEqual([scheme, expect.stringContaining("Kunming")]);
  panel.cmbScheme.choose([scheme, "Trip by train", ""]);
  await panel.saveAndCloseRequest();
  expect(own()[0]!.form.ReadString("Trip", "To")).toBe("Kunming");
});

it("a request that was created from a rejected one is still linked to it after it was closed at once", async () => {
  const old = seeded(RequestState.rejected);
  await panel.openOrCreateRequest(old.id);
  await panel.createSuccessorRequest();
  const { stId } = panel.iCurWf;
  // waits until the lists were loaded after the last change
  const last = (one: string) => server.calls.lastIndexOf(one);
  await vi.waitFor(() => expect(last(`POST ${call}RetriveList`)).toBeGreaterThan(last(`PUT ${call}SaveDraft`)));
  panel.GoBack();
  await panel.openOrCreateRequest(stId);
  await vi.waitFor(() => expect(to()).toBeTruthy());
  // The link is checked from both ends: the new form names the old request, and the old one has
  // the new id as its successor.
  expect([(panel.findField("Trip_Precursor") as Field).value, old.successorId]).toEqual([old.id, stId]);
});

it("a request that was created from a rejected one can be linked later if saving it fails in the background", async () => {
  const old = seeded(RequestState.rejected);
  await panel.openOrCreateRequest(old.id);
  // The delay gives the user time to leave before the successor has been created, so the refused
  // SaveDraft fails in the background.
  const sendResponse = delayResponse("Create");
  server.refusedCalls.add(`PUT ${call}SaveDraft`);
  const creation = panel.createSuccessorRequest();
  await vi.waitFor(() => expect(countCalls("Create")).toBe(1));
  panel.GoBack();
  sendResponse();
  await vi.waitFor(() => expect(boxes).toHaveLength(1));
  // From here the server accepts drafts again. Opening the request from the box and saving it has
  // to make up for the missing link.
  server.refusedCalls.clear();
  boxes[0]!.done!("ok");
  await creation;
  await vi.waitFor(() => expect(panel.currentPage).toBe("edit"));
  await panel.saveAndCloseRequest();
  expect(old.successorId).toBe(own()[0]!.id);
});

it("attachments need a scheme, and each shows once, also if a response is late or lost", async () => {
  await panel.openOrCreateRequest();
  // Without a scheme the request can't be created, and a file would have no request to belong to.
  expect(panel.shownRequest.filesPanel.state.canAdd).toBe(false);
  const { id } = seeded(RequestState.preparing);
  const names = () => panel.shownRequest.filesPanel.state.rows.map(([, name]) => name);
  await panel.openOrCreateRequest(id);
  // Taken before the request is closed and opened again, so the callback below answers an upload
  // from the earlier opening.
  const { upload } = panel.shownRequest.filesPanel;
  panel.GoBack();
  // the file is in the loaded request and in the late response to the upload
  serverRequests().findRequest(id, server.company.people.get(employee)!).files.push(["71", "a.txt", "text/plain"]);
  await panel.openOrCreateRequest(id);
  // The text in which the server describes an added file: its id, name and type. The id 71 is the
  // same as in the loaded request, so the list must not show the file twice.
  const result = ",ID,QWORD,71\r\n,Name,STRING,a.txt\r\n,Type,STRING,text/plain\r\n";
  upload.options.sent!({ success: true, result }, "");
  expect(names()).toEqual(["a.txt"]);
  // the server has this file, but its response got lost
  serverRequests().findRequest(id, server.company.people.get(employee)!).files.push(["72", "b.txt", "text/plain"]);
  // The client is told that the upload failed, but the file is on the server. The list is expected
  // to be brought up to date, so b.txt appears once beside a.txt.
  panel.shownRequest.filesPanel.upload.options.failed!({} as never, async () => null);
  await vi.waitFor(() => expect(names()).toEqual(["a.txt", "b.txt"]));
});

it("a file that is uploaded while the request is being refreshed stays in the list, as after taking a photo", async () => {
  const { id } = seeded(RequestState.preparing);
  await panel.openOrCreateRequest(id);
  const names = () => panel.shownRequest.filesPanel.state.rows.map(([, name]) => name);
  const { whenHandled: isMade, send: arrive } = delayNextResponse(server);
  const refreshed = refreshRequest(panel.shownRequest);
  // The server has answered the refresh before the file exists, so that answer lacks it. It
  // arrives after the upload's own response and would wipe the file from the list if it were taken
  // as the whole truth.
  await isMade;
  const file = ["71", "a.txt", "text/plain"] as const;
  serverRequests()
    .findRequest(id, server.company.people.get(employee)!)
    .files.push([...file]);
  const result = ",ID,QWORD,71\r\n,Name,STRING,a.txt\r\n,Type,STRING,text/plain\r\n";
  panel.shownRequest.filesPanel.upload.options.sent!({ success: true, result }, "");
  arrive();
  await refreshed;
  expect(names()).toEqual(["a.txt"]);
});

it("a failed upload to a request that was submitted elsewhere shows the submitted version", async () => {
  const { id } = seeded(RequestState.preparing);
  await panel.openOrCreateRequest(id);
  serverRequests().submitRequest({ user: server.company.people.get(employee)!, push() {} }, id, new CConfig());
  server.refusedCalls.add(`POST ${call}ATT/AddTo`);
  void panel.shownRequest.filesPanel.upload.upload(new File(["x"], "a.txt"));
  await vi.waitFor(() => expect(boxes).toHaveLength(1));
  // The upload fails because the draft is no longer one on the server; the answer to the box loads
  // what was submitted.
  boxes[0]!.done!("ok");
  await vi.waitFor(() => expect(panel.iCurWf.nState).toBe(RequestState.submitted));
});

it("submitting waits for the uploads, also of a new request, and stops if one fails", async () => {
  await write("Kunming");
  const { upload } = panel.shownRequest.filesPanel;
  // The real function is still called, because it creates the request. The wrapper then holds the
  // upload and finally returns null, which makes it fail.
  const { address } = upload.options;
  let arrive = () => {};
  const arrived = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  upload.options.address = async () => {
    await address!();
    await arrived;
    return null;
  };
  const sendResponse = delayResponse("Create");
  void upload.upload(new File(["x"], "a.txt"));
  const submitted = panel.OnSubmitBtn();
  await vi.waitFor(() => expect(countCalls("Create")).toBe(1));
  sendResponse();
  // A missing call can't be waited for. The pause gives a submission that doesn't wait for the
  // upload time to show up in the count.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(countCalls("Submit")).toBe(0);
  arrive();
  await submitted;
  // The failed upload stopped the submission: the request stays a draft and on the screen, so the
  // user can decide what to do without the file.
  expect([own()[0]!.state, panel.currentPage]).toEqual([RequestState.preparing, "edit"]);
  // the user knows about the failed upload now, so the next attempt submits
  await panel.OnSubmitBtn();
  expect(own()[0]!.state).toBe(RequestState.submitted);
});

it("after saving with a failed upload the form has no unsaved input", async () => {
  await write("Kunming");
  panel.shownRequest.state.remarks = "by train";
  const { upload } = panel.shownRequest.filesPanel;
  // Without an address the upload fails and nothing is sent for it.
  upload.options.address = async () => null;
  void upload.upload(new File(["x"], "a.txt"));
  await panel.saveAndCloseRequest();
  // The page stays open because of the failed file, but the form and the remarks were saved. If
  // hasInput were still true, leaving would ask about input that the server already has.
  expect([panel.currentPage, own()[0]!.form.ReadString("Trip", "To"), panel.shownRequest.hasInput]).toEqual([
    "edit",
    "Kunming",
    false,
  ]);
});

it("a new request that the list shows before its create request was answered is open only once", async () => {
  await write("Kunming");
  const sendResponse = delayResponse("Create");
  const saved = panel.saveAndCloseRequest();
  await vi.waitFor(() => expect(countCalls("Create")).toBe(1));
  panel.GoBack();
  // The server has made the request and given it an id, while the client's copy still has none.
  // Comparing ids can't show yet that both are the same.
  const [{ id }] = own() as [ReturnType<typeof own>[0]];
  const opened = panel.openOrCreateRequest(id);
  await vi.waitFor(() => expect(countCalls("Get")).toBe(1));
  // Sent in a later task, so the response to Create arrives while the opening is under way. The
  // opening has to find the existing copy with its text.
  setTimeout(sendResponse);
  await opened;
  expect([panel.currentPage, panel.openRequests.all.length, to().value]).toEqual(["edit", 1, "Kunming"]);
  // The save that began before the reopening still runs to its end, and closes the request as the
  // user asked.
  await saved;
  expect([panel.currentPage, own()[0]!.form.ReadString("Trip", "To")]).toEqual(["main", "Kunming"]);
});

it("the scheme can't be changed while the first upload creates the request", async () => {
  await write("Kunming");
  const sendResponse = delayResponse("Create");
  // Asks for the upload's address directly, which is the step that creates the request; no file is
  // needed here.
  void panel.shownRequest.filesPanel.upload.options.address!();
  await vi.waitFor(() => expect(countCalls("Create")).toBe(1));
  // The request is being created with the first scheme. Another choice now would leave a form that
  // doesn't fit the request on the server, so the field goes back.
  panel.cmbScheme.SetValue({ value: 2 });
  await panel.OnSchemeChange();
  sendResponse();
  await vi.waitFor(() => expect(panel.iCurWf.stId).not.toBe(""));
  expect([panel.cmbScheme.GetValue(), to().value]).toEqual([scheme, "Kunming"]);
});

it("opening a request updates its row in the list", async () => {
  const { id } = seeded(RequestState.submitted);
  await panel.requestLists.reload();
  const row = () => panel.requestLists.requests.rows.find(({ IdDisplayValue }) => IdDisplayValue === id)!;
  // Changed behind the client's back after the list was loaded. The row can learn of it only from
  // the request that is opened next.
  serverRequests().findRequest(id, server.company.people.get(employee)!).state = RequestState.approved;
  await panel.openOrCreateRequest(id);
  await vi.waitFor(() => expect(row().State).toBe(RequestState.approved));
  expect(row().SubmitTime).toMatch(/\d/);
});

it("the row of a submitted request is updated, also if the response got lost", async () => {
  const { id } = seeded(RequestState.preparing);
  await panel.requestLists.reload();
  await panel.openOrCreateRequest(id);
  // The server submits the request, but the client sees a failure. Every failure invalidates the
  // lists, and so the row gets the true state.
  server.lostCalls.add(`POST ${call}Submit`);
  await panel.OnSubmitBtn();
  const row = () => panel.requestLists.requests.rows.find(({ IdDisplayValue }) => IdDisplayValue === id)!;
  await vi.waitFor(() => expect(row().State).toBe(RequestState.submitted));
});

it("an old response doesn't overwrite a newer row", async () => {
  const { id } = seeded(RequestState.submitted);
  // Loaded while the request is still submitted, but used after the list has been loaded with the
  // approved state. The older answer must not win because it is applied last.
  const result = await panel.requestMgr.loadRequestWithRights(id);
  serverRequests().findRequest(id, server.company.people.get(employee)!).state = RequestState.approved;
  await panel.requestLists.reload();
  if (result.bOk) await panel.requestLists.updateRow(result.value);
  expect(panel.requestLists.requests.rows.find(({ IdDisplayValue }) => IdDisplayValue === id)!.State).toBe(
    RequestState.approved,
  );
});

it("the row of a submitted draft has a submit time, also if the list isn't reloaded because the user has scrolled", async () => {
  const { id } = seeded(RequestState.preparing);
  await panel.requestLists.reload();
  // Tells the list that the user has scrolled away from its top. It isn't reloaded then, so the
  // submit time has to come from updating the single row.
  panel.requestLists.requests.onTopChanged(false);
  await panel.openOrCreateRequest(id);
  await panel.OnSubmitBtn();
  const row = () => panel.requestLists.requests.rows.find(({ IdDisplayValue }) => IdDisplayValue === id)!;
  await vi.waitFor(() => expect(row().State).toBe(RequestState.submitted));
  expect(row().SubmitTime).toMatch(/\d/);
});

/** The unsaved input as JSON, as it is stored. */
const saveInput = () =>
  JSON.parse(JSON.stringify(panel.collectUnsavedInput())) as ReturnType<typeof panel.collectUnsavedInput>;
/**
 * Acts like a reload: a new panel on the same server gets just the input passed in, and nothing
 * from the panel before. Recorded boxes are not emptied, so a test with earlier errors does that
 * itself. The result says whether the restored page is still wanted.
 */
async function reloadPage(requests: ReturnType<typeof saveInput>, user = employee): Promise<() => boolean> {
  setRestoredInput({ requests });
  panel = await openRequestsPanel(server, user);
  return panel.restoreRequests(startNavigation());
}

describe("an earlier request that the form doesn't name any more is released", () => {
  const precursor = () => panel.findField("Trip_Precursor") as Picker<PrecursorQuery>;
  // Just the Submit call is refused. The steps before it have taken place, so the request exists
  // and the earlier request is already linked to it.
  const refuseSubmission = async () => {
    server.refusedCalls.add(`POST ${call}Submit`);
    await panel.OnSubmitBtn();
    server.refusedCalls.clear();
  };

  // Three ways to reach the same point: the server has a link that the form will soon no longer
  // name. The client knows this from its own work, from restored input, or from nothing but the
  // loaded draft.
  it.each<[string, () => Promise<unknown>]>([
    ["after a refused submission", refuseSubmission],
    [
      "after a refused submission and a reload",
      async () => {
        await refuseSubmission();
        await reloadPage(saveInput());
        await vi.waitFor(() => expect(precursor()).toBeTruthy());
      },
    ],
    [
      "in a saved draft",
      async () => {
        await panel.saveAndCloseRequest();
        // Starts without any restored input, so what was linked has to be found in the draft
        // itself.
        await reloadPage([]);
        await panel.openOrCreateRequest(own()[0]!.id);
        await vi.waitFor(() => expect(precursor()).toBeTruthy());
        // another employee was chosen: their requests are offered, and the form has no precursor any more
        precursor().reload({});
      },
    ],
  ])("%s", async (_, act) => {
    const [wrong, right] = [seeded(RequestState.rejected), seeded(RequestState.rejected)];
    await write("Kunming");
    precursor().input(wrong.id);
    await act();
    const { id } = own()[0]!;
    // Makes sure that the link exists before it is replaced; otherwise the release below would
    // prove nothing.
    expect([wrong.successorId, countCalls("SetRefBy")]).toEqual([id, 1]);
    precursor().input(right.id);
    // The links are changed before the refused Submit, so this attempt already releases the wrong
    // request and takes the right one.
    await refuseSubmission();
    // after that, a submission needs no more requests than usual
    const countBefore = server.calls.length;
    await panel.OnSubmitBtn();
    // A successor of "0" means that the request is free again and can be named by another.
    expect([wrong.successorId, right.successorId, own()[0]!.state]).toEqual(["0", id, RequestState.submitted]);
    // Get is followed directly by Submit, with no SetRefBy between them: links that are already
    // right aren't sent again.
    expect(server.calls.slice(countBefore, countBefore + 2)).toEqual([`POST ${call}Get`, `POST ${call}Submit`]);
  });

  it("also if it was in a row that the user has removed", async () => {
    const [loan, other] = [seeded(RequestState.approved), seeded(RequestState.approved)];
    const draft = seeded(RequestState.preparing);
    // Writes two rows into the form on the server, in Loans\0000 and Loans\0001, each with one
    // approved request. They are not linked until the client saves the draft.
    for (const [index, { id }] of [loan, other].entries()) draft.form.WriteQWord(`Loans\\000${index}`, "Loan", id);
    await panel.openOrCreateRequest(draft.id);
    await vi.waitFor(() => expect(to()).toBeTruthy());
    await panel.saveAndCloseRequest();
    expect([loan.successorId, other.successorId]).toEqual([draft.id, draft.id]);
    await panel.openOrCreateRequest(draft.id);
    await vi.waitFor(() => expect(to()).toBeTruthy());
    const rows = panel.findField("Loans_Grid") as unknown as Rows<FieldTypes>;
    // The picker goes away with its row, so the pickers that are left can't tell which request to
    // release.
    rows.remove(rows.rows[0]!);
    await panel.saveAndCloseRequest();
    // Just the request from the removed row is free; the one in the remaining row keeps its link.
    expect([loan.successorId, other.successorId, boxes]).toEqual(["0", draft.id, []]);
  });

  it("unless another request refers to it by now", async () => {
    const [shared, right] = [seeded(RequestState.rejected), seeded(RequestState.rejected)];
    await write("Kunming");
    precursor().input(shared.id);
    await refuseSubmission();
    const other = seeded(RequestState.preparing);
    // Another request has taken over the link on the server. Releasing it because this form has
    // changed would cut a link that belongs to somebody else.
    shared.successorId = other.id;
    precursor().input(right.id);
    await panel.saveAndCloseRequest();
    // The single box comes from the refused submission; the save adds no error about the link that
    // was left alone.
    expect([shared.successorId, right.successorId, boxes.length]).toEqual([other.id, own()[0]!.id, 1]);
  });
});

describe("after a reload", () => {
  // Counts the calls that change something, so that a test can show that restoring sends none.
  const sent = () => server.calls.filter((one) => /Create|Save|Submit|SetRefBy/.test(one)).length;

  it("a request that was submitted just before isn't sent again", async () => {
    const before = own().length;
    await write("Kunming");
    // The response is never sent, so the page ends while the submission is still under way.
    delayResponse("Submit");
    void panel.OnSubmitBtn();
    await vi.waitFor(() => expect(own()[0]!.state).toBe(RequestState.submitted));
    const [saved] = saveInput();
    const [request] = own();
    for (const isDeleted of [false, true]) {
      // In the second round the id is one that the server doesn't have, as if the request had been
      // deleted since. The input is then dropped silently: the main page shows and nothing is left
      // to save.
      await reloadPage([{ ...saved!, ...(isDeleted && { id: "12" }) }]);
      expect([own().length, request!.state, boxes, panel.currentPage, panel.collectUnsavedInput().length]).toEqual([
        before + 1,
        RequestState.submitted,
        [],
        isDeleted ? "main" : "edit",
        isDeleted ? 0 : 1,
      ]);
    }
  });

  it("a new request is restored, and sent only when the user saves it", async () => {
    const rejected = seeded(RequestState.rejected);
    const count = own().length;
    await write("Kunming");
    (panel.findField("Trip_Precursor") as Field).input(rejected.id);
    panel.shownRequest.state.remarks = "by night";
    // Taken before the reloads; the same count after them shows that restoring has sent nothing.
    const before = sent();
    for (const isReady of [false, true]) {
      // an action may still be running, for example with a question to the user
      void panel.shownRequest.runAction(() => new Promise(() => {}));
      // In the second round this is collected from a restored request whose form may not have
      // loaded yet. The input must be passed on from what was restored, or a quick second reload
      // would lose it.
      const savedInput = saveInput();
      expect(savedInput).toHaveLength(1);
      await reloadPage(savedInput);
      // the second time the page is reloaded before the form has loaded
      if (isReady) await vi.waitFor(() => expect(to().value).toBe("Kunming"));
    }
    expect([sent(), own().length, panel.shownRequest.hasInput, panel.shownRequest.state.remarks]).toEqual([
      before,
      count,
      true,
      "by night",
    ]);
    await panel.saveAndCloseRequest();
    const [request] = own();
    expect([
      request!.form.ReadString("Trip", "To"),
      request!.remarks,
      rejected.successorId,
      panel.collectUnsavedInput(),
    ]).toEqual(["Kunming", "by night", request!.id, []]);
  });

  it("an unsaved decision is restored with its comments and choice", async () => {
    const { id } = seeded(RequestState.submitted);
    await reloadPage([], manager);
    await panel.openOrCreateRequest(id);
    panel.showDecisionPage();
    // The page, the choice and the comments have to come back together, although the server knows
    // nothing of them.
    panel.shownRequest.setDecision(1);
    panel.shownRequest.state.comments = "too far";
    await reloadPage(saveInput(), manager);
    const { comments, decision } = panel.shownRequest.state;
    expect([panel.currentPage, decision, comments]).toEqual(["approve", 1, "too far"]);
  });

  it.each([
    ["saved", "ok", "Lhasa"],
    ["saved", "cancel", "Dali"],
    ["submitted", "cancel", "Dali"],
  ])("a draft that was %s elsewhere asks the user or tells them: %s", async (change, response, value) => {
    const draft = seeded(RequestState.preparing);
    await panel.openOrCreateRequest(draft.id);
    to().input("Lhasa");
    const [saved] = saveInput();
    // Changed after the input was collected, so the versions saved with it no longer match what
    // the server has.
    draft.form.WriteString("Trip", "To", "Dali");
    if (change === "submitted") draft.state = RequestState.submitted;
    // Not awaited, because with a saved draft the restoring waits for the answer to its question.
    const opened = reloadPage([saved!]);
    await vi.waitFor(() => expect(boxes).toHaveLength(1));
    // the input stays saved while the question is open
    if (change === "saved") expect([panel.currentPage, saveInput()]).toEqual(["main", [saved]]);
    boxes[0]!.done!(response);
    await opened;
    // With "ok" the user's own text returns as unsaved input; otherwise the server's text shows
    // and the input is gone. In no case does anything go on waiting.
    expect([to().value, panel.shownRequest.hasInput, panel.openRequests.unopenedRequests]).toEqual([
      value,
      value === "Lhasa",
      [],
    ]);
  });

  it.each([
    [RequestState.preparing, 0, "Lhasa"],
    [RequestState.submitted, 1, "Dali"],
  ])(
    "unsaved input from earlier versions of the client has only the step of the known versions: %s",
    async (state, boxCount, value) => {
      const draft = seeded(RequestState.preparing, "Dali");
      await panel.openOrCreateRequest(draft.id);
      to().input("Lhasa");
      const [saved] = saveInput();
      draft.state = state;
      // Has no list of contents, so the text can't be compared, just the step. A draft that is
      // still a draft gets its input back without a question, while a submitted one shows a box
      // and the server's text.
      const over = { step: -1, content: "as it was" } as never;
      await reloadPage([{ ...saved!, input: { ...saved!.input!, over } }]);
      expect([boxes.length, to().value, panel.shownRequest.hasInput]).toEqual([boxCount, value, value === "Lhasa"]);
    },
  );

  it("a draft that was saved without a response isn't a conflict", async () => {
    const draft = seeded(RequestState.preparing);
    await panel.openOrCreateRequest(draft.id);
    // phone keyboards add a space after each word, which the server removes
    to().input("Lhasa ");
    // The server saves "Lhasa" without the space, but the client gets no answer and keeps its
    // input.
    server.lostCalls.add(`PUT ${call}SaveDraft`);
    await panel.saveAndCloseRequest();
    to().input("Lhasa and back");
    const [saved] = saveInput();
    boxes = [];
    await reloadPage([saved!]);
    // The text was noted as known when it was sent. The server's copy is therefore recognised as
    // the user's own, and the later text returns without a question.
    expect([draft.form.ReadString("Trip", "To"), boxes, to().value]).toEqual(["Lhasa", [], "Lhasa and back"]);
  });

  it("a request that the user has started since stays open; other input is restored when its request is opened", async () => {
    const { id } = seeded(RequestState.preparing);
    await panel.openOrCreateRequest(id);
    to().input("Lhasa");
    const [saved] = saveInput();
    const sendResponse = delayResponse("Get");
    const opened = reloadPage([saved!]);
    // The first Get opened the request before the reload, so a second one means that the restoring
    // is waiting for its response.
    await vi.waitFor(() => expect(countCalls("Get")).toBeGreaterThan(1));
    await panel.openOrCreateRequest();
    panel.shownRequest.state.remarks = "begun";
    sendResponse();
    // The result is false because the user has begun something else. Both requests are still in
    // the saved input: the new one and the one that waits to be opened.
    expect([(await opened)(), panel.shownRequest.state.remarks, saveInput().length]).toEqual([false, "begun", 2]);
    await panel.openOrCreateRequest(id);
    expect([to().value, saveInput().length]).toEqual(["Lhasa", 2]);
  });

  it.each(["Create", "SaveDraft", "SetRefBy"])(
    '"Renew from this" is finished once: reloaded during %s',
    async (end) => {
      const old = seeded(RequestState.rejected);
      const before = own().length;
      await panel.openOrCreateRequest(old.id);
      // The page ends at three points: the successor has just been created, its draft has just
      // been saved, or the link has just been set. In each case the server has done the step and
      // the client doesn't know it.
      delayResponse(end);
      void panel.createSuccessorRequest();
      await vi.waitFor(() => expect(countCalls(end)).toBe(1));
      const savedInput = saveInput();
      // the user does something else at once after the restart
      setRestoredInput({ requests: savedInput.filter(({ input, isRenewed }) => input || isRenewed) });
      // Without this, the same call would be held back again when the new panel finishes the work.
      server.delayResponse = null;
      panel = await openRequestsPanel(server, employee);
      // The user has already gone on, so nothing may open. The renewal is finished all the same,
      // and one successor exists however far the first attempt got.
      await panel.restoreRequests(() => false);
      expect([own().length, old.successorId, saveInput(), panel.currentPage]).toEqual([
        before + 1,
        own()[0]!.id,
        [],
        "main",
      ]);
      await panel.openOrCreateRequest(old.successorId);
      await vi.waitFor(() => expect((panel.findField("Trip_Precursor") as Field).value).toBe(old.id));
    },
  );

  it("a new request in a duplicated tab becomes a second request", async () => {
    const before = own().length;
    await write("Lhasa");
    // Both rounds start from this same input, as two tabs would after one was duplicated. The
    // second save must not overwrite the request made by the first.
    const savedInput = saveInput();
    for (const place of ["Lhasa", "Dali"]) {
      await reloadPage(savedInput);
      await vi.waitFor(() => expect(to()).toBeTruthy());
      to().input(place);
      await panel.saveAndCloseRequest();
    }
    // The newest requests come first, so the slice holds what this test created. Sorting makes the
    // order of creation irrelevant.
    const created = own().slice(0, own().length - before);
    expect(created.map(({ form }) => form.ReadString("Trip", "To")).sort()).toEqual(["Dali", "Lhasa"]);
  });

  it("unsaved input of all requests is available before the first one has opened", async () => {
    const [first, second] = [seeded(RequestState.preparing), seeded(RequestState.preparing)];
    for (const { id } of [first, second]) {
      await panel.openOrCreateRequest(id);
      to().input(`to ${id}`);
    }
    const savedInput = saveInput();
    const sendResponse = delayResponse("Get");
    const opened = reloadPage(savedInput);
    // Two Get calls opened the drafts before the reload; a third belongs to the restoring, which
    // now waits.
    await vi.waitFor(() => expect(countCalls("Get")).toBeGreaterThan(2));
    // the user taps a notification meanwhile
    const tapped = panel.openOrCreateRequest(second.id);
    sendResponse();
    await Promise.all([opened, tapped]);
    // The tapped request wins the screen and already has its text, although the restoring had not
    // finished. The input of the other one is still kept.
    expect([panel.iCurWf.stId, to().value, saveInput().length]).toEqual([second.id, `to ${second.id}`, 2]);
  });

  it("input whose request can't be loaded is restored when the user opens the request", async () => {
    const { id } = seeded(RequestState.preparing);
    await panel.openOrCreateRequest(id);
    to().input("Lhasa");
    const [saved] = saveInput();
    // The request exists, but it can't be read at the moment. That is no reason to drop its input,
    // as it would be for a deleted one.
    server.refusedCalls.add(`POST ${call}Get`);
    await reloadPage([saved!]);
    // no error, because the user hasn't asked for the request
    expect([boxes, panel.currentPage, saveInput()]).toEqual([[], "main", [saved]]);
    server.refusedCalls.clear();
    await panel.openOrCreateRequest(id);
    expect(to().value).toBe("Lhasa");
  });
});
