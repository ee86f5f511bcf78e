/*
 * Checks request forms from opening to saving, with one example request type that most tests
 * reuse. Stored trees go through the form builder hook into panels. The tests then type into the
 * resulting fields, run the checks and compare the exported tree. Before each test, a fresh
 * practice client is started, the example type is registered again and a new request becomes the
 * current one, so a test may register its own variant of the type. The example rule hands its
 * pending answer to a shared variable, which lets tests decide when and in which order responses
 * arrive.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { type InProcessServer, startInProcessServer } from "../../../server/for-tests/in-process.ts";
import { startPracticeClient, tree } from "../../../server/for-tests/try-forms.ts";
import { moduleHooks } from "../../app/hook-registry.ts";
import { models } from "../../app/models.ts";
import { pageUi } from "../../app/page-ui.ts";
import { CConfig } from "../../core/config.ts";
import { TablesMgr } from "../../model/tables-mgr.ts";
import { type ApprovalStepRow, CWorkFlow } from "../model/workflow.ts";
import type { Field, Form, FormContext, RequestType } from "./field.ts";
import * as k from "./field-types.ts";
import { asFormField } from "./form-field.ts";
import { defineFormModel } from "./form-model.ts";
import { RequestFormPanel } from "./form-panel.ts";
import { defineRequestType, registerRequestType } from "./register-workflow.ts";

const type = 777;
/**
 * Rows are stored in subkeys with three-digit names, such as `000`. Filling `Item` in the last row
 * appends another one.
 */
const lines = k.rowList(
  {
    Item: k.choice("text", "Item", { required: true, choices: () => [{ value: "a", text: "A" }] }),
    Amount: k.number("double", "Amount"),
    Paid: k.checkBox("Paid"),
  },
  { with: "Item", digits: 3, grows: ["Item"] },
);
/**
 * `Note` exists in two sections, so tests must address it by section. `Confirm` is the section
 * that the approval steps fill in, while the request itself has the other two.
 */
class CWftClaim extends defineFormModel({
  "Claim Info": k.fieldSet("Claim", {
    Precursor: k.requestPicker("Precursor", { nState: 4 }, { optionalColumn: true }),
    Employee: k.userField("Employee", { savedText: ["!Employee", "~Claim Info_EmployeeSaveRawValue"] }),
    "!Dpt": k.readOnlyText("Department", { with: "Employee" }),
    Date: k.date("Date", { required: true, legacyNames: "Old_Date" }),
    Length: k.number("dword", "Length", { unit: 60 }),
    Note: k.textArea("Note", { optionalColumn: true }),
  }),
  Lines: k.fieldSet("Lines", { Grid: lines }),
  Confirm: k.fieldSet("Confirm", { Note: k.textBox("Note", { required: true }) }),
}) {}

const failure = { bOk: false, stErrId: "err.network", stErrMsg: "" } as const;
/**
 * Answers the newest request of the rule below. Each run replaces it, so a test that wants to
 * answer an earlier run must keep the earlier function.
 */
let length: (minutes: number) => void = () => {};
const claim = defineRequestType({
  id: type,
  title: "Claim",
  model: CWftClaim,
  rules: {
    "Claim Info"({ fields: { "Claim Info": info }, on, task }) {
      const measure = task(async (ask) => {
        // Cleared before the wait, so a run that never gets its answer leaves the field empty
        // instead of showing the length for the previous date.
        info.Length.value = null;
        const minutes = await ask(
          new Promise<{ bOk: true; value: number }>((resolve) => {
            // A promise calls its executor at once, so `length` is already the new function when
            // `Date.input()` returns.
            length = (value) => resolve({ bOk: true, value });
          }),
        );
        info.Length.value = minutes;
      });
      // This only subscribes. Opening a form doesn't start the task, so the stored length stays
      // until a test changes the date.
      on([info.Date], measure);
    },
  },
});

