// @vitest-environment jsdom
/** Hooks and rules of request types while requests are saved, submitted and approved. */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { type InProcessServer, startInProcessServer } from "../../../server/for-tests/in-process.ts";
import { openRequestsPanel } from "../../../server/for-tests/open-panel.ts";
import { RequestState, requestStoreOf } from "../../../server/requests.ts";
import createWorkflowRoutes from "../../../server/routes/workflow-routes.ts";
import { makeColumnTree, makeTree } from "../../../server/trees.ts";
import { moduleHooks } from "../../app/hook-registry.ts";
import { type BoxContent, pageUi } from "../../app/page-ui.ts";
import { setRestoredInput } from "../../app/unsaved-input.ts";
import { CConfig } from "../../core/config.ts";
import { startNavigation } from "../../ui/pending-navigation.ts";
import type { Field, Form, FormContext, RequestType, Rows } from "../forms/field.ts";
import { choice, fieldSet, number, requestPicker, rowList, textBox } from "../forms/field-types.ts";
import { asFormField } from "../forms/form-field.ts";
import { defineFormModel } from "../forms/form-model.ts";
import { registerRequestType } from "../forms/register-workflow.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

/**
 * The mock factory below is moved above the imports, so the array it writes to has to be created
 * by `vi.hoisted`, which runs just as early.
 */
const reported = vi.hoisted(() => [] as unknown[]);
// Errors that would be thrown again later are collected as strings instead, so a test can compare
// what was reported, and in which order, without the test run failing.
vi.mock("../../core/rethrow.ts", () => ({
  rethrowLater: (error: unknown) => reported.push(String(error)),
  // An error ends up in `reported` and the caller gets undefined, so the code after a failing hook
  // goes on.
  runSafely(run: () => unknown) {
    try {
      return run();
    } catch (error) {
      reported.push(String(error));
      return undefined;
    }
  },
}));

const [employee, manager] = [1, 2];
const type = 781;
let server: InProcessServer;
let panel: CWorkFlowPanel;
let boxes: BoxContent[];

/**
 * Replaces the shared `panel` but keeps the server. A second call within a test therefore acts as
 * a reload of the page, or as another user who sees what was stored before.
 */
async function as(userId: number): Promise<void> {
  panel = await openRequestsPanel(server, userId);
}

// Each test gets its own server and store. `reported` is emptied in place, because the mock holds
// on to this very array and a new one would stay empty.
beforeEach(async () => {
  server = startInProcessServer([createWorkflowRoutes]);
  boxes = [];
  reported.length = 0;
  // Boxes are only collected here, not answered. A save that asks something stays pending until
  // the test calls `done` or `dismissed` of the collected box.
  pageUi.showBox = (box) => void boxes.push(box);
  await as(employee);
});

/**
 * A timer of 5 ms lets the promises and short timers that are already under way finish first. It
 * is also what the task and the hook in the first test wait for.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve, 5));
/**
 * Looks the field up in the current `panel` at each call, so it still finds the right one after
 * `as` or after another request was opened.
 */
const field = (name: string) => panel.findField(name) as Field;

/**
 * `Grid` is a list of rows whose two cells are both required. A row with just one of them filled
 * is what the tests below call incomplete.
 */
class CWftTrip extends defineFormModel({
  Trip: fieldSet("Trip", { To: textBox("To"), Days: number("dword", "Days") }),
  Costs: fieldSet("Costs", {
    Grid: rowList({
      Item: choice("text", "Item", { required: true }),
      Sum: number("double", "Sum", { required: true }),
    }),
  }),
}) {}

