// @vitest-environment jsdom
/** Two devices have the same request open: conflicts are detected, and the user decides. */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { delayNextResponse, type InProcessServer, startInProcessServer } from "../../../server/for-tests/in-process.ts";
import { openRequestsPanel } from "../../../server/for-tests/open-panel.ts";
import { RequestState, requestStoreOf } from "../../../server/requests.ts";
import createWorkflowRoutes from "../../../server/routes/workflow-routes.ts";
import { Refusal } from "../../../server/routes.ts";
import { makeTree } from "../../../server/trees.ts";
import { type BoxContent, pageUi } from "../../app/page-ui.ts";
import { setRestoredInput } from "../../app/unsaved-input.ts";
import { CConfig } from "../../core/config.ts";
import { startNavigation } from "../../ui/pending-navigation.ts";
import { viewport } from "../../ui/viewport.ts";
import type { Field } from "../forms/field.ts";
import { fieldSet, textBox } from "../forms/field-types.ts";
import { defineFormModel } from "../forms/form-model.ts";
import { registerRequestType } from "../forms/register-workflow.ts";
import { removeRequest } from "./applicant-actions.ts";
import { refreshRequest } from "./conflicts.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

/**
 * Ids of people in the server's company: the employee applies, the manager decides.
 */
const [employee, manager] = [1, 2];
const type = 792;
const columns = { Trip: { To: "text" } } as const;
/**
 * Server and boxes are new for each test. open() sets panel and id, and a test that makes another
 * request must set id again, because stored() looks it up.
 */
let server: InProcessServer;
let panel: CWorkFlowPanel;
let boxes: BoxContent[];
let id: string;

/**
 * Has to match the scheme's columns: the field found as Trip_To is stored as value To under the
 * key Trip.
 */
class CWftTrip extends defineFormModel({ Trip: fieldSet("Trip", { To: textBox("To") }) }) {}

/**
 * A function, because beforeEach replaces the server.
 */
const serverRequests = () => requestStoreOf(server.company);
/**
 * The caller as the server's store expects it. Its push does nothing, so a change made this way
 * sends no notice through it.
 */
const acting = (user: number) => ({ user: server.company.people.get(user)!, push() {} });
/** The request on the server: its state, destination, and saved comments of the approver. */
function stored() {
  // Reads as the employee, whoever uses the panel. The result is undefined once the request has
  // been removed, and the table below expects just that after a removal.
  const request = serverRequests()
    .listRequests(acting(employee).user, { nExportFor: 0 })
    .find((one) => one.id === id);
  return (
    request && [
      request.state,
      request.form.ReadString("Trip", "To"),
      request.draftDecisions.get(manager)?.comments ?? "",
    ]
  );
}
function shown() {
  // On the main page no request is shown, so there is no field to read. Otherwise the result has
  // the same order as that of stored(), so the two can be compared.
  if (panel.currentPage === "main") return "the lists";
  const to = (panel.findField("Trip_To") as Field).value;
  return [panel.iCurWf.nState, to, panel.shownRequest.state.comments];
}

async function open(user: number, state: number): Promise<void> {
  // Schemes are numbered from 1, so the count is the number of the one added last. A test that
  // adds a scheme before it calls open() therefore gets a request of that scheme.
  const trip = serverRequests().findScheme(serverRequests().schemes.length);
  id = serverRequests().addSampleRequest({
    scheme: trip,
    applicantId: employee,
    state,
    daysAgo: 0,
    form: { Trip: { To: "Xi'an" } },
  }).id;
  // The panel opens after the request has been added, so it starts with the version that later
  // changes make outdated.
  panel = await openRequestsPanel(server, user);
  await panel.openOrCreateRequest(id);
}

const form = (To: string) => makeTree({ Trip: { To } });
/**
 * The other device: these calls go straight to the server's store, past the client. They write
 * "Dali" or "by train", while the panel's user enters "Lhasa" or "by air", so a result shows whose
 * input won.
 */