let server: InProcessServer;
beforeEach(async () => {
  ({ server } = await startPracticeClient());
  // Needed before every test, because some tests register other rules or load functions under the
  // same id.
  registerRequestType(claim as never);
  models().GetWorkFlowMgr().setCurrentRequest(new CWorkFlow("7", new CConfig()));
});

type Panels = {
  iCurWf: CWorkFlow;
  pnlRequestInfoForm: RequestFormPanel;
  pnlApproveInfoForm: RequestFormPanel;
};
function panels(): Panels {
  const pnlRequestInfoForm = new RequestFormPanel();
  // The approval panel gets the request's panel, so that its forms can find the request's fields.
  const pnlApproveInfoForm = new RequestFormPanel(pnlRequestInfoForm);
  return { iCurWf: models().GetWorkFlowMgr().GetCurWf(), pnlRequestInfoForm, pnlApproveInfoForm };
}

/**
 * Opens a form and returns the last one of its panel. By default each call makes new panels. To
 * put several forms of one request together, pass the same `at` to each call, in the order of the
 * forms.
 */
async function open(form: CConfig | ApprovalStepRow[], bEditable = true, at = panels(), isApproval = false) {
  const owner = isApproval ? at.pnlApproveInfoForm : at.pnlRequestInfoForm;
  const args = { nWft: type, nGenerateStatus: isApproval ? 1 : 0, bEditable, cfgCust: new CConfig() };
  moduleHooks.runFormBuilder(at, type, form, args, owner);
  // A failed form ends the wait too, so tests that expect a failure must look at `state`
  // themselves.
  await vi.waitFor(() => expect(owner.forms.every((one) => one.state !== "loading")).toBe(true));
  const live = owner.forms.at(-1)!;
  return { live, owner, at, fields: live.fields as unknown as CWftClaim["fields"] };
}

/**
 * Makes a new tree for each call. `Length` is -60 as an unsigned 32-bit number (4294967296 - 60),
 * and `Old_Date` counts microseconds since 1970, here midnight UTC on 2024-03-05. `Paid`, the
 * `Note` column and the section `Confirm` are left out on purpose, to test missing columns and
 * sections.
 */
const stored = () =>
  tree(`
[Claim Info]
Precursor:QWORD=0
Employee:DWORD=2
~~Claim Info_EmployeeSaveRawValue:STRING=Old name
Old_Date:QWORD=1709596800000000
Length:DWORD=4294967236
[Lines]
Item:STRING=
Amount:FLOAT=0
[Lines\\000]
Item:STRING=a
Amount:FLOAT=1.2345`);

/**
 * The form reads the row by position: the approver is at index 1, the absent user at index 2, and
 * the tree of the step at index 6.
 */
const step = (note: string, approver = 0): ApprovalStepRow => {
  const form = tree(`[Confirm]\nNote:STRING=${note}`);
  return ["1", approver, 0, "", "", "", form, "", ""];
};