/** Opens a draft of a type with the given rules and events. */
async function draft(declared: Partial<RequestType>) {
  // `declared` is spread last, so a test can add rules and events or replace the model itself.
  registerRequestType({ id: type, title: "Trip", model: CWftTrip, ...declared } as never);
  // The cells of `Grid` are declared directly under `Costs`. The rows themselves are stored in
  // numbered subkeys, such as `Costs\0000`.
  const columns = { Trip: { To: "text", Days: "dword" }, Costs: { Item: "text", Sum: "double" } } as const;
  const scheme = requestStoreOf(server.company).addScheme({
    name: "",
    type,
    columns,
    steps: [{ approverCode: "M,1" }],
  });
  const request = requestStoreOf(server.company).addSampleRequest({
    scheme,
    applicantId: employee,
    state: RequestState.preparing,
    daysAgo: 0,
    form: { Trip: { To: "Xi'an", Days: 2 } },
  });
  // The rules and fields belong to the form that is built on opening, so the draft is returned
  // after that form has had time to load.
  await panel.openOrCreateRequest(request.id);
  await settled();
  return request;
}

describe("submitting", () => {
  it("waits for running tasks, calls BeforeSubmit, and sends the tree with its changes", async () => {
    const eventValues: unknown[] = [];
    const request = await draft({
      rules: {
        Trip({ fields, on, task }: Form) {
          const days = fields.Trip!.Days as Field;
          // Entering a destination starts a task that sets `Days` to 9 only after 5 ms. A submit
          // that follows the input at once would still read the stored 2 if it didn't wait for the
          // task.
          on(
            [fields.Trip!.To as Field],
            task(async () => {
              await settled();
              days.value = 9;
            }),
          );
        },
      },
      events: {
        async BeforeSubmit(form, value) {
          await settled();
          // Recorded before the decision is made, so the values show what the hook was given even
          // when it refuses.
          eventValues.push(value.nWfID === request.id, value.cfgFormData.ReadDWord("Trip", "Days"));
          const isAllowed = (form.fields.Trip!.To as Field).value !== "nowhere";
          // The hook changes a copy and puts it back into `value`. What is submitted must come
          // from `value.cfgFormData` after the hook has run, not from a tree that was read before.
          const cfgFormData = value.cfgFormData.copySubtree();
          cfgFormData.WriteString("Trip", "To", "by script");
          value.cfgFormData = cfgFormData;
          return isAllowed;
        },
      },
    });
    // The first attempt is refused by the hook: `nowhere` makes it return false. The request stays
    // a draft, the form stays open and the panel is no longer busy, so a second attempt is
    // possible.
    field("Trip_To").input("nowhere");
    await panel.OnSubmitBtn();
    expect([eventValues, request.state, panel.currentPage, panel.shownRequest.state.isBusy]).toEqual([
      [true, 9],
      RequestState.preparing,
      "edit",
      false,
    ]);
    field("Trip_To").input("Kunming");
    await panel.OnSubmitBtn();
    // The field contains `Kunming`, but the server has stored `by script`, the value from the tree
    // that the hook put in place.
    expect([request.state, request.form.ReadString("Trip", "To")]).toEqual([RequestState.submitted, "by script"]);
  });

  it("calls the later events with the form that was sent, and ignores their errors", async () => {
    const eventValues: unknown[] = [];
    // Records its name, the value of the form's field and the event's second argument, and then
    // throws, so one run shows both the order of the events and that an error in the first doesn't
    // prevent the second.
    const note = (name: string) => (form: Form, value?: object) => {
      eventValues.push(name, (form.fields.Trip!.To as Field).value, value);
      throw new Error(name);
    };
    const events = { OnAfterSubmit: note("after"), OnFinished: note("finished") };
    const request = await draft({ events } as never);
    const { SubmitWorkFlow } = panel.requestMgr;
    // Wraps the real call to change the situation between the server's answer and the later
    // events: the request is already approved, which brings about `OnFinished`, and the panel
    // shows an empty new request.
    panel.requestMgr.SubmitWorkFlow = async (...given) => {
      const result = await SubmitWorkFlow(...given);
      request.state = RequestState.approved;
      // the user has opened another request meanwhile
      await panel.openOrCreateRequest();
      return result;
    };
    await panel.OnSubmitBtn();
    await settled();
    // Both events still read `Xi'an`, the value of the form that was sent. Had they been given the
    // form now on the screen, its field would be empty.
    expect(eventValues).toEqual(["after", "Xi'an", undefined, "finished", "Xi'an", { bIsApprove: true }]);
    expect([reported, panel.currentPage]).toEqual([["Error: after", "Error: finished"], "edit"]);
  });
});