const elsewhere = {
  save: () => void serverRequests().saveDraft(acting(employee), id, form("Dali")),
  submit: () => void serverRequests().submitRequest(acting(employee), id, form("Dali")),
  remove: () => serverRequests().removeRequest(acting(employee), id),
  // Result 0 is an approval: the cases with "decide" expect the state approved.
  decide: () =>
    serverRequests().decideRequest(acting(manager), id, { result: 0, comments: "by train", form: new CConfig() }),
  "save a decision": () =>
    serverRequests().saveDraftDecision(acting(manager), id, { comments: "by train", form: new CConfig() }),
};

beforeEach(() => {
  server = startInProcessServer([createWorkflowRoutes]);
  boxes = [];
  // Records boxes instead of showing them. A question stays open until the test calls its done
  // with the id of a button.
  pageUi.showBox = (box) => void boxes.push(box);
  registerRequestType({ id: type, title: "Trip", model: CWftTrip } as never);
  // With a single step, one approval is enough to make the request approved.
  serverRequests().addScheme({ name: "Trip by train", type, columns, steps: [{ approverCode: "M,1" }] });
});

const { preparing, submitted, approved } = RequestState;
const actions = {
  saveAndCloseRequest: () => panel.saveAndCloseRequest(),
  OnSubmitBtn: () => panel.OnSubmitBtn(),
  remove: () => panel.openRequests.runActionAndClose(panel.shownRequest, removeRequest),
  submitDecision: () => panel.submitDecision(),
  saveDecisionDraft: () => panel.saveDecisionDraft(),
};

// Each row holds the user's action, the change elsewhere, the answer, what is stored afterwards
// and what is shown. Without the last one, the panel must show what is stored: after "save" and
// "cancel" both have "Dali". After "remove" and "ok" nothing is stored, but the form still holds
// "Lhasa".
it.each([
  ["saveAndCloseRequest", "save", "ok", [preparing, "Lhasa", ""], "the lists"],
  ["saveAndCloseRequest", "save", "cancel", [preparing, "Dali", ""]],
  ["saveAndCloseRequest", "submit", "cancel", [submitted, "Dali", ""]],
  ["saveAndCloseRequest", "remove", "ok", undefined, [preparing, "Lhasa", ""]],
  ["OnSubmitBtn", "save", "ok", [submitted, "Lhasa", ""], "the lists"],
  ["OnSubmitBtn", "save", "cancel", [preparing, "Dali", ""]],
  ["OnSubmitBtn", "submit", "cancel", [submitted, "Dali", ""]],
  ["OnSubmitBtn", "remove", "ok", undefined, [preparing, "Lhasa", ""]],
  ["remove", "submit", "cancel", [submitted, "Dali", ""]],
  ["submitDecision", "save a decision", "ok", [approved, "Xi'an", ""], "the lists"],
  ["submitDecision", "save a decision", "cancel", [submitted, "Xi'an", "by train"]],
  ["submitDecision", "decide", "cancel", [approved, "Xi'an", ""]],
  ["saveDecisionDraft", "save a decision", "ok", [submitted, "Xi'an", "by air"], "the lists"],
  ["saveDecisionDraft", "save a decision", "cancel", [submitted, "Xi'an", "by train"]],
  ["saveDecisionDraft", "decide", "cancel", [approved, "Xi'an", ""]],
] as const)(
  "%s after somebody else was faster to %s: %s",
  async (action, change, answer, left, seen = left as never) => {
    // Both approver actions have "Decision" in their names. They need the manager and a submitted
    // request, the others the employee and a draft.
    const isApproval = action.includes("Decision");
    await open(isApproval ? manager : employee, isApproval ? submitted : preparing);
    if (isApproval) Object.assign(panel.shownRequest.state, { comments: "by air", decision: 0 });
    else (panel.findField("Trip_To") as Field).input("Lhasa");
    // Comes after the input and before the action, so the client acts on a version that is already
    // outdated.
    elsewhere[change]();
    const acted = actions[action]();
    // The action can wait for the answer, so it is awaited only after the box has been answered.
    await vi.waitFor(() => expect(boxes).toHaveLength(1));
    boxes[0]!.done!(answer);
    await acted;
    expect([stored(), shown(), boxes.length]).toEqual([left, seen, 1]);
  },
);

