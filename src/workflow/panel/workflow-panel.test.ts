// @vitest-environment jsdom
import { beforeEach, describe, expect, it, vi } from "vitest";
import { type InProcessServer, startInProcessServer } from "../../../server/for-tests/in-process.ts";
import { openRequestsPanel } from "../../../server/for-tests/open-panel.ts";
import { RequestState, requestStoreOf } from "../../../server/requests.ts";
import createWorkflowRoutes from "../../../server/routes/workflow-routes.ts";
import { GetAddFlag } from "../../app/context.ts";
import { defaultFormId, moduleHooks, type RequestActionHooks } from "../../app/hook-registry.ts";
import { pageUi } from "../../app/page-ui.ts";
import { CConfig } from "../../core/config.ts";
import { GetCreateFromModelCb, GetSaveOrSubmitCb, SetWfePrecursorFromModel } from "../../public/globals/precursor.ts";
import { CWorkflowCtl } from "../controllers.ts";
import type { AwaitResponse, Field, FormContext } from "../forms/field.ts";
import { fieldSet, textBox } from "../forms/field-types.ts";
import { defineFormModel } from "../forms/form-model.ts";
import { registerRequestType } from "../forms/register-workflow.ts";
import { linkRequests, type RequestPicker } from "../forms/request-picker.ts";
import type { CWorkFlow } from "../model/workflow.ts";
import { approvalStepsOf, availableActionsOf, ensureTypeCanBeShown } from "./request-info.ts";
import { CWorkFlowPanel } from "./workflow-panel.ts";

/**
 * Ids of people on the test server. `employee` makes the requests, and `manager` and `clerk`
 * decide in the first and second step.
 */
const [employee, manager, clerk] = [1, 2, 3];
/**
 * The id of the scheme that most tests choose for a new request.
 */
const office = 2;
const plain = { name: "", type: 4294967295, columns: {}, steps: [{ approverCode: "M,1" }] };
/** A scheme whose type no module has registered. */
const unknownScheme = () => serverRequests().addScheme({ ...plain, type: 1 });
/**
 * Start of the addresses of the request calls. Tests put a method before it to make one call fail,
 * and a name after it to count calls.
 */
const call = "/KVB/GEN/WFE/";

let server: InProcessServer;
let panel: CWorkFlowPanel;
let boxes: string[];

/** Opens the panel as the given user. */
async function as(userId: number): Promise<void> {
  panel = await openRequestsPanel(server, userId);
}

// The server and its sample requests are new for each test, so changes to stored requests don't
// reach the next one.
beforeEach(async () => {
  server = startInProcessServer([createWorkflowRoutes]);
  boxes = [];
  // Each box is answered with `ok` at once, so code that asks something doesn't wait. Tests about
  // refusing replace this function.
  pageUi.showBox = ({ markup, done }) => {
    boxes.push(markup);
    done?.("ok");
  };
  // The registry is shared by all tests in the file. Without this reset a hook of an earlier test,
  // such as one that never lets a submit continue, would still apply.
  for (const name of ["BeforeSubmit", "OnSubmit", "OnSave", "OnApprove"] as const)
    moduleHooks.addActionHook(defaultFormId, name, null!);
  await as(employee);
});

const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time));
const settled = () => pause(5);

/**
 * Compares the end of the recorded call, so the method in front of the address doesn't matter.
 */
const countCalls = (name: string) => server.calls.filter((one) => one.endsWith(call + name)).length;
const serverRequests = () => requestStoreOf(server.company);
/**
 * The newest request comes first, so `own()[0]` is the one that a test has just created.
 */
const own = () => serverRequests().listRequests(server.company.people.get(employee)!, { nExportFor: 0 });
const field = (name: string) => panel.findField(name) as Field;

/**
 * Hooks may reach the request through the panel or through its manager. Both must give the same
 * object, not just one with an equal id.
 */
const isPanelOf = (receiver: unknown, request: CWorkFlow) =>
  receiver instanceof CWorkFlowPanel && receiver.iCurWf === request && receiver.requestMgr.GetCurWf() === request;

async function choose(scheme: number): Promise<void> {
  panel.cmbScheme.SetValue({ value: scheme });
  await panel.OnSchemeChange();
  // The form is built after the scheme has loaded. Fields can be looked up and filled once its
  // state is `ready`.
  await vi.waitFor(() => expect(panel.pnlRequestInfoForm.editedForm?.state).toBe("ready"));
}

async function write(name: string): Promise<void> {
  await panel.openOrCreateRequest();
  await choose(office);
  field("用品_名称").input(name);
  field("用品_数量").input(3);
}