it("a hook may save the draft before the request is submitted, also with other values", async () => {
  const request = await draft({ events: { BeforeSubmit: () => true } });
  moduleHooks.addActionHook(type, "OnSubmit", async function (this: CWorkFlowPanel, goOn) {
    // The hook reads the form itself, changes the result and stores it as a draft. Calling `goOn`
    // after that lets the submit continue.
    const { nWfID, cfgFormData } = this.shownRequest.makeSubmission({ read: this.pnlRequestInfoForm.readFormInput });
    cfgFormData.WriteString("Trip", "To", "by hook");
    await this.requestMgr.SaveFormDraft({ nWfID, cfgFormData });
    goOn();
  });
  field("Trip_To").input("Kunming");
  await panel.OnSubmitBtn();
  // The submit sends the values of the form, so `Kunming` replaces the hook's `by hook`. No box
  // may appear: the draft saved in between must not be taken for a change made by somebody else.
  expect([request.state, request.form.ReadString("Trip", "To"), boxes]).toEqual([
    RequestState.submitted,
    "Kunming",
    [],
  ]);
});

it("a third-party form is saved as its registered function returns it", async () => {
  const request = await draft({});
  // The builder creates no fields. It hands over a function that returns the tree to be stored,
  // and does so only while the form can be edited.
  moduleHooks.addFormBuilder(type, (_form, { bEditable }, owner) => {
    const tree = new CConfig();
    tree.WriteString("Trip", "To", "own page");
    if (bEditable) owner.setFormReader(() => tree);
  });
  await panel.openOrCreateRequest(request.id);
  await panel.saveAndCloseRequest();
  expect([request.form.ReadString("Trip", "To"), panel.currentPage]).toEqual(["own page", "main"]);
  // if the function that builds the form throws, the request can't be saved
  moduleHooks.addFormBuilder(type, () => {
    throw new Error("no page");
  });
  // Without a form there is nothing that could be read, so saving ends with one box and the page
  // stays open. The tree stored by the earlier save must remain.
  await panel.openOrCreateRequest(request.id);
  await panel.saveAndCloseRequest();
  expect([panel.currentPage, reported, boxes.length]).toEqual(["edit", ["Error: no page"], 1]);
  expect(request.form.ReadString("Trip", "To")).toBe("own page");
});

