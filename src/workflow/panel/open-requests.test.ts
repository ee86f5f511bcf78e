// @vitest-environment jsdom
/** What becomes of a request while its user goes on to another one, and the server takes its time. */
import { beforeEach, describe, expect, it, vi } from "vitest";
import workflowArea from "../../../server/areas/workflow-area.ts";
import { answerInProcess, holdNextReply, type InProcess } from "../../../server/for-tests/in-process.ts";
import { openPanel } from "../../../server/for-tests/open-panel.ts";
import { requestsOf, State } from "../../../server/requests.ts";
import { hooks } from "../../app/hook-registry.ts";
import { type Box, screens } from "../../app/screens.ts";
import { restoreUnsavedInput } from "../../app/unsaved-input.ts";
import { CConfig } from "../../core/config.ts";
import { startNavigation } from "../../ui/pending-navigation.ts";
import type { Field } from "../forms/field.ts";
import { fieldSet, request, textBox } from "../forms/field-types.ts";
import { formModel } from "../forms/form-model.ts";
import { registerWorkflow } from "../forms/register-workflow.ts";
import { refreshRequest } from "./conflicts.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

const [employee, manager] = [1, 2];
const type = 791;
const call = "/KVB/GEN/WFE/";
let server: InProcess;
let panel: CWorkFlowPanel;
let boxes: Box[];
let scheme: number;

class CWftTrip extends formModel({
  Trip: fieldSet("Trip", { To: textBox("To"), Precursor: request("Precursor", { nState: 4 }) }),
}) {}

const book = () => requestsOf(server.company);
const seeded = (state: number, to = "Xi'an") =>
  book().seed({ scheme: book().scheme(scheme), applicant: employee, state, days: 0, form: { Trip: { To: to } } });
type Seeded = ReturnType<typeof seeded>;
const own = () => book().list(server.company.people.get(employee)!, { nExportFor: 0 });
const to = () => panel.findField("Trip_To") as Field;
const asked = (name: string) => server.calls.filter((one) => one.endsWith(call + name)).length;

beforeEach(async () => {
  server = answerInProcess([workflowArea]);
  boxes = [];
  screens.showBox = (box) => void boxes.push(box);
  registerWorkflow({ id: type, title: "Trip", model: CWftTrip } as never);
  const columns = { Trip: { To: "text", Precursor: "qword" } } as const;
  scheme = book().addScheme({ name: "Trip by train", type, columns, steps: [{ path: "M,1" }] }).id;
  panel = await openPanel(server, employee);
});

/** The server has done its part, and its answer takes until the test lets it go. */
function late(name: string): () => void {
  let goOn = () => {};
  const wait = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  server.holdBack = async (one) => (one.endsWith(call + name) ? wait : undefined);
  return goOn;
}

async function write(text: string): Promise<void> {
  await panel.OnEditWfe();
  panel.cmbScheme.SetValue({ value: scheme });
  await panel.OnSchemeChange();
  await vi.waitFor(() => expect(to()).toBeTruthy());
  to().input(text);
}