describe("submitting a request", () => {
  it("runs the type's hooks in their order, and each can stop the action", async () => {
    const order: unknown[] = [];
    // Registers a hook that notes its name and whether `this` is the panel, and then runs the
    // given function. It has to be an ordinary function, as an arrow function wouldn't receive the
    // `this` under test. Registering the same name again replaces the earlier hook.
    const on = <E extends keyof RequestActionHooks>(
      name: E,
      hook: (given: Parameters<RequestActionHooks[E]>[0]) => unknown,
    ) =>
      moduleHooks.addActionHook(defaultFormId, name, function (this: unknown, given: never) {
        order.push(name, isPanelOf(this, panel.iCurWf));
        return hook(given);
      } as RequestActionHooks[E]);
    await write("笔");
    let answer: unknown = false;
    // The id equals that of a request in the store, so the request has already been created when
    // this hook runs. `answer` is read at each call, which lets the test change the outcome
    // without registering again.
    on("BeforeSubmit", ({ nWfID, cfgFormData }) => {
      order.push(nWfID === own()[0]!.id, cfgFormData.ReadString("用品", "名称"));
      return answer;
    });
    on("OnSubmit", () => {});
    await panel.OnSubmitBtn();
    // The two true values are the check of `this` and the comparison of the ids. `OnSubmit` is
    // missing, because a false answer from `BeforeSubmit` ends the action first.
    expect(order).toEqual(["BeforeSubmit", true, true, "笔"]);
    expect([own()[0]!.state, panel.currentPage, panel.shownRequest.state.isBusy, GetAddFlag("bAddWorkFlow")]).toEqual([
      RequestState.preparing,
      "edit",
      false,
      false,
    ]);
    // undefined is no refusal, so `OnSubmit` runs this time. It doesn't call the function that
    // continues, and nothing is sent. The test doesn't await the action, but the panel must be
    // usable again anyway.
    answer = undefined;
    void panel.OnSubmitBtn();
    await settled();
    expect([countCalls("Submit"), panel.shownRequest.state.isBusy]).toEqual([0, false]);
    on("OnSubmit", async () => false);
    await panel.OnSubmitBtn();
    expect([countCalls("Submit"), panel.shownRequest.state.isBusy]).toEqual([0, false]);
    // a hook may let the action continue after its own promise has resolved
    on("OnSubmit", async (goOn) => void setTimeout(goOn));
    // Notes the state on the server and a field of the form: the request is already submitted at
    // this point, and the form can still be read.
    on("OnAfterSubmit", () => order.push(own()[0]!.state, field("用品_名称").value));
    order.length = 0;
    await panel.OnSubmitBtn();
    // The booleans come from the checks of `this` and of the id, which were compared above. What
    // is left is the order of the hooks.
    expect(order.filter((one) => typeof one !== "boolean")).toEqual([
      "BeforeSubmit",
      "笔",
      "OnSubmit",
      "OnAfterSubmit",
      RequestState.submitted,
      "笔",
    ]);
    // Four attempts have created one request. The later ones continue with the request that the
    // first had created.
    expect([countCalls("Create"), countCalls("Submit"), panel.currentPage]).toEqual([1, 1, "main"]);
  });

  it("happens once for several taps", async () => {
    const before = own().length;
    await write("笔");
    // Both start before either has finished. The first one wins, and the save is dropped: the
    // count of `SaveDraft` below is 0.
    const taps = [panel.OnSubmitBtn(), panel.saveAndCloseRequest()];
    // another tap while the request is being sent
    moduleHooks.addActionHook(defaultFormId, "OnSubmit", async (goOn: () => void) => goOn());
    const { SubmitWorkFlow } = panel.requestMgr;
    panel.requestMgr.SubmitWorkFlow = async (...given) => {
      await settled();
      taps.push(panel.OnSubmitBtn());
      return SubmitWorkFlow(...given);
    };
    // The third tap joins the list while the request is being sent. `Promise.all` takes the
    // entries that are there when it is called, so the first action has to be finished before.
    await taps[0];
    await Promise.all(taps);
    expect([own().length - before, countCalls("Create"), countCalls("SaveDraft"), countCalls("Submit"), boxes]).toEqual(
      [1, 1, 0, 1, []],
    );
  });

  it("loses no input and creates no second request if the server fails", async () => {
    const before = own().length;
    await write("笔");
    // The order matters: first the request can't be created, then it is created but its form can't
    // be saved, and then it can't be submitted. Each failure starts from what the previous attempt
    // left behind.
    for (const [method, name, act] of [
      ["POST", "Create", () => panel.saveAndCloseRequest()],
      ["PUT", "SaveDraft", () => panel.saveAndCloseRequest()],
      ["POST", "Submit", () => panel.OnSubmitBtn()],
    ] as const) {
      server.refusedCalls.add(`${method} ${call}${name}`);
      await act();
      // After each failure there is one message, the page stays open, the buttons work again and
      // the text is still in the field.
      expect([boxes.length, panel.currentPage, panel.shownRequest.state.isBusy, field("用品_名称").value]).toEqual([
        1,
        "edit",
        false,
        "笔",
      ]);
      boxes = [];
      server.refusedCalls.clear();
    }
    await panel.saveAndCloseRequest();
    // The last save succeeds, and all four attempts together have added one request.
    expect([own().length - before, own()[0]!.form.ReadString("用品", "名称")]).toEqual([1, "笔"]);
  });

  it.each([
    ["saveAndCloseRequest", RequestState.preparing],
    ["OnSubmitBtn", RequestState.submitted],
  ] as const)("continues with its own input if the user starts another request during %s", async (act, end) => {
    // `"0"` is the id that stands for no successor. The request must not have one yet, as the test
    // checks that it gets the new one.
    const rejected = own().find(({ state, successorId }) => state === RequestState.rejected && successorId === "0")!;
    for (const event of ["OnSave", "OnSubmit"] as const) {
      moduleHooks.addActionHook(defaultFormId, event, async function (this: CWorkFlowPanel, goOn: () => void) {
        // Saving and submitting each use one of the two hooks, so both get this function. The
        // action continues only if linking has succeeded. `this` must lead to the request of the
        // action, even when the panel already shows another.
        if (await linkRequests(this.pnlRequestInfoForm.editedForm!.requestPickers, this.requestMgr.GetCurWf().stId))
          goOn();
      });
    }
    await write("笔");
    const picker = { link: undefined, bNeedSetRefBy: true, value: rejected.id } as RequestPicker;
    // The spy sits on this one form object. The form that is opened during the action has its own
    // pickers, so a link can come only from the first request.
    vi.spyOn(panel.pnlRequestInfoForm.forms[0]!, "requestPickers", "get").mockReturnValue([picker]);
    const create = panel.requestMgr.CreateWorkFlow;
    // Just before the request is created, the user leaves and fills in another new one. The action
    // still has to use the input it started with.
    panel.requestMgr.CreateWorkFlow = async function (...given) {
      panel.GoBack();
      await write("纸");
      return create.apply(this, given);
    };
    await panel[act]();
    // The newest stored request contains the first input and is linked to the rejected one.
    const [{ id, state, form }] = own() as [ReturnType<typeof own>[0]];
    expect([state, form.ReadString("用品", "名称"), rejected.successorId]).toEqual([end, "笔", id]);
    // The second input is untouched: the panel still shows it as a request without an id, because
    // it was never sent.
    expect([panel.currentPage, panel.iCurWf.stId, field("用品_名称").value, boxes]).toEqual(["edit", "", "纸", []]);
  });

  it("doesn't submit another request that was opened meanwhile", async () => {
    await write("笔");
    const other = own().find(({ state }) => state === RequestState.preparing)!;
    const before = other.form.toIni();
    // Submitting waits for uploads, so opening the other draft at this point changes the panel in
    // the middle of the action.
    panel.shownRequest.filesPanel.upload.waitForUploads = () => panel.openOrCreateRequest(other.id).then(() => true);
    await panel.OnSubmitBtn();
    // The other draft is now on the screen. Neither its form nor its state may have changed,
    // although it could have been submitted.
    expect([panel.iCurWf.stId, other.form.toIni(), other.state]).toEqual([other.id, before, RequestState.preparing]);
  });

  it.each([
    [
      "it was created by its first attachment",
      async () => void (await panel.shownRequest.filesPanel.upload.options.address!()),
    ],
    ["the server has refused to submit it", () => panel.OnSubmitBtn()],
  ])("shows the new request in the list even if %s", async (_, begin) => {
    await write("笔");
    // Both cases leave a request that exists on the server but wasn't submitted. The refusal has
    // an effect only in the case that submits.
    server.refusedCalls.add(`POST ${call}Submit`);
    await begin();
    await settled();
    const { stId } = panel.iCurWf;
    panel.pnlRequestInfoForm.clearForms();
    panel.GoBack();
    await settled();
    // The new request must be in the first row of the list, even though no save or submit has
    // succeeded.
    expect(panel.requestLists.requests.rows[0]!.IdDisplayValue).toBe(stId);
  });

  it("needs a scheme, which can't be changed after the request was created", async () => {
    await panel.openOrCreateRequest();
    await panel.saveAndCloseRequest();
    // Without a scheme the panel notes what is missing and sends nothing, so no empty request is
    // created.
    expect([panel.shownRequest.state.missingInput, countCalls("Create")]).toEqual(["scheme", 0]);
    await choose(office);
    // an upload and a save at the same time create one request
    const address = panel.shownRequest.filesPanel.upload.options.address!();
    await panel.saveAndCloseRequest();
    expect(countCalls("Create")).toBe(1);
    // The upload and the save share one creation: the address contains the id of the single new
    // request.
    expect(await address).toContain(`${call}ATT/AddTo?wf_id=${own()[0]!.id}&`);
    await panel.openOrCreateRequest(own()[0]!.id);
    expect([panel.cmbScheme.state.readOnly, panel.cmbScheme.GetValue()]).toEqual([true, office]);
    // The scheme comes with the opened request, including the path of its approvers, which starts
    // with the first step.
    expect(panel.iCurWf.cfgScheme.ReadString("Approver Path\\00", "Def.")).toBe("M,1");
  });

  it("waits for the form of the chosen scheme", async () => {
    await panel.openOrCreateRequest();
    panel.cmbScheme.SetValue({ value: office });
    // Not awaited, so the save starts while the form is still being loaded. The section must be in
    // the stored form all the same.
    void panel.OnSchemeChange();
    await panel.saveAndCloseRequest();
    expect([countCalls("SaveDraft"), own()[0]!.form.IsSubkeyExist("用品")]).toEqual([1, true]);
  });

  it("clears the form if another scheme is chosen, also if that can't be loaded", async () => {
    await write("笔");
    // The scheme can't be loaded after another had been filled in. The old form must not be saved
    // under the new choice, so neither a scheme nor a form is left, and saving reports the missing
    // scheme.
    server.refusedCalls.add("POST /KVB/LCore/WFS/Get");
    panel.cmbScheme.SetValue({ value: 1 });
    await panel.OnSchemeChange();
    await panel.saveAndCloseRequest();
    expect([panel.shownRequest.state.missingInput, countCalls("Create"), boxes.length]).toEqual(["scheme", 0, 1]);
    server.refusedCalls.clear();
    // Neither scheme can be shown: one has a type that isn't registered, the other is marked as an
    // extension. Each choice is undone and adds one box, which makes three with the failed load
    // above.
    for (const { id } of [unknownScheme(), serverRequests().addScheme({ ...plain, extension: true })]) {
      panel.cmbScheme.SetValue({ value: id });
      await panel.OnSchemeChange();
      expect([panel.cmbScheme.GetValue(), panel.pnlRequestInfoForm.forms.length]).toEqual(["", 0]);
    }
    expect(boxes).toHaveLength(3);
  });
});