describe("a saved form", () => {
  it("is read by current and legacy names, and saved with the current ones", async () => {
    const { live, fields } = await open(stored());
    const info = fields["Claim Info"];
    // The employee's text is the saved one, not looked up by the id 2. The length is stored in
    // minutes but shown in units of 60, so -60 becomes "-1".
    expect([info.Employee.text, info.Date.value, info.Length.value, info.Length.text]).toEqual([
      "Old name",
      "2024-03-05",
      -60,
      "-1",
    ]);
    expect([info.Note.present, fields.Confirm.Note.present]).toEqual([false, false]);
    const out = live.toTree();
    expect(out.ReadString("Claim Info", "!Employee")).toBe("Old name");
    expect(out.ReadQWord("Claim Info", "Date")).toBe("1709596800000000");
    // The negative value must return to the same unsigned number that was read: -60 + 4294967296 =
    // 4294967236.
    expect(out.ReadDWord("Claim Info", "Length")).toBe(4294967236);
    // Saving must not add columns or sections that the opened tree didn't have.
    expect([out.IsValueExist("Claim Info", "Note"), out.IsSubkeyExist("Confirm")]).toEqual([false, false]);
    expect(out.ReadDouble("Lines\\000", "Amount")).toBe(1.2345);
    // a read-only form is never saved
    expect((await open(stored(), false)).live.toTree().IsEmpty()).toBe(true);
    const model = new CWftClaim(stored());
    expect(["Old Date", "Old_Date", "Note"].map((name) => model.IsNeedCol("Claim Info", name))).toEqual([
      true,
      true,
      false,
    ]);
    model.Import(tree("[Claim Info]\nPrecursor:QWORD=7"));
    expect(model.GetPrecursor()).toBe("7");
    // From now on the precursor is looked up in a section that has none, so the id 7 imported
    // above is no longer found.
    model.setPrecursorSectionName("iConfirm");
    expect([model.GetPrecursor(), model.IsExistPrecursor()]).toEqual(["", false]);
  });

  it("adds and renumbers rows, and doesn't save empty ones", async () => {
    const { live, fields } = await open(stored());
    const grid = fields.Lines.Grid;
    // One row is stored. The second is the empty one that waits for input.
    expect(grid.rows.length).toBe(2);
    grid.rows[1]!.Item.input("a");
    grid.rows[1]!.Amount.input(5);
    expect(grid.rows.length).toBe(3);
    // The row with the amount 5 moves up to index 0, so it is saved as `000`. The empty row after
    // it gets no subkey.
    grid.remove(grid.rows[0]!);
    expect(live.toTree().ObtainSubkey("Lines").listSubkeyNames()).toEqual(["000"]);
    expect(live.toTree().ReadDouble("Lines\\000", "Amount")).toBe(5);
    // cells are present only if the section has their columns
    expect([grid.rows[0]!.Amount.present, grid.rows[0]!.Paid.present]).toEqual([true, false]);
  });

  it("moves the focus to the first invalid field", async () => {
    const { live, fields } = await open(stored());
    const info = fields["Claim Info"];
    // The empty last row doesn't count, although its `Item` is required, and neither does
    // `Confirm`, which this tree lacks.
    expect(live.check()).toBe(true);
    info.Date.input("");
    expect([live.check(), live.focused]).toEqual([false, info.Date]);
    info.Date.input("2024-03-06");
    info.Length.valid = () => false;
    const refused = vi.fn();
    // Subscribed after the first failed check, so only the next one is counted. A check reports
    // just the first invalid field to the rules.
    live.on([info.Date, info.Length], refused, "invalid");
    expect([live.check(), live.focused]).toEqual([false, info.Length]);
    expect(refused).toHaveBeenCalledOnce();
    info.Length.valid = () => true;
    // invalid read-only fields get the focus only if no other field is invalid
    Object.assign(info.Employee, { value: null, required: true, readOnly: true });
    info.Date.input("");
    expect([live.check(), live.focused]).toEqual([false, info.Date]);
    info.Date.input("2024-03-06");
    expect([live.check(), live.focused]).toEqual([false, info.Employee]);
    info.Employee.value = 2;
    const [first, last] = fields.Lines.Grid.rows;
    // Typing and deleting leaves the row without values, so it counts as empty again and its
    // required `Item` is no error.
    last!.Item.input("a");
    last!.Item.input("");
    expect(live.check()).toBe(true);
    // This row still has its amount, so it stays filled and the missing `Item` is now an error.
    first!.Item.input("");
    expect([live.check(), live.focused]).toEqual([false, first!.Item]);
  });
});