describe("own changes aren't a conflict", () => {
  const call = (name: string) => `/KVB/GEN/WFE/${name}`;
  // A refused call fails with an error. A lost one is carried out, but the client never hears of
  // it: the test below that loses a Create call finds the request on the server.
  const failures: Record<string, () => void> = {
    "is refused": () => server.refusedCalls.add(`PUT ${call("SaveDraft")}`),
    "gets no response": () => server.lostCalls.add(`PUT ${call("SaveDraft")}`),
    "can't read the request first": () => server.refusedCalls.add(`POST ${call("Get")}`),
  };

  it.each(Object.keys(failures))("after a save that %s", async (name) => {
    await open(employee, preparing);
    (panel.findField("Trip_To") as Field).input("Lhasa");
    failures[name]!();
    // Fails with a message. Whatever the server has stored by then came from this client, so it
    // must not be taken for somebody else's change later.
    await panel.saveAndCloseRequest();
    expect(boxes).toHaveLength(1);
    // Each failure fills one of the two sets; clearing both lets the second save through.
    for (const calls of [server.refusedCalls, server.lostCalls]) calls.clear();
    (panel.findField("Trip_To") as Field).input("Lhasa and back");
    elsewhere.save();
    const saved = panel.saveAndCloseRequest();
    await vi.waitFor(() => expect(boxes).toHaveLength(2));
    // The first box is a message with one button, the second a question with two. While it is
    // open, the server must still have "Dali".
    expect([boxes.map(({ buttons }) => buttons?.length), stored()![1]]).toEqual([[1, 2], "Dali"]);
    boxes[1]!.done!("ok");
    await saved;
    expect(stored()![1]).toBe("Lhasa and back");
  });

  it("a refused submit shows only the reason, also if the server has saved the form", async () => {
    await open(employee, preparing);
    // Makes the server refuse each submission of the scheme added last, the one that open() uses.
    serverRequests().schemes.at(-1)!.checkRequest = () => {
      throw new Refusal("err.wfe.may_not_apply");
    };
    // The second round finds the form that the first one left on the server. If that counted as a
    // conflict, a question would appear in place of the second refusal.
    for (const to of ["Lhasa", "Lhasa and back"]) {
      (panel.findField("Trip_To") as Field).input(to);
      await panel.OnSubmitBtn();
    }
    const errors = [expect.stringContaining("err.wfe.may_not_apply"), expect.stringContaining("err.wfe.may_not_apply")];
    expect([boxes.map(({ markup }) => markup), stored()![1]]).toEqual([errors, "Lhasa and back"]);
  });
});

it("a draft with unsaved input that was removed elsewhere can be saved as a new one, or removed", async () => {
  await open(employee, preparing);
  (panel.findField("Trip_To") as Field).input("Lhasa");
  elsewhere.remove();
  await panel.saveAndCloseRequest();
  // The first attempt reports the removal and keeps the input; this one stores it as a new
  // request. Only the first shows a box.
  await panel.saveAndCloseRequest();
  // The new request has its own id, which stored() needs.
  ({ id } = serverRequests().listRequests(acting(employee).user, { nExportFor: 0 })[0]!);
  expect([stored(), shown(), boxes.length]).toEqual([[preparing, "Lhasa", ""], "the lists", 1]);

  await panel.openOrCreateRequest(id);
  elsewhere.remove();
  // The request is gone already, which is what the user wanted, so the number of boxes stays at 1.
  await panel.openRequests.runActionAndClose(panel.shownRequest, removeRequest);
  expect([shown(), boxes.length]).toEqual(["the lists", 1]);
});