it("a form that could not be built doesn't overwrite the saved one", async () => {
  const type = 771;
  const scheme = serverRequests().addScheme({
    name: "",
    type,
    columns: new CConfig(),
    steps: [{ approverCode: "M,1" }],
  });
  const form = new CConfig();
  form.WriteString("A", "B", "kept");
  const stored = serverRequests().addSampleRequest({
    scheme,
    applicantId: employee,
    state: RequestState.preparing,
    daysAgo: 0,
    form,
  });
  // Read each time the form loads, so the same type first fails and later succeeds.
  let fails = true;
  registerRequestType({
    id: type,
    title: "",
    model: class extends defineFormModel({ A: fieldSet("A", { B: textBox("B") }) }) {},
    // When `fails` is false there is nothing to wait for and the form is built at once. Otherwise
    // the answer with `bOk: false` makes loading fail.
    load: (_: FormContext, ask: AwaitResponse) =>
      fails && ask(Promise.resolve({ bOk: false, stErrId: "err.network", stErrMsg: "" }), "err.wfe.load"),
  } as never);
  await panel.openOrCreateRequest(stored.id);
  await settled();
  await panel.saveAndCloseRequest();
  await panel.OnSubmitBtn();
  // Without a form its content is unknown. Sending an empty tree would erase the stored value, so
  // neither action may reach the server.
  expect([countCalls("SaveDraft"), countCalls("Submit"), stored.form.ReadString("A", "B")]).toEqual([0, 0, "kept"]);
  fails = false;
  await panel.openOrCreateRequest(stored.id);
  // saves before the form has loaded
  await panel.saveAndCloseRequest();
  // The save waits for the form, so it sends the loaded value and not an empty one.
  expect([countCalls("SaveDraft"), stored.form.ReadString("A", "B")]).toEqual([1, "kept"]);
});