describe("what fails after its user has gone on", () => {
  it.each([
    ["Open", async () => boxes[0]!.done!("ok")],
    ["New Request", () => panel.OnEditWfe()],
  ])("says which request it was, and that one is open again by %s", async (_, openAgain) => {
    await write("Kunming");
    panel.shown.state.remarks = "by night";
    const answer = late("Create");
    server.lost.add(`POST ${call}Create`);
    const saved = panel.SaveRequest();
    await vi.waitFor(() => expect(asked("Create")).toBe(1));
    panel.GoBack();
    await panel.OnEditWfe();
    expect([panel.card, panel.shown.state.remarks, boxes.length]).toEqual(["edit", "", 0]);
    panel.GoBack();
    answer();
    await saved;
    await vi.waitFor(() => expect(boxes).toHaveLength(1));
    expect([boxes[0]!.title, boxes[0]!.markup]).toEqual(["Trip by train", expect.stringContaining("err.")]);
    await openAgain();
    await vi.waitFor(() => expect(panel.card).toBe("edit"));
    expect([to().value, panel.shown.state.remarks]).toEqual(["Kunming", "by night"]);
    server.lost.clear();
    await panel.SaveRequest();
    expect([own()[0]!.remarks, own()[0]!.form.ReadString("Trip", "To")]).toEqual(["by night", "Kunming"]);
  });

  it.each(["SaveRequest", "OnSubmitBtn"] as const)("says once why a file didn't arrive: %s", async (act) => {
    await write("Kunming");
    server.refused.add(`POST ${call}ATT/AddTo`);
    const answer = late("Create");
    void panel.shown.files.upload.upload(new File(["x"], "a.txt"));
    const acted = panel[act]();
    await vi.waitFor(() => expect(asked("Create")).toBe(1));
    panel.GoBack();
    answer();
    await acted;
    await vi.waitFor(() => expect(boxes).toHaveLength(1));
    expect([boxes[0]!.title, boxes[0]!.markup]).toEqual(["Trip by train", "err.practice.refused"]);
    expect(own()[0]!.state).toBe(State.preparing);
    boxes[0]!.done!("ok");
    await vi.waitFor(() => expect([panel.card, to().value]).toEqual(["edit", "Kunming"]));
  });

  it("is no news when it was a file that has been given up", async () => {
    await panel.OnEditWfe(seeded(State.preparing).id);
    server.refused.add(`POST ${call}ATT/AddTo`);
    const sent = panel.shown.files.upload.upload(new File(["x"], "a.txt"));
    panel.GoBack();
    boxes.pop()!.done!("cancel");
    expect([await sent, panel.card, boxes]).toEqual([false, "main", []]);
  });

  it.each(["stays", "goes back"])("is no news when it was a file of what they remove: %s", async (how) => {
    await panel.OnEditWfe(seeded(State.preparing).id);
    server.refused.add(`POST ${call}ATT/AddTo`);
    const answer = late("Remove");
    const removed = panel.RemoveWfe();
    boxes.pop()!.done!("ok");
    await vi.waitFor(() => expect(asked("Remove")).toBe(1));
    const sent = panel.shown.files.upload.upload(new File(["x"], "a.txt"));
    if (how === "goes back") panel.GoBack();
    await sent;
    answer();
    await removed;
    expect([panel.card, panel.opened.all, boxes]).toEqual(["main", [], []]);
  });

  it("says so also when nothing is left to be done, and shows what has become of the request", async () => {
    const { id } = seeded(State.preparing);
    await panel.OnEditWfe(id);
    book().submit({ user: server.company.people.get(employee)!, push() {} }, id, new CConfig());
    const removed = panel.RemoveWfe();
    boxes.pop()!.done!("ok");
    while (!panel.shown.state.busy) await null;
    panel.GoBack();
    await removed;
    expect(boxes).toEqual([expect.objectContaining({ markup: expect.stringContaining("err.wfe.already_submitted") })]);
    boxes[0]!.done!("ok");
    await vi.waitFor(() => expect([panel.card, panel.iCurWf.nState]).toEqual(["edit", State.submitted]));
  });
});

it("a draft that was removed elsewhere while it was being saved comes back with New Request, and cites what it did", async () => {
  const cited = seeded(State.rejected);
  await write("Kunming");
  (panel.findField("Trip_Precursor") as Field).input(cited.id);
  await panel.SaveRequest();
  const draft = own()[0]!;
  await panel.OnEditWfe(draft.id);
  to().input("Lhasa");
  book().remove({ user: server.company.people.get(employee)!, push() {} }, draft.id);
  const saved = panel.SaveRequest();
  panel.GoBack();
  await saved;
  boxes[0]!.done!("cancel");
  await panel.OnEditWfe();
  expect(to().value).toBe("Lhasa");
  await panel.SaveRequest();
  expect([own()[0]!.form.ReadString("Trip", "To"), cited.referencedBy]).toEqual(["Lhasa", own()[0]!.id]);
});