it("checking a form marks every invalid field, and moves the focus to the first one", async () => {
  const { live, fields } = await open(stored());
  const { Date: day, Length: hours } = fields["Claim Info"];
  const [row, emptyRow] = fields.Lines.Grid.rows;
  // The tests below name fields by their index here: 0 is the date, 1 the length, 2 and 3 are the
  // cells of the stored row, 4 and 5 those of the empty row.
  const all = [day, hours, ...[row, emptyRow].flatMap((one) => [one!.Item, one!.Amount])].map(asFormField);
  // Both conditions matter: the mark itself stays set until the next check, but it shows only
  // while the field is still invalid.
  const marked = () =>
    all.filter((field) => field.isMarkedInvalid && field.isInvalid).map((field) => all.indexOf(field));
  day.value = "";
  day.reasonForClearing = "The end can't be before the beginning";
  asFormField(hours).typeText("1 hour");
  row!.Item.input("");
  expect([live.check(), marked(), live.focused]).toEqual([false, [0, 1, 2], day]);
  // the field shows that it is still empty
  expect(day.reasonForClearing).toBe("");
  // a mark disappears with its error, also when a row with missing values is emptied
  day.value = "2024-03-06";
  // Without its amount the row is empty, so the missing `Item` is no longer an error. Only the
  // text "1 hour" remains.
  row!.Amount.input(null);
  expect(marked()).toEqual([1]);
  // saving a draft needs no complete values, but would lose the text that isn't a number
  day.value = "";
  expect([await live.isReadyToSave(), marked(), live.focused]).toEqual([false, [1], hours]);
});