it("a new request keeps its input while the client can't find out that it was submitted elsewhere", async () => {
  // Only provides an open panel. Its request is approved, so that the search for a draft below
  // finds just the new one.
  await open(employee, approved);
  const make = "POST /KVB/GEN/WFE/Create";
  await panel.openOrCreateRequest();
  panel.cmbScheme.SetValue({ value: serverRequests().schemes.length });
  await panel.OnSchemeChange();
  (panel.findField("Trip_To") as Field).input("Lhasa");
  // The server makes the request, but the client gets no answer and doesn't learn its id.
  server.lostCalls.add(make);
  await panel.saveAndCloseRequest();
  server.lostCalls.delete(make);
  ({ id } = serverRequests()
    .listRequests(acting(employee).user, { nExportFor: 0 })
    .find(({ state }) => state === preparing)!);
  elsewhere.submit();
  // Now the client can't read the request either, so it must not give up the input for a version
  // it hasn't seen.
  server.refusedCalls.add("POST /KVB/GEN/WFE/Get");
  await panel.OnSubmitBtn();
  expect(panel.shownRequest.hasInput).toBe(true);
  server.refusedCalls.clear();
  await panel.OnSubmitBtn();
  // With the request readable again, the panel takes over the submitted version. The three boxes
  // belong to the three attempts.
  expect([stored(), shown(), boxes.length]).toEqual([[submitted, "Dali", ""], [submitted, "Dali", ""], 3]);
});

it.each([
  [submitted, "decide", [approved, "Xi'an", ""]],
  [preparing, "remove", "the lists"],
] as const)("a request is refreshed when the page becomes visible again: %s, %s", async (state, change, seen) => {
  await open(employee, state);
  // Makes the panel the current view, so that the event below concerns it.
  viewport.show(panel);
  elsewhere[change]();
  document.dispatchEvent(new Event("visibilitychange"));
  await vi.waitFor(() => expect(shown()).toEqual(seen));
  // Nothing was typed, so the newer version replaces the old one without a question.
  expect(boxes).toEqual([]);
});

it("refreshing an unchanged request only loads new comments", async () => {
  for (const [user, state] of [
    [employee, submitted],
    [employee, approved],
    [employee, preparing],
    [manager, submitted],
  ] as const) {
    await open(user, state);
    // Kept to compare identity: a refresh that finds no change must leave the same object in
    // place.
    const { shownRequest: before } = panel;
    serverRequests()
      .findRequest(id, acting(employee).user)
      .thread.addPost(acting(employee).user, { content: "Which train?" });
    const refreshed = refreshRequest(before);
    // Opens the comments while the refresh is still running. The post must appear once, even
    // though both may load it.
    panel.showCommentsTab();
    await refreshed;
    const posts = panel.discussEditor.state.posts.length;
    expect([user, state, panel.shownRequest === before, posts]).toEqual([user, state, true, 1]);
  }
});

// The first comments differ from the saved "by train", so they are shown, with their angle
// brackets escaped. The second differ only by a space at the end, so nothing is lost and no box
// appears.
it.each([
  ["by <air>", [expect.stringMatching(/Not sent:\nby &lt;air&gt;$/)]],
  // the same decision was made on another device
  ["by train ", []],
])(
  "comments on a step that was decided elsewhere are shown once more, unless they were saved: %s",
  async (comments, told) => {
    await open(manager, submitted);
    Object.assign(panel.shownRequest.state, { comments, decision: 0 });
    elsewhere.decide();
    await panel.submitDecision();
    expect(boxes.map(({ markup }) => markup)).toEqual(told);
  },
);