describe("opening a request", () => {
  it("changes nothing until the request has loaded and can be shown", async () => {
    const [first, second, third] = own().map(({ id }) => id) as [string, string, string];
    await panel.openOrCreateRequest(first);
    // This request can be loaded, but its type isn't registered, so there is no form to show it
    // with.
    const old = serverRequests().addSampleRequest({
      scheme: unknownScheme(),
      applicantId: employee,
      state: RequestState.submitted,
      daysAgo: 0,
    });
    // Id `7` fails while loading, the other one after it. In both cases the panel and its manager
    // must still agree on the first request, and one message appears.
    for (const id of ["7", old.id]) {
      await panel.openOrCreateRequest(id);
      expect([panel.iCurWf.stId, panel.requestMgr.GetCurWf().stId, boxes.length]).toEqual([first, first, 1]);
      boxes = [];
    }
    // Of two overlapping calls the later one decides what is shown, whichever answer arrives
    // first.
    await Promise.all([panel.openOrCreateRequest(second), panel.openOrCreateRequest(third)]);
    expect([panel.iCurWf.stId, panel.shownRequest.state.isBusy]).toEqual([third, false]);
    // after "back" a late response doesn't open the request
    const late = panel.openOrCreateRequest(second);
    // Going to the main page makes the pending call outdated. Its answer changes neither the page
    // nor the current request, which is still the third.
    panel.ActiveMain();
    await late;
    expect([panel.currentPage, panel.iCurWf.stId]).toEqual(["main", third]);
  });

  it("waits for the modules that register the request types", async () => {
    const type = 772;
    const scheme = serverRequests().addScheme({
      name: "",
      type,
      columns: new CConfig(),
      steps: [{ approverCode: "M,1" }],
    });
    const { id } = serverRequests().addSampleRequest({
      scheme,
      applicantId: employee,
      state: RequestState.submitted,
      daysAgo: 0,
    });
    const lateController = new CWorkflowCtl();
    // The types count as loaded after 60 ms. Until then the type has no form, so opening the
    // request has to wait for this promise.
    lateController.requestTypesLoadPromise = new Promise((resolve) => setTimeout(resolve, 60)).then(() =>
      moduleHooks.addFormBuilder(type, () => {}),
    );
    // Built directly, because this panel needs the controller with the slow modules.
    panel = new CWorkFlowPanel(lateController);
    await panel.requestLists.reload();
    const row = () => panel.requestLists.requests.rows.find(({ ID }) => ID === id)!;
    expect(row().TypeDisValue).toBe("");
    // if a script fails to load, the error is about the network, not about the type
    const offlineController = new CWorkflowCtl();
    // Stands for a script that couldn't be fetched. The check must answer false and name the
    // network as the reason.
    offlineController.loadMissingRequestTypes = async () => false;
    expect(await ensureTypeCanBeShown(offlineController, type, false)).toBe(false);
    // `splice(0)` returns the boxes and empties the list, so the comparison at the end sees only
    // later ones.
    expect(boxes.splice(0)).toEqual(["err.network"]);
    moduleHooks.addRequestType({ nId: type, stName: "Late", bCanRevoke: false, stCategory: "" });
    await panel.openOrCreateRequest(id);
    // The row was loaded while the type had no name. It gets the name without the list being
    // loaded again.
    expect([panel.iCurWf.stId, row().TypeDisValue, boxes]).toEqual([id, "Late", []]);
  });

  it("shows the name of an approver who is newer than the page", async () => {
    const decided = own().find(({ decisions }) => decisions.length > 0)!;
    const id = 990;
    // The person is added after the panel has loaded its people, so the page doesn't know the id
    // of the decision yet.
    server.company.people.set(id, { ...server.company.people.get(manager)!, id, name: "何新" });
    decided.decisions[0]!.approverId = id;
    await panel.openOrCreateRequest(decided.id);
    // The name has to be fetched after the request is shown, so it appears a little later. The
    // title of the step's form must follow it.
    await vi.waitFor(() => expect(approvalStepsOf(panel.iCurWf)[0]![7]).toBe("何新"));
    expect(panel.pnlApproveInfoForm.forms[0]!.title).toBe("何新");
  });

  it("shows the step that has no approver", async () => {
    // An `approverId` of 0 marks a submitted request for which nobody could be found.
    const stuck = own().find(({ approverId, state }) => state === RequestState.submitted && approverId === 0)!;
    await panel.openOrCreateRequest(stuck.id);
    // The step is listed as the first one, with an error in the place of the approver's name.
    expect(approvalStepsOf(panel.iCurWf).map((step) => [step[1], step[4], step[7]])).toEqual([
      [0, expect.stringContaining(" - "), "err.wf.invalid_approver"],
    ]);
    // The step isn't among the approvals of the request itself, so code that needs it has to ask
    // `approvalStepsOf`.
    expect(panel.iCurWf.iApr.gApprovals).toEqual([]);
  });
});