describe("rules", () => {
  it("ignore late responses, and all responses after the form was closed", async () => {
    const { live, fields } = await open(stored());
    const info = fields["Claim Info"];
    info.Date.input("2024-03-06");
    // Keeps the answer function of the first run, because the next input replaces `length`.
    const first = length;
    info.Date.input("2024-03-07");
    length(120);
    first(60);
    await vi.waitFor(() => expect(info.Length.value).toBe(120));
    // Lets all pending promise callbacks run. Otherwise the test could pass before a wrongly
    // accepted 60 arrives.
    await new Promise((resolve) => setTimeout(resolve));
    expect(info.Length.text).toBe("2");
    info.Date.input("2024-03-08");
    live.close();
    length(5);
    await new Promise((resolve) => setTimeout(resolve));
    // The run after the last input has cleared the field, and the 5 came after closing, so nothing
    // fills it again.
    expect(info.Length.value).toBeNull();
  });

  it("run for editable sections only, except `shownRules`, and can't make a read-only form editable", async () => {
    const ran: string[] = [];
    const note = (name: string) => (form: Form) => {
      ran.push(`${name} ${form.level} ${form.editable}`);
      // Tries to unlock the request's fields from every rule, including those of the approval
      // step.
      for (const field of Object.values(form.fields["Claim Info"]!)) (field as Field).readOnly = false;
    };
    const table = (name: string) => ({ "Claim Info": note(name), Confirm: note(name) });
    registerRequestType({ ...claim, rules: table("edited"), shownRules: table("shown") } as never);
    const at = panels();
    const { fields } = await open(stored(), false, at);
    await open([step("")], true, at, true);
    // The request is read-only, so only its `shownRules` run. The approval form has just the
    // section `Confirm`, so its `Claim Info` rules don't run, and the edited rules come before the
    // shown ones.
    expect(ran).toEqual(["shown 0 false", "edited 1 true", "shown 1 true"]);
    expect(fields["Claim Info"].Date.readOnly).toBe(true);
  });

  it("have ended before the form is saved, with the rules that they have started", async () => {
    const { live, fields } = await open(stored());
    const info = fields["Claim Info"];
    live.on([info.Length], async () => {
      await new Promise((resolve) => setTimeout(resolve, 5));
      info.Note.value = `${info.Length.value} minutes`;
    });
    info.Date.input("2024-03-06");
    // Called while the first rule still waits for its answer, so the result must not settle yet.
    const settled = live.isReadyToSave();
    setTimeout(() => {
      length(30);
      // Starts the second rule one microtask after the answer, just when the first one is ending.
      // Saving must notice this rule too, and wait the 5 ms until it has written the note.
      void Promise.resolve().then(() => info.Length.input(30));
    }, 5);
    expect([await settled, info.Note.value]).toEqual([true, "30 minutes"]);
  });

  it("find the fields of the previous forms, also if these load slowly", async () => {
    let goOn = () => {};
    const load = ({ level }: FormContext) => level === 0 && new Promise<void>((resolve) => (goOn = resolve));
    const seen: unknown[] = [];
    const Confirm = ({ fields }: Form) => seen.push((fields["Claim Info"]!.Employee as Field).value);
    registerRequestType({ ...claim, load, rules: { Confirm } } as never);
    const at = panels();
    const request = open(stored(), false, at);
    const confirm = open([step("")], true, at, true);
    // The timer gets the function that `goOn` holds right now, so the request's `load` must have
    // been called already. Otherwise it would never end.
    setTimeout(goOn, 5);
    await Promise.all([request, confirm]);
    expect(seen).toEqual([2]);
  });

  class Tables extends TablesMgr {
    apiPath = "T";
    name = "";
    BatchRetriveList = this.defineAllTablesRequest({
      Row: (row) => {
        this.name = row.ReadString("", "Name");
      },
    });
  }
  const tables = new Tables();
  let isGood = false;
  it.each<[string, Partial<RequestType<never>>]>([
    ["load", { load: (_, ask) => isGood || ask(Promise.resolve(failure), "err.wfe.load") }],
    ["start-up request for a table", { tables: () => [undefined, tables] }],
  ])("don't run after a failed %s: the form can't be saved, and can be loaded again", async (_, o) => {
    isGood = false;
    // The server has no answer for this table yet, so the form starts with a table whose first
    // request has failed.
    await tables.BatchRetriveList();
    registerRequestType(defineRequestType({ id: 778, title: "", model: CWftClaim, ...o } as never));
    const boxes: string[] = [];
    pageUi.showBox = ({ markup }) => boxes.push(markup);
    const at = panels();
    moduleHooks.runFormBuilder(
      at,
      778,
      stored(),
      { nGenerateStatus: 0, bEditable: true, cfgCust: new CConfig() },
      at.pnlRequestInfoForm,
    );
    await vi.waitFor(() => expect(at.pnlRequestInfoForm.forms[0]!.state).toBe("failed"));
    expect(boxes).toHaveLength(1);
    // saving shows the error again
    expect([await at.pnlRequestInfoForm.editedForm!.isReadyToSave(), boxes.length]).toEqual([false, 2]);
    isGood = true;
    // A new server starts with an empty list of calls, so the count at the end covers only what
    // happens from the retry on.
    server = startInProcessServer([
      () => ({ "GET /KVB/DAPI/T/BatchRetriveList": () => tree("[Row]\nName:STRING=here") }),
    ]);
    // Sets the state back to loading and replaces the build promise before it returns, so the next
    // line waits for the new attempt.
    at.pnlRequestInfoForm.forms[0]!.retryBuild();
    expect(await at.pnlRequestInfoForm.editedForm!.isReadyToSave()).toBe(true);
    if (o.tables)
      expect([tables.name, (await tables.ensureLoaded()).bOk, server.calls.length]).toEqual(["here", true, 1]);
  });

  it("also load their tables for read-only forms", async () => {
    const tables = new Tables();
    await tables.BatchRetriveList();
    registerRequestType({ ...claim, tables: () => [tables] } as never);
    expect((await open(stored(), false)).live.state).toBe("failed");
    startInProcessServer([() => ({ "GET /KVB/DAPI/T/BatchRetriveList": () => tree("[Row]\nName:STRING=here") })]);
    expect([(await open(stored(), false)).live.state, tables.name]).toEqual(["ready", "here"]);
  });
});