it("what a notification covers is there again, with a begun decision, when the other request has been left", async () => {
  const [first, second, third] = [1, 2, 3].map(() => seeded(State.submitted)) as [Seeded, Seeded, Seeded];
  panel = await openPanel(server, manager);
  await panel.OnEditWfe(first.id);
  panel.ActiveApprove();
  panel.shown.choose(1);
  panel.shown.state.comments = "which train?";
  await panel.OnEditWfe(second.id);
  const { state } = panel.shown;
  // the choice stays for the next request, until there is another one
  expect([panel.card, panel.iCurWf.stId, state.comments, state.result]).toEqual(["edit", second.id, "", 1]);
  panel.shown.choose(0);
  await panel.OnApproveWfe();
  expect([second.state, first.state]).toEqual([State.approved, State.submitted]);
  const decision = () => [panel.card, panel.iCurWf.stId, panel.shown.state.comments, panel.shown.state.result];
  expect(decision()).toEqual(["edit", first.id, "which train?", 1]);
  expect(panel.mdlWorkFlow.GetCurWf().stId).toBe(first.id);
  // the server keeps the words alone
  await panel.OnSaveWfeApproveInfo();
  await panel.OnEditWfe(third.id);
  panel.shown.choose(0);
  await panel.OnEditWfe(first.id);
  expect(decision()).toEqual(["edit", first.id, "which train?", 1]);
  // or nothing, when there are none
  panel.shown.state.comments = "";
  await panel.OnSaveWfeApproveInfo();
  await panel.OnEditWfe(third.id);
  panel.shown.choose(0);
  await panel.OnEditWfe(first.id);
  expect(decision()).toEqual(["edit", first.id, "", 1]);
  // and belongs to that decision alone
  panel.shown.choose(0);
  await panel.OnApproveWfe();
  expect([first.state, panel.opened.savedResults.has(first.id)]).toEqual([State.approved, false]);
});

it("a request that is changed while it loads once more is not open twice", async () => {
  const { id } = seeded(State.preparing);
  await panel.OnEditWfe(id);
  const answer = late("Get");
  const opened = panel.OnEditWfe(id);
  to().input("Lhasa");
  answer();
  await opened;
  expect([panel.opened.all.length, to().value]).toEqual([1, "Lhasa"]);
});

it("back leads to where the request was opened last, also when it was still open with changes", async () => {
  const { id } = seeded(State.preparing);
  const toTodos = vi.fn();
  await panel.OnEditWfe(id);
  to().input("Lhasa");
  await panel.OnEditWfe(id, { bIsNeedSetActive: true, fnCustEditGoBack: toTodos });
  panel.GoBack();
  boxes[0]!.done!("cancel");
  await vi.waitFor(() => expect(toTodos).toHaveBeenCalledOnce());
});

it("a type that agrees only when another request lies over its own leaves that one alone", async () => {
  const other = seeded(State.preparing, "Lhasa");
  await write("Kunming");
  let agree = () => {};
  hooks.AddWftEventCb(type, "OnSubmit", (goOn) => {
    agree = goOn;
  });
  const submitted = panel.OnSubmitBtn();
  await vi.waitFor(() => expect(panel.shown.state.busy).toBe(false));
  const { stId } = panel.iCurWf;
  await panel.OnEditWfe(other.id);
  panel.shown.state.remarks = "by night";
  agree();
  await submitted;
  expect([own().find(({ id }) => id === stId)!.state, panel.iCurWf.stId, panel.shown.state.remarks]).toEqual([
    State.submitted,
    other.id,
    "by night",
  ]);
  panel.ActiveMain();
  expect(panel.card).toBe("main");
});

it("the scheme that is chosen already leaves the form as it is, also while that is on its way", async () => {
  await panel.OnEditWfe();
  for (const _ of [1, 2]) {
    // its list has no value while it is open
    panel.cmbScheme.open();
    panel.cmbScheme.choose([scheme, "Trip by train", ""]);
  }
  await vi.waitFor(() => expect(to()).toBeTruthy());
  to().input("Kunming");
  panel.cmbScheme.open();
  const [kept] = panel.saveInput();
  expect([kept!.scheme, JSON.stringify(kept!.input)]).toEqual([scheme, expect.stringContaining("Kunming")]);
  panel.cmbScheme.choose([scheme, "Trip by train", ""]);
  await panel.SaveRequest();
  expect(own()[0]!.form.ReadString("Trip", "To")).toBe("Kunming");
});