describe("approving", () => {
  // Builds the same small tree for the request's columns, the fields of the steps and the sent
  // form. All of them therefore have a field called `Note_Text`, and the tests can tell whether
  // the right one is used.
  const noted = (value = "") => {
    const tree = new CConfig();
    tree.WriteString("Note", "Text", value);
    return tree;
  };

  // Creates a request with two steps and opens it as the first approver. The second step also has
  // default comments.
  async function passOn(): Promise<string> {
    const steps = [
      { approverCode: "M,1", fields: noted() },
      { approverCode: "R,2", fields: noted(), comments: "agreed" },
    ];
    const scheme = serverRequests().addScheme({ name: "", type: defaultFormId, columns: noted(), steps });
    const { id } = serverRequests().addSampleRequest({
      scheme,
      applicantId: employee,
      state: RequestState.submitted,
      daysAgo: 0,
      form: noted("mine"),
    });
    await as(manager);
    await panel.openOrCreateRequest(id);
    return id;
  }

  it("needs a choice, comments for a rejection, and the step's required values; sends only the step's form", async () => {
    const id = await passOn();
    const missing: string[] = [];
    // null means that nothing was chosen. 1 is a rejection, which needs comments. Neither attempt
    // may send anything.
    for (const result of [null, 1] as const) {
      panel.shownRequest.setDecision(result);
      await panel.submitDecision();
      missing.push(panel.shownRequest.state.missingInput);
    }
    expect(missing).toEqual(["decision", "comments"]);
    panel.shownRequest.setDecision(0);
    // The missing value belongs to the step's form, which isn't on the decision page, so the
    // failed attempt has to lead back to the form.
    panel.showDecisionPage();
    await panel.submitDecision();
    // the missing field is shown
    expect([countCalls("Approve"), panel.currentPage, field("Note_Text").required]).toEqual([0, "edit", true]);
    field("Note_Text").input("first");
    const sentValues: unknown[] = [];
    // The value must be `first`, from the step's own form, and not `mine`, which the applicant
    // entered under the same name. A decision of 0 arrives as `bIsApprove` true.
    moduleHooks.addActionHook(defaultFormId, "OnBeforeApprove", ({ cfgFormData, bIsApprove }) =>
      sentValues.push(cfgFormData.ReadString("Note", "Text"), bIsApprove),
    );
    // Two submits at the same time send one approval.
    await Promise.all([panel.submitDecision(), panel.submitDecision()]);
    expect([sentValues, countCalls("Approve"), panel.currentPage]).toEqual([["first", true], 1, "main"]);
    // the list of approvals is selected, also if the request was opened from elsewhere
    expect(panel.requestLists.state.shownList).toBe("approvals");
    expect(panel.requestLists.approvals.rows.some((row) => row.IdDisplayValue === id)).toBe(false);

    await as(clerk);
    await panel.openOrCreateRequest(id);
    // The second approver sees three fields of the same name: the applicant's, the first
    // approver's and their own, which is empty. `field` has to find the last, as it is the one to
    // be filled in.
    const notes = [...panel.pnlRequestInfoForm.forms, ...panel.pnlApproveInfoForm.forms].map(
      (form) => (form.findField("Note_Text") as Field).value,
    );
    expect([notes, field("Note_Text").value]).toEqual([["mine", "first", ""], ""]);
    // the scheme has default comments for this step
    expect(panel.shownRequest.state.comments).toBe("agreed");
    field("Note_Text").input("second");
    expect(panel.pnlApproveInfoForm.readFormInput().ReadString("Note", "Text")).toBe("second");
    // saves the decision as a draft; after a failure the request stays open
    server.refusedCalls.add(`PUT ${call}SaveApproveDraft`);
    await panel.saveDecisionDraft();
    expect([panel.currentPage, boxes.length, panel.shownRequest.state.isBusy]).toEqual(["edit", 1, false]);
    server.refusedCalls.clear();
    panel.shownRequest.state.comments = "later";
    await panel.saveDecisionDraft();
    // Opening the request again shows what was stored: the text of the step's form and the changed
    // comments, not the default ones of the scheme.
    await panel.openOrCreateRequest(id);
    expect([panel.currentPage, field("Note_Text").value, panel.shownRequest.state.comments]).toEqual([
      "edit",
      "second",
      "later",
    ]);
  });

  it("stays on the page if the server refuses", async () => {
    await passOn();
    // Everything that is required is filled in, so the attempt reaches the server and fails there.
    field("Note_Text").input("x");
    panel.shownRequest.setDecision(0);
    panel.showDecisionPage();
    server.refusedCalls.add(`POST ${call}Approve`);
    await panel.submitDecision();
    expect([panel.currentPage, panel.shownRequest.state.isBusy, boxes.length]).toEqual(["approve", false, 1]);
  });
});