it.each<[string, () => Promise<unknown>]>([
  ["when the approver decides", () => panel.submitDecision()],
  [
    "when the approver has left the request",
    async () => {
      // Holds back the next response, so that the user can leave the request while the client is
      // still waiting for it.
      const load = delayNextResponse(server);
      const decided = panel.submitDecision();
      await load.whenHandled;
      panel.openRequests.closeShownRequest();
      load.send();
      await decided;
    },
  ],
  [
    "after a reload",
    async () => {
      // The trip through JSON proves that the collected input is plain data, which survives a
      // reload. The new panel then gets it back from the same server.
      setRestoredInput({ requests: JSON.parse(JSON.stringify(panel.collectUnsavedInput())) });
      panel = await openRequestsPanel(server, manager);
      await panel.restoreRequests(startNavigation());
    },
  ],
])("comments on a request that its applicant has withdrawn are shown once more: %s", async (_, act) => {
  await open(manager, submitted);
  Object.assign(panel.shownRequest.state, { comments: "by <air>", decision: 0 });
  // only the applicant can read it now
  serverRequests().findRequest(id, acting(employee).user).state = preparing;
  await act();
  // Exactly one box in each case, titled with the scheme's name, because the request itself can no
  // longer be shown.
  expect(boxes.map(({ title, markup }) => [title, markup])).toEqual([
    ["Trip by train", expect.stringMatching(/Not sent:\nby &lt;air&gt;$/)],
  ]);
});

it("a decision isn't applied to a later step, also if the user has left the request", async () => {
  const approverCode = "M,1";
  // The same manager approves both steps. After the first approval the request is still submitted
  // and waits for the same person, so neither state nor approver shows that the step has changed.
  serverRequests().addScheme({ name: "Trip by plane", type, columns, steps: [{ approverCode }, { approverCode }] });
  await open(manager, submitted);
  Object.assign(panel.shownRequest.state, { comments: "by air", decision: 0 });
  const look = delayNextResponse(server);
  const decided = panel.submitDecision();
  // The server has answered already, so the held response still describes the first step, although
  // the decision below ends that step before the client reads it.
  await look.whenHandled;
  await panel.openOrCreateRequest("");
  elsewhere.decide();
  look.send();
  await decided;
  // A second approval would have made the request approved. It is still submitted, so only the one
  // from elsewhere was applied.
  expect(stored()![0]).toBe(submitted);
});

describe("after the user has switched to another view", () => {
  const messages = { name: "Messages", component: {} };
  beforeEach(async () => {
    await open(employee, preparing);
    viewport.show(panel);
    (panel.findField("Trip_To") as Field).input("Lhasa");
  });

  it("a refresh doesn't ask about conflicts", async () => {
    elsewhere.save();
    const refreshed = refreshRequest(panel.shownRequest);
    // Switches after the refresh has started but before it ends. The conflict must then stay
    // unasked, and the typed "Lhasa" must stay in the form.
    viewport.show(messages);
    await refreshed;
    expect([boxes, shown()]).toEqual([[], [preparing, "Lhasa", ""]]);
  });

  it("a failed save doesn't change the view", async () => {
    // Going back through the browser history would take the user out of the view just chosen, so
    // no such step may happen.
    const steps = vi.spyOn(history, "go");
    elsewhere.submit();
    const saved = panel.saveAndCloseRequest();
    viewport.show(messages);
    await vi.waitFor(() => expect(boxes).toHaveLength(1));
    // Finishes although nobody answers the box. The request behind the other view has changed to
    // the submitted version.
    await saved;
    expect([shown(), steps.mock.calls]).toEqual([[submitted, "Dali", ""], []]);
  });
});

it("closing a request updates its row", async () => {
  await open(employee, submitted);
  // Tells the list that it isn't scrolled to the top, where a stale list keeps its rows. The row
  // must get its new state all the same.
  panel.requestLists.requests.onTopChanged(false);
  elsewhere.decide();
  panel.GoBack();
  // Searches again at each call, because an update may put a new object in the row's place.
  const row = () => panel.requestLists.requests.rows.find(({ IdDisplayValue }) => IdDisplayValue === id)!;
  await vi.waitFor(() => expect(row().State).toBe(approved));
});