describe("incomplete rows", () => {
  it("are left out of a draft only if the user agrees, and aren't part of saved totals", async () => {
    // The rule writes the number of counted rows into `Days`, which makes it visible in the stored
    // form whether an incomplete row was part of a total.
    const Costs = ({ fields, on }: Form) => {
      const { Grid } = fields.Costs as unknown as { Grid: Rows };
      on([Grid], () => (fields.Trip!.Days as Field).input(Grid.counted.length));
    };
    const request = await draft({ rules: { Costs } as never });
    const grid = panel.findField("Costs_Grid") as unknown as Rows<Record<"Item" | "Sum", never>>;
    // Rows are looked up at each call, because the list grows: row 1 can be filled once row 0 has
    // content.
    const cell = (row: number, name: "Item" | "Sum") => grid.rows[row]![name] as unknown as Field;
    cell(0, "Item").input("Hotel");
    cell(0, "Sum").input(80);
    cell(1, "Item").input("Taxi");
    // Not awaited, since the save waits for the answer to the question about the row that has
    // `Taxi` but no sum.
    const saved = panel.saveAndCloseRequest();
    await settled();
    expect([boxes.length, boxes[0]!.buttons!.length]).toEqual([1, 2]);
    // `ok` means filling in the gaps. The save ends without storing anything, and the focus moves
    // to the first empty cell, the sum of row 1.
    boxes[0]!.done!("ok");
    await saved;
    const { editedForm } = panel.pnlRequestInfoForm;
    expect([
      editedForm!.focused === cell(1, "Sum"),
      panel.currentPage,
      request.form.IsSubkeyExist("Costs\\0000"),
    ]).toEqual([true, "edit", false]);
    // With `cancel` the same input is saved without row 1. Only `0000` is stored, and `Days` is 1
    // rather than 2, because the total counts complete rows.
    const again = panel.saveAndCloseRequest();
    await settled();
    boxes[1]!.done!("cancel");
    await again;
    expect(request.form.ObtainSubkey("Costs").listSubkeyNames()).toEqual(["0000"]);
    expect(request.form.ReadDWord("Trip", "Days")).toBe(1);
  });

  it("are restored after a reload, with texts that aren't numbers, without being sent", async () => {
    const request = await draft({});
    type Costs = Rows<Record<"Item" | "Sum", never>>;
    const rows = () => (panel.findField("Costs_Grid") as unknown as Costs).rows as unknown as Record<string, Field>[];
    // Gives five rows: complete, with no sum, with no sum, with a text that isn't a number, and
    // complete again. The second also loses its item below and so becomes an empty row between
    // filled ones.
    for (const [index, sum] of ["80", "", "", "12a", "2"].entries()) {
      rows()[index]!.Item!.input("Taxi");
      asFormField(rows()[index]!.Sum!).typeText(sum);
    }
    rows()[1]!.Item!.input("");
    asFormField(field("Trip_Days")).typeText("two");
    // The round trip through JSON leaves what a store of strings can keep. Anything that JSON
    // can't express would be missing after the restore.
    setRestoredInput({ requests: JSON.parse(JSON.stringify(panel.collectUnsavedInput())) });
    await as(employee);
    await panel.restoreRequests(startNavigation());
    // The empty second row keeps its place, so the later rows don't move up. The sixth is the
    // blank row at the end for further input.
    expect(rows().map(({ Item, Sum }) => [Item!.value, asFormField(Sum!).typedText])).toEqual([
      ["Taxi", "80"],
      ["", ""],
      ["Taxi", ""],
      ["Taxi", "12a"],
      ["Taxi", "2"],
      ["", ""],
    ]);
    // Restoring puts the input back into the form and still counts as unsaved, while the request
    // on the server has no rows.
    expect([
      request.form.ObtainSubkey("Costs").listSubkeyNames(),
      asFormField(field("Trip_Days")).typedText,
      panel.shownRequest.hasInput,
    ]).toEqual([[], "two", true]);
  });
});

it('"Renew from this" keeps rows that have become incomplete', async () => {
  const sections = {
    Trip: fieldSet("Trip", { Precursor: requestPicker("Precursor", { nState: 4 }) }),
    Costs: fieldSet("Costs", {
      Grid: rowList({ Item: textBox("Item"), Purpose: textBox("Purpose", { required: true }) }),
    }),
  };
  const rejected = await draft({ model: defineFormModel(sections) } as never);
  // `draft` declares the columns of the trip form, so the scheme gets those that belong to this
  // model before the request is opened again.
  rejected.scheme.columns = makeColumnTree({ Trip: { Precursor: "qword" }, Costs: { Item: "text", Purpose: "text" } });
  // Row `0000` has an item but no purpose. It was stored like this, although the model now
  // requires a purpose.
  rejected.form = makeTree({ Trip: { Precursor: 0n }, Costs: { Purpose: "", "0000": { Item: "Hotel" } } });
  rejected.state = RequestState.rejected;
  await panel.openOrCreateRequest(rejected.id);
  await panel.createSuccessorRequest();
  const successor = requestStoreOf(server.company).findRequest(rejected.successorId, rejected.applicant);
  // The two forms may differ in one place: the link, which was 0, now contains the id of the
  // rejected request. Comparing the whole text also proves that the incomplete row was copied.
  expect(successor.form.toIni()).toBe(rejected.form.toIni().replace("QWORD=0", `QWORD=${rejected.id}`));
  expect([boxes, panel.shownRequest.hasInput]).toEqual([[], false]);
});