describe("the lists", () => {
  const rowOf = (id: string) => panel.requestLists.requests.rows.find(({ IdDisplayValue }) => IdDisplayValue === id);

  it("are refreshed when the user opens them, and remove deleted requests", async () => {
    // Acts on the store directly, past the panel, so the panel can learn of the changes only from
    // a refresh or a failed call.
    const acting = { user: server.company.people.get(employee)!, push: () => {} };
    const [listed, open] = [
      serverRequests().createRequest(acting, office).id,
      serverRequests().createRequest(acting, office).id,
    ];
    panel.requestLists.invalidateLoadedLists();
    await vi.waitFor(() => expect(rowOf(listed)).toBeDefined());
    // The state of a listed request changes on the server. The refresh must update the existing
    // row as well as add new ones.
    const waiting = own().find(({ state }) => state === RequestState.submitted)!;
    waiting.state = RequestState.approved;
    panel.requestLists.invalidateLoadedLists();
    await vi.waitFor(() => expect(rowOf(waiting.id)?.State).toBe(RequestState.approved));
    // the list isn't reloaded while the user has scrolled down
    panel.requestLists.requests.onTopChanged(false);
    await panel.openOrCreateRequest(open);
    // Both requests disappear on the server while the list isn't being reloaded. The failed save
    // of one and the failed opening of the other must each remove their row and show a message.
    for (const id of [listed, open]) serverRequests().removeRequest(acting, id);
    await panel.saveAndCloseRequest();
    await panel.openOrCreateRequest(listed);
    expect([rowOf(listed), rowOf(open), boxes.length]).toEqual([undefined, undefined, 2]);
  });
});