it("a renewed request that is left at once still cites the old one when it is opened again", async () => {
  const old = seeded(State.rejected);
  await panel.OnEditWfe(old.id);
  await panel.OnCreateFromModel();
  const { stId } = panel.iCurWf;
  // the lists know its last change, too
  const last = (one: string) => server.calls.lastIndexOf(one);
  await vi.waitFor(() => expect(last(`POST ${call}RetriveList`)).toBeGreaterThan(last(`PUT ${call}SaveDraft`)));
  panel.GoBack();
  await panel.OnEditWfe(stId);
  await vi.waitFor(() => expect(to()).toBeTruthy());
  expect([(panel.findField("Trip_Precursor") as Field).value, old.referencedBy]).toEqual([old.id, stId]);
});

it("a renewed request that was left while it was made, and could not be saved, opens as it is and cites the old one", async () => {
  const old = seeded(State.rejected);
  await panel.OnEditWfe(old.id);
  const answer = late("Create");
  server.refused.add(`PUT ${call}SaveDraft`);
  const renewed = panel.OnCreateFromModel();
  await vi.waitFor(() => expect(asked("Create")).toBe(1));
  panel.GoBack();
  answer();
  await vi.waitFor(() => expect(boxes).toHaveLength(1));
  server.refused.clear();
  boxes[0]!.done!("ok");
  await renewed;
  await vi.waitFor(() => expect(panel.card).toBe("edit"));
  await panel.SaveRequest();
  expect(old.referencedBy).toBe(own()[0]!.id);
});

it("an attachment belongs to a request with a type, and shows once, however late its answer comes", async () => {
  await panel.OnEditWfe();
  expect(panel.shown.files.state.canAdd).toBe(false);
  const { id } = seeded(State.preparing);
  const names = () => panel.shown.files.state.rows.map(([, name]) => name);
  await panel.OnEditWfe(id);
  const { upload } = panel.shown.files;
  panel.GoBack();
  // the server has the file by now, and tells so twice
  book().find(id, server.company.people.get(employee)!).files.push(["71", "a.txt", "text/plain"]);
  await panel.OnEditWfe(id);
  const result = ",ID,QWORD,71\r\n,Name,STRING,a.txt\r\n,Type,STRING,text/plain\r\n";
  upload.options.sent!({ success: true, result }, "");
  expect(names()).toEqual(["a.txt"]);
  // this one has arrived, and its answer has not
  book().find(id, server.company.people.get(employee)!).files.push(["72", "b.txt", "text/plain"]);
  panel.shown.files.upload.options.failed!({} as never, async () => null);
  await vi.waitFor(() => expect(names()).toEqual(["a.txt", "b.txt"]));
});

it("a photo stays that arrives while its request is read once more, as it is when a phone's camera closes", async () => {
  const { id } = seeded(State.preparing);
  await panel.OnEditWfe(id);
  const names = () => panel.shown.files.state.rows.map(([, name]) => name);
  const { isHandled: isMade, send: arrive } = holdNextReply(server);
  const renewed = refreshRequest(panel.shown);
  await isMade;
  const file = ["71", "a.txt", "text/plain"] as const;
  book()
    .find(id, server.company.people.get(employee)!)
    .files.push([...file]);
  const result = ",ID,QWORD,71\r\n,Name,STRING,a.txt\r\n,Type,STRING,text/plain\r\n";
  panel.shown.files.upload.options.sent!({ success: true, result }, "");
  arrive();
  await renewed;
  expect(names()).toEqual(["a.txt"]);
});

it("whoever adds a file to a request that has been submitted elsewhere sees what has become of it", async () => {
  const { id } = seeded(State.preparing);
  await panel.OnEditWfe(id);
  book().submit({ user: server.company.people.get(employee)!, push() {} }, id, new CConfig());
  server.refused.add(`POST ${call}ATT/AddTo`);
  void panel.shown.files.upload.upload(new File(["x"], "a.txt"));
  await vi.waitFor(() => expect(boxes).toHaveLength(1));
  boxes[0]!.done!("ok");
  await vi.waitFor(() => expect(panel.iCurWf.nState).toBe(State.submitted));
});