describe("back", () => {
  it("asks whether to save if there is unsaved input", async () => {
    const request = await draft({});
    panel.GoBack();
    expect([panel.currentPage, boxes.length]).toEqual(["main", 0]);
    await panel.openOrCreateRequest(request.id);
    field("Trip_To").input("Kunming");
    panel.GoBack();
    expect([panel.currentPage, boxes.length]).toEqual(["edit", 1]);
    // Closing the box without an answer counts as staying: the form and its input remain, and the
    // next "back" asks again.
    boxes[0]!.dismissed!();
    await settled();
    expect(field("Trip_To").value).toBe("Kunming");
    panel.GoBack();
    boxes[1]!.done!("ok");
    await vi.waitFor(() => expect(panel.currentPage).toBe("main"));
    expect(request.form.ReadString("Trip", "To")).toBe("Kunming");
    await panel.openOrCreateRequest(request.id);
    // Remarks count as unsaved input too, so a third box appears even though no field of the form
    // was changed. `cancel` leaves without storing them.
    panel.shownRequest.state.remarks = "not to be kept";
    panel.GoBack();
    boxes[2]!.done!("cancel");
    await settled();
    expect([panel.currentPage, request.form.ReadString("", "Remarks")]).toEqual(["main", ""]);
  });
});

it("fields that only the scheme's options define show in the request form or in their approval step", async () => {
  const type = 782;
  // The fields are derived from the scheme: level 0 is the request form, and levels 1 and 2 are
  // the approval steps. Without a context there is no scheme to read, so the model has no
  // sections.
  const sections = (at?: FormContext) => {
    const level = at?.scheme.tree.getSubkeyOrEmpty(`CUST\\Fields\\${at.level}`) ?? new CConfig();
    const all = level
      .listSubkeyNames(false)
      .map((name) => [name, fieldSet(name, { Value: textBox(`${name} ${at!.level}`) })]);
    return Object.fromEntries(all);
  };
  registerRequestType({
    id: type,
    title: "Own",
    model: defineFormModel(sections),
    // Copies the fields of one level from the options into the form, so that the values entered
    // there have a place to be stored.
    addOptionFields: (form: CConfig, options: CConfig, level: number) =>
      form.Import("", options.getSubkeyOrEmpty(`Fields\\${level}`)),
  } as never);
  const options = new CConfig();
  // Puts `Wish` at level 0, `Second` at 2 and `First` at 1. The order of writing differs from the
  // levels, so a mix-up of position and level would show in the labels.
  for (const [level, name] of ["Wish", "Second", "First"].entries())
    options.WriteString(`Fields\\${[0, 2, 1][level]}\\${name}`, "Value", "");
  const steps = [{ approverCode: "M,1" }, { approverCode: "R,2" }];
  const scheme = requestStoreOf(server.company).addScheme({ name: "", type, columns: {}, options, steps });
  await panel.openOrCreateRequest();
  panel.cmbScheme.SetValue({ value: scheme.id });
  await panel.OnSchemeChange();
  field("Wish_Value").input("a desk");
  await panel.OnSubmitBtn();
  const [request] = requestStoreOf(server.company).listRequests(server.company.people.get(employee)!, {
    nExportFor: 0,
  });
  // The approvers act one after the other, each in a panel of their own. Each sees the applicant's
  // wish as well as the field of their own step, whose label ends with the level.
  for (const [user, name] of [
    [manager, "First"],
    [3, "Second"],
  ] as const) {
    await as(user);
    await panel.openOrCreateRequest(request!.id);
    await settled();
    expect([field("Wish_Value").value, field(`${name}_Value`).label]).toEqual([
      "a desk",
      `${name} ${name === "First" ? 1 : 2}`,
    ]);
    field(`${name}_Value`).input(`${name} is fine`);
    // 0 stands for approval here; after both steps the request is approved.
    panel.shownRequest.setDecision(0);
    await panel.submitDecision();
  }
  await as(employee);
  await panel.openOrCreateRequest(request!.id);
  await settled();
  expect([request!.state, field("First_Value").value, field("Second_Value").value]).toEqual([
    RequestState.approved,
    "First is fine",
    "Second is fine",
  ]);
});