describe("approval steps", () => {
  it("have their own fields, and can read those of the request", async () => {
    const at = panels();
    await open(stored(), false, at);
    await open([step("first", 2), step("second", 3)], false, at, true);
    const { live, fields, owner } = await open([step("")], true, at, true);
    expect(owner.forms.map((form) => form.title)).toEqual(["陈悦", "王悦", ""]);
    expect(
      owner.forms.map((form) => form.fieldGroups[0]!.fields[0] as { value?: string }).map((one) => one.value),
    ).toEqual(["first", "second", ""]);
    expect(fields["Claim Info"].Employee.value).toBe(2);
    expect(live.check()).toBe(false);
    fields.Confirm.Note.input("mine");
    // Read-only steps export an empty tree, so only the input of the editable step is left.
    expect(at.pnlApproveInfoForm.readFormInput().toIni()).toBe("\r\n[Confirm]\r\nNote:STRING=mine\r\n");
  });

  it("keep the user's input if failed forms are loaded again, the last one first", async () => {
    let fails = true;
    const load: RequestType["load"] = (_, ask) => fails && ask(Promise.resolve(failure), "err.wfe.load");
    registerRequestType({ ...claim, load } as never);
    const at = panels();
    await open([step("first", 2)], false, at, true);
    const { live, owner } = await open([step("")], true, at, true);
    fails = false;
    for (const form of [...owner.forms].reverse()) {
      // Retrying the last form first retries a failed form before it. That one may then be loading
      // or ready already, and must not be started twice.
      if (form.state === "failed") form.retryBuild();
      await form.isReadyToSave();
    }
    // Looks the field up again, because the retry has built the fields anew. The input must reach
    // the field that the form saves.
    (live.findField("Confirm_Note") as Field).input("mine");
    expect(owner.readFormInput().ReadString("Confirm", "Note")).toBe("mine");
  });
});

describe("fields that refer to other requests", () => {
  const answer = "POST /KVB/GEN/WFE/RetriveList";

  it("load their choices page by page, and a failed page can be loaded again", async () => {
    const { fields } = await open(stored());
    const precursor = fields["Claim Info"].Precursor;
    precursor.reload({ nState: 3 });
    server.refusedCalls.add(answer);
    await precursor.loadMore();
    server.refusedCalls.delete(answer);
    await precursor.loadMore();
    await precursor.loadMore();
    const ids = precursor.choices.map(({ value }) => value);
    // The distinct ids are counted too, because loading the same page twice would also give 60
    // entries.
    expect([ids.length, new Set(ids).size, precursor.hasMore]).toEqual([60, 60, true]);
  });

  it("link the chosen request only once", async () => {
    const { at, fields } = await open(stored());
    const linkedIds: unknown[] = [];
    // Records the cited ids and reports success, so that the picker treats the request as linked.
    const link = vi.spyOn(models().GetWorkFlowMgr(), "linkRequests").mockImplementation(async (o) => {
      linkedIds.push(o.stCited);
      return { bOk: true, value: undefined };
    });
    const save = () =>
      new Promise<void>((resolve) => moduleHooks.getActionHook(type, "OnSave")!.call(at as never, resolve));
    await save();
    const from = { nSchemeType: type, nModelWfeId: "727415193600000000", cfgModelForm: new CConfig() };
    // Starts the claim as a follow-up of another request, whose id becomes the precursor and can't
    // be changed by the user.
    moduleHooks.runFollowUpRequestHook(at as never, type, from);
    expect([fields["Claim Info"].Precursor.readOnly, fields["Claim Info"].Precursor.text]).toEqual([
      true,
      "7274-1519-3600-000000",
    ]);
    await save();
    await save();
    // Three saves give one link: the first had no precursor yet, and the last found it linked
    // already.
    expect(linkedIds).toEqual(["727415193600000000"]);
    link.mockRestore();
  });
});