it("a request waits for its files, also for one without a place on the server, and stays when one doesn't arrive", async () => {
  await write("Kunming");
  const { upload } = panel.shown.files;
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
  const answer = late("Create");
  void upload.upload(new File(["x"], "a.txt"));
  const submitted = panel.OnSubmitBtn();
  await vi.waitFor(() => expect(asked("Create")).toBe(1));
  answer();
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(asked("Submit")).toBe(0);
  arrive();
  await submitted;
  expect([own()[0]!.state, panel.card]).toEqual([State.preparing, "edit"]);
  // now its author knows
  await panel.OnSubmitBtn();
  expect(own()[0]!.state).toBe(State.submitted);
});

it("who stays since a file didn't arrive has nothing else to save", async () => {
  await write("Kunming");
  panel.shown.state.remarks = "by train";
  const { upload } = panel.shown.files;
  upload.options.address = async () => null;
  void upload.upload(new File(["x"], "a.txt"));
  await panel.SaveRequest();
  expect([panel.card, own()[0]!.form.ReadString("Trip", "To"), panel.shown.hasInput]).toEqual([
    "edit",
    "Kunming",
    false,
  ]);
});

it("a new request that its user finds in the list before its id has come here is open once, with what was typed", async () => {
  await write("Kunming");
  const answer = late("Create");
  const saved = panel.SaveRequest();
  await vi.waitFor(() => expect(asked("Create")).toBe(1));
  panel.GoBack();
  const [{ id }] = own() as [ReturnType<typeof own>[0]];
  const opened = panel.OnEditWfe(id);
  await vi.waitFor(() => expect(asked("Get")).toBe(1));
  setTimeout(answer);
  await opened;
  expect([panel.card, panel.opened.all.length, to().value]).toEqual(["edit", 1, "Kunming"]);
  await saved;
  expect([panel.card, own()[0]!.form.ReadString("Trip", "To")]).toEqual(["main", "Kunming"]);
});

it("a request keeps its scheme from the moment in which its first file asks for its place on the server", async () => {
  await write("Kunming");
  const answer = late("Create");
  void panel.shown.files.upload.options.address!();
  await vi.waitFor(() => expect(asked("Create")).toBe(1));
  panel.cmbScheme.SetValue({ value: 2 });
  await panel.OnSchemeChange();
  answer();
  await vi.waitFor(() => expect(panel.iCurWf.stId).not.toBe(""));
  expect([panel.cmbScheme.GetValue(), to().value]).toEqual([scheme, "Kunming"]);
});

it("a row tells what its request told when it was opened", async () => {
  const { id } = seeded(State.submitted);
  await panel.lists.reload();
  const row = () => panel.lists.requests.rows.find(({ IdDisplayValue }) => IdDisplayValue === id)!;
  book().find(id, server.company.people.get(employee)!).state = State.approved;
  await panel.OnEditWfe(id);
  await vi.waitFor(() => expect(row().State).toBe(State.approved));
  expect(row().SubmitTime).toMatch(/\d/);
});

it("a row tells what has become of its request, also when the answer to that got lost", async () => {
  const { id } = seeded(State.preparing);
  await panel.lists.reload();
  await panel.OnEditWfe(id);
  server.lost.add(`POST ${call}Submit`);
  await panel.OnSubmitBtn();
  const row = () => panel.lists.requests.rows.find(({ IdDisplayValue }) => IdDisplayValue === id)!;
  await vi.waitFor(() => expect(row().State).toBe(State.submitted));
});

it("a row keeps what a newer list has told when its request's answer was long on its way", async () => {
  const { id } = seeded(State.submitted);
  const answer = await panel.mdlWorkFlow.LoadForView(id);
  book().find(id, server.company.people.get(employee)!).state = State.approved;
  await panel.lists.reload();
  if (answer.bOk) await panel.lists.updateRow(answer.value);
  expect(panel.lists.requests.rows.find(({ IdDisplayValue }) => IdDisplayValue === id)!.State).toBe(State.approved);
});

it("a draft's row has a time of submission as soon as it is submitted, also when its list doesn't begin anew", async () => {
  const { id } = seeded(State.preparing);
  await panel.lists.reload();
  panel.lists.requests.reachTop(false);
  await panel.OnEditWfe(id);
  await panel.OnSubmitBtn();
  const row = () => panel.lists.requests.rows.find(({ IdDisplayValue }) => IdDisplayValue === id)!;
  await vi.waitFor(() => expect(row().State).toBe(State.submitted));
  expect(row().SubmitTime).toMatch(/\d/);
});