describe('"Renew from this" and removing', () => {
  // Searched for at each use, because the tests change the stored requests.
  const revoked = () => own().find(({ state }) => state === RequestState.revoked)!;
  const menu = () => availableActionsOf(panel).map(({ key }) => key);

  it("creates one new request, which is linked to the rejected one", async () => {
    const name = "Precursor";
    const scheme = revoked().scheme;
    // The new column gives the scheme a place for the id of the request that is being replaced.
    scheme.columns.WriteQWord("用印信息", name, "0");
    const hookArgs: unknown[] = [];
    // The hook gets the id and the form of the old request, while `this` already shows the new
    // one.
    moduleHooks.addFollowUpRequestHook(defaultFormId, function (this: CWorkFlowPanel, from) {
      hookArgs.push(
        from.nModelWfeId,
        from.cfgModelForm.ReadString("用印信息", "文件名称"),
        isPanelOf(this, panel.iCurWf),
      );
      // The name belongs to no field of the form. The callback has to cope with that, and the new
      // request must still be created.
      GetCreateFromModelCb({ stPrecursorId: "用印信息_Nothing" })!.call(this, from);
    });
    const { id } = revoked();
    const before = own().length;
    await panel.openOrCreateRequest(id);
    expect(menu()).toEqual(["Renew from this"]);
    // When the new request can't be created, the old one stays open and the same action is offered
    // again.
    server.refusedCalls.add(`POST ${call}Create`);
    await panel.createSuccessorRequest();
    expect([panel.iCurWf.stId, boxes.length, menu()]).toEqual([id, 1, ["Renew from this"]]);
    server.refusedCalls.clear();
    // Two taps create one request, and the hook runs once. The menu then offers the actions of a
    // draft.
    await Promise.all([panel.createSuccessorRequest(), panel.createSuccessorRequest()]);
    expect([own().length - before, hookArgs, menu()]).toEqual([
      1,
      [id, "框架协议", true],
      ["Save", "Submit", "Remove"],
    ]);
    expect(field("用印信息_文件名称").value).toBe("框架协议");
    const goOn = vi.fn();
    // The named field is a text and not a picker of requests, so there is nothing to link. The
    // action continues without a call to the server.
    await GetSaveOrSubmitCb({ stPrecursorId: "用印信息_文件名称" })!.call(panel, goOn);
    expect([goOn.mock.calls.length, countCalls("SetRefBy")]).toEqual([1, 0]);
  });

  it("opens the new request that the user has created elsewhere", async () => {
    const { id, applicant, scheme } = revoked();
    await panel.openOrCreateRequest(id);
    const acting = { user: applicant, push() {} };
    // The successor is created and linked on the server after the panel has loaded the old
    // request, so the panel doesn't know of it. The action must find and open it instead of
    // creating another.
    const successor = serverRequests().createRequest(acting, scheme.id, id);
    serverRequests().linkPrecursor(acting, id, successor.id);
    const before = own().length;
    await panel.createSuccessorRequest();
    expect([panel.iCurWf.stId, own().length, boxes]).toEqual([successor.id, before, []]);
  });

  it("somebody else's draft can't be changed", async () => {
    await panel.openOrCreateRequest(own().find(({ state }) => state === RequestState.preparing)!.id);
    expect(menu()).toEqual(["Save", "Submit", "Remove"]);
    // The same draft offers no action once the applicant is somebody else.
    panel.iCurWf.nApplicant = manager;
    expect(menu()).toEqual([]);
  });

  it("third-party forms can set the request to which a new one is linked", () => {
    const preset = vi.fn();
    const other = { findField: () => ({ control: "request", preset }) } as unknown as CWorkFlowPanel;
    const template = { nModelWfeId: "3", cfgModelForm: new CConfig() };
    // The panel may be given as the first argument or as `this`. The callback takes the id of the
    // old request, `3`, unless its options name one, as with `4`.
    SetWfePrecursorFromModel(other, "A_Precursor", "1");
    SetWfePrecursorFromModel.call(other, "A_Precursor", "2");
    GetCreateFromModelCb({ stPrecursorId: "A_Precursor" })!.call(other, template);
    GetCreateFromModelCb({ stPrecursorId: "A_Precursor", stPrecursor: "4" })!.call(other, template);
    expect(preset.mock.calls.flat()).toEqual(["1", "2", "3", "4"]);
  });

  it("removes a request after the user has confirmed", async () => {
    const [draft] = own();
    const isListed = () => panel.requestLists.requests.rows.some(({ IdDisplayValue }) => IdDisplayValue === draft!.id);
    // the list isn't reloaded while the user has scrolled down
    panel.requestLists.requests.onTopChanged(false);
    await panel.openOrCreateRequest(draft!.id);
    // Declining the question leaves the request in place and the page open.
    pageUi.showBox = ({ done }) => done?.("cancel");
    await panel.RemoveWfe();
    expect([own().includes(draft!), panel.currentPage]).toEqual([true, "edit"]);
    pageUi.showBox = ({ done }) => done?.("ok");
    // The user agrees but the server refuses, so the row must not be removed before the server has
    // answered.
    server.refusedCalls.add(`DELETE ${call}Remove`);
    await panel.RemoveWfe();
    expect([isListed(), panel.currentPage]).toEqual([true, "edit"]);
    server.refusedCalls.clear();
    await panel.RemoveWfe();
    // The row is gone although the list isn't being reloaded, so removing has to update the list
    // itself.
    expect([own().includes(draft!), isListed(), panel.currentPage]).toEqual([false, false, "main"]);
  });
});