describe("after the page has ended", () => {
  /** As it travels through a store. */
  const keep = () => JSON.parse(JSON.stringify(panel.saveInput())) as ReturnType<typeof panel.saveInput>;
  const nextPage = async (requests: ReturnType<typeof keep>, user = employee) => {
    restoreUnsavedInput({ requests });
    panel = await openPanel(server, user);
    return panel.restoreRequests(startNavigation());
  };
  const sent = () => server.calls.filter((one) => /Create|Save|Submit|SetRefBy/.test(one)).length;

  it("what the server has just got is not sent again, and opens as it is", async () => {
    const before = own().length;
    await write("Kunming");
    late("Submit");
    void panel.OnSubmitBtn();
    await vi.waitFor(() => expect(own()[0]!.state).toBe(State.submitted));
    const [kept] = keep();
    const [request] = own();
    for (const gone of [false, true]) {
      await nextPage([{ ...kept!, ...(gone && { id: "12" }) }]);
      expect([own().length, request!.state, boxes, panel.card, panel.saveInput().length]).toEqual([
        before + 1,
        State.submitted,
        [],
        gone ? "main" : "edit",
        gone ? 0 : 1,
      ]);
    }
  });

  it("a new request is as it was left, and on the server when its author saves it", async () => {
    const cited = seeded(State.rejected);
    const count = own().length;
    await write("Kunming");
    (panel.findField("Trip_Precursor") as Field).input(cited.id);
    panel.shown.state.remarks = "by night";
    const before = sent();
    for (const isReady of [false, true]) {
      // "Save" may still be asking its author something
      void panel.shown.run(() => new Promise(() => {}));
      const kept = keep();
      expect(kept).toHaveLength(1);
      await nextPage(kept);
      // the next page may end while the form is on its way
      if (isReady) await vi.waitFor(() => expect(to().value).toBe("Kunming"));
    }
    expect([sent(), own().length, panel.shown.hasInput, panel.shown.state.remarks]).toEqual([
      before,
      count,
      true,
      "by night",
    ]);
    await panel.SaveRequest();
    const [request] = own();
    expect([request!.form.ReadString("Trip", "To"), request!.remarks, cited.referencedBy, panel.saveInput()]).toEqual([
      "Kunming",
      "by night",
      request!.id,
      [],
    ]);
  });

  it("a decision has its words and its result", async () => {
    const { id } = seeded(State.submitted);
    await nextPage([], manager);
    await panel.OnEditWfe(id);
    panel.ActiveApprove();
    panel.shown.choose(1);
    panel.shown.state.comments = "too far";
    await nextPage(keep(), manager);
    const { comments, result } = panel.shown.state;
    expect([panel.card, result, comments]).toEqual(["approve", 1, "too far"]);
  });

  it.each([
    ["saved", "ok", "Lhasa"],
    ["saved", "cancel", "Dali"],
    ["submitted", "cancel", "Dali"],
  ])("who finds a draft %s elsewhere is told, and %s counts", async (change, answer, value) => {
    const draft = seeded(State.preparing);
    await panel.OnEditWfe(draft.id);
    to().input("Lhasa");
    const [kept] = keep();
    draft.form.WriteString("Trip", "To", "Dali");
    if (change === "submitted") draft.state = State.submitted;
    const opened = nextPage([kept!]);
    await vi.waitFor(() => expect(boxes).toHaveLength(1));
    // an open question loses nothing
    if (change === "saved") expect([panel.card, keep()]).toEqual(["main", [kept]]);
    boxes[0]!.done!(answer);
    await opened;
    expect([to().value, panel.shown.hasInput, panel.opened.unopened]).toEqual([value, value === "Lhasa", []]);
  });

  it.each([
    [State.preparing, 0, "Lhasa"],
    [State.submitted, 1, "Dali"],
  ])("an earlier client has kept no more than the step at which a draft was typed: %s", async (state, told, value) => {
    const draft = seeded(State.preparing, "Dali");
    await panel.OnEditWfe(draft.id);
    to().input("Lhasa");
    const [kept] = keep();
    draft.state = state;
    const over = { step: -1, content: "as it was" } as never;
    await nextPage([{ ...kept!, input: { ...kept!.input!, over } }]);
    expect([boxes.length, to().value, panel.shown.hasInput]).toEqual([told, value, value === "Lhasa"]);
  });

  it("a draft that was saved, while the answer got lost, is not one that somebody else has saved", async () => {
    const draft = seeded(State.preparing);
    await panel.OnEditWfe(draft.id);
    // keyboards put a space behind each word, and the server doesn't keep it
    to().input("Lhasa ");
    server.lost.add(`PUT ${call}SaveDraft`);
    await panel.SaveRequest();
    to().input("Lhasa and back");
    const [kept] = keep();
    boxes = [];
    await nextPage([kept!]);
    expect([draft.form.ReadString("Trip", "To"), boxes, to().value]).toEqual(["Lhasa", [], "Lhasa and back"]);
  });

  it("nothing opens over what its user has begun since; it is there when they open the request", async () => {
    const { id } = seeded(State.preparing);
    await panel.OnEditWfe(id);
    to().input("Lhasa");
    const [kept] = keep();
    const answer = late("Get");
    const opened = nextPage([kept!]);
    await vi.waitFor(() => expect(asked("Get")).toBeGreaterThan(1));
    await panel.OnEditWfe();
    panel.shown.state.remarks = "begun";
    answer();
    expect([(await opened)(), panel.shown.state.remarks, keep().length]).toEqual([false, "begun", 2]);
    await panel.OnEditWfe(id);
    expect([to().value, keep().length]).toEqual(["Lhasa", 2]);
  });

  it.each(["Create", "SaveDraft", "SetRefBy"])("a successor is made once, and cites: ended at %s", async (end) => {
    const old = seeded(State.rejected);
    const before = own().length;
    await panel.OnEditWfe(old.id);
    const answer = late(end);
    void panel.OnCreateFromModel();
    await vi.waitFor(() => expect(asked(end)).toBe(1));
    const kept = keep();
    // the app was started anew, and its user goes on to something else at once
    restoreUnsavedInput({ requests: kept.filter(({ input, isRenewed }) => input || isRenewed) });
    server.holdBack = null;
    panel = await openPanel(server, employee);
    await panel.restoreRequests(() => false);
    answer();
    expect([own().length, old.referencedBy, keep(), panel.card]).toEqual([before + 1, own()[0]!.id, [], "main"]);
    await panel.OnEditWfe(old.referencedBy);
    await vi.waitFor(() => expect((panel.findField("Trip_Precursor") as Field).value).toBe(old.id));
  });

  it("a new request in a copy of its tab is another one", async () => {
    const before = own().length;
    await write("Lhasa");
    const kept = keep();
    for (const place of ["Lhasa", "Dali"]) {
      await nextPage(kept);
      await vi.waitFor(() => expect(to()).toBeTruthy());
      to().input(place);
      await panel.SaveRequest();
    }
    const made = own().slice(0, own().length - before);
    expect(made.map(({ form }) => form.ReadString("Trip", "To")).sort()).toEqual(["Dali", "Lhasa"]);
  });

  it("all begun requests wait in their places before the first one opens", async () => {
    const [first, second] = [seeded(State.preparing), seeded(State.preparing)];
    for (const { id } of [first, second]) {
      await panel.OnEditWfe(id);
      to().input(`to ${id}`);
    }
    const kept = keep();
    const answer = late("Get");
    const opened = nextPage(kept);
    await vi.waitFor(() => expect(asked("Get")).toBeGreaterThan(2));
    // a notification is tapped meanwhile
    const tapped = panel.OnEditWfe(second.id);
    answer();
    await Promise.all([opened, tapped]);
    expect([panel.iCurWf.stId, to().value, keep().length]).toEqual([second.id, `to ${second.id}`, 2]);
  });

  it("what can't be read now waits until its user opens the request", async () => {
    const { id } = seeded(State.preparing);
    await panel.OnEditWfe(id);
    to().input("Lhasa");
    const [kept] = keep();
    server.refused.add(`POST ${call}Get`);
    await nextPage([kept!]);
    // nobody has asked for it
    expect([boxes, panel.card, keep()]).toEqual([[], "main", [kept]]);
    server.refused.clear();
    await panel.OnEditWfe(id);
    expect(to().value).toBe("Lhasa");
  });
});