it("a filter becomes active when the filtered list has loaded, and inactive when the full list has", async () => {
  const list = `POST ${call}RetriveList`;
  const { requestLists } = panel;
  requestLists.requests.filter.isFormShown = true;
  requestLists.requests.filter.query.nState = RequestState.rejected;
  server.refusedCalls.add(list);
  // After a failure the old rows are still shown. The filter must not count as active, and its
  // form stays open for another try.
  await requestLists.requests.applyQuery();
  expect([requestLists.requests.filter.isActive, requestLists.requests.filter.isFormShown]).toEqual([false, true]);
  server.refusedCalls.clear();
  await requestLists.requests.applyQuery();
  expect([requestLists.requests.filter.isActive, requestLists.requests.filter.isFormShown]).toEqual([true, false]);
  expect(new Set(requestLists.requests.rows.map((row) => row.State))).toEqual(new Set([RequestState.rejected]));
  server.refusedCalls.add(list);
  // Clearing fails as well, and the rows are still the filtered ones, so the filter remains
  // active.
  await requestLists.requests.clearQuery();
  expect(requestLists.requests.filter.isActive).toBe(true);
  server.refusedCalls.clear();
  await requestLists.requests.clearQuery();
  expect([requestLists.requests.filter.isActive, requestLists.requests.rows.length]).toEqual([false, 20]);
});

it("a filter becomes inactive if the full list is loaded by a retry", async () => {
  const list = `POST ${call}RetriveList`;
  const { requests } = panel.requestLists;
  requests.filter.query.nState = RequestState.rejected;
  await requests.applyQuery();
  // A lost call is tried again later, unlike a refused one. Until that succeeds, the rows and the
  // filter's state must keep matching each other.
  server.lostCalls.add(list);
  await requests.clearQuery();
  expect([requests.filter.isActive, requests.rows.every((row) => row.State === RequestState.rejected)]).toEqual([
    true,
    true,
  ]);
  server.lostCalls.clear();
  // The test starts no further load. The retry itself has to bring the full list and switch the
  // filter off, for which it has 3 seconds.
  await vi.waitFor(() => expect([requests.filter.isActive, requests.rows.length]).toEqual([false, 20]), 3000);
});

it("closing the filter form discards values that weren't applied, also if the list was refreshed with them", async () => {
  const { requestLists } = panel;
  requestLists.requests.filter.isFormShown = true;
  requestLists.requests.filter.query.nState = RequestState.rejected;
  // A refresh uses the values as they stand in the filter form, so the rows become filtered
  // although nobody has applied the filter.
  panel.onRequestsChangedOnServer();
  await vi.waitFor(() =>
    expect(requestLists.requests.rows.every((row) => row.State === RequestState.rejected)).toBe(true),
  );
  // The filter was never active, yet closing has to load the full list again, because the refresh
  // has replaced it with filtered rows.
  await requestLists.requests.clearQuery();
  expect([requestLists.requests.filter.isActive, requestLists.requests.rows.length]).toEqual([false, 20]);
});

it("the latest of several overlapping filter changes counts", async () => {
  const { requestLists } = panel;
  const ask = () => {
    requestLists.requests.filter.query.nState = RequestState.rejected;
    return requestLists.requests.applyQuery();
  };
  // The three changes overlap, and the last one asks for rejected requests, so both the rows and
  // the filter's state must follow it. Below, the same is tried with clearing as the last change.
  await Promise.all([ask(), requestLists.requests.clearQuery(), ask()]);
  expect([requestLists.requests.filter.isActive, new Set(requestLists.requests.rows.map((row) => row.State))]).toEqual([
    true,
    new Set([RequestState.rejected]),
  ]);
  await requestLists.requests.clearQuery();
  await Promise.all([ask(), requestLists.requests.clearQuery()]);
  expect([requestLists.requests.filter.isActive, requestLists.requests.rows.length]).toEqual([false, 20]);
});
