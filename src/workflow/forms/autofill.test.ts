/** Fields that are filled in after a choice. They never show another record's data, also if responses fail or are late. */
import { beforeEach, describe, expect, it, vi } from "vitest";
import type { InProcessServer } from "../../../server/for-tests/in-process.ts";
import { openForm } from "../../../server/for-tests/open-form.ts";
import { startPracticeClient, tree } from "../../../server/for-tests/try-forms.ts";
import { models } from "../../app/models.ts";
import type { Result } from "../../model/service.ts";
import { autofill } from "./autofill.ts";
import { bindFieldsToEmployee, type EmployeeOptions, employeeDetailField } from "./employee.ts";
import type { Form } from "./field.ts";
import * as k from "./field-types.ts";
import { asFormField } from "./form-field.ts";
import { collectFieldInputs, restoreFieldInputs } from "./form-input.ts";
import { defineFormModel } from "./form-model.ts";
import type { PagedList } from "./paged-lists.ts";
import { pagedPicker } from "./paged-picker.ts";
import { findRequestsToLink, linkRequests, type RequestPicker } from "./request-picker.ts";

/**
 * Both are assigned anew before each test. The tests count calls in `server.calls` and message
 * boxes in `boxTexts`, so leftovers of another test would change the numbers.
 */
let server: InProcessServer;
let boxTexts: string[];
beforeEach(async () => {
  ({ server, boxTexts } = await startPracticeClient());
});

/**
 * The tree of a form in which nothing has been chosen. It has no "!Dpt" or "!Telephone", so a test
 * about saved details must pass its own text.
 */
const columns = "[A]\nPrecursor:QWORD=0\nEmployee:DWORD=0\nLesson:QWORD=0\nHost:STRING=";
/**
 * Opens a form whose only rule is `rule`. The rule gets the typed fields of the very model that is
 * opened, so that a test can drive the same fields from outside. With `isNew: false` the text
 * counts as a saved draft.
 */
async function open(rule: (form: Form, fields: Fields) => void, o: { text?: string; isNew?: boolean } = {}) {
  const { text = columns, isNew = true } = o;
  const model = new CWftVisit();
  const fields = model.fields;
  const type = { id: 1, title: "", model: CWftVisit, rules: { A: (form: Form) => rule(form, fields.A) } } as never;
  return { form: await openForm(type, model, tree(text), { isBlank: isNew }), fields: fields.A };
}

/**
 * A list of two pages: offset 0 gives 30 choices, any other offset gives the last 5. A value is
 * made of status, offset and index, so "300" is the first choice for status 3. That shows which
 * query a choice came from.
 */
const pages: PagedList<{ nStatus?: number; nOffset?: number | null }> = {
  errorKey: "err.wfe.load",
  load: async ({ nStatus = 0, nOffset }) => {
    const length = nOffset ? 5 : 30;
    const value = Array.from({ length }, (_, index): [string, string] => [`${nStatus}${nOffset}${index}`, "Lesson"]);
    return { bOk: true, value };
  },
};

/**
 * `pages` must be declared before this class, because the picker receives it while the class is
 * being defined. A class serves both as the model to open and as the source of the type `Fields`.
 */
class CWftVisit extends defineFormModel({
  A: k.fieldSet("A", {
    Precursor: k.requestPicker("P", { nState: 4 }),
    Employee: k.userField("E"),
    "!Dpt": employeeDetailField("department", "D"),
    "!Telephone": employeeDetailField("telephone", "T"),
    Lesson: pagedPicker("L", pages, { nStatus: 2 }, { none: true }),
    Host: k.readOnlyText("H"),
  }),
}) {}
type Fields = CWftVisit["fields"]["A"];

/**
 * The call that loads an employee's record. Tests refuse it or count it. Some tests below have a
 * local `load` of their own, which hides this one.
 */
const load = "POST /KVB/LCore/User/Get";

describe("an employee", () => {
  // Binds the employee with the request picker attached, so that the choice of an employee also
  // changes which requests are offered. The options of a test come last and win.
  const follow =
    (o: Partial<EmployeeOptions> = {}) =>
    (form: Form, fields: Fields) => {
      bindFieldsToEmployee(form, fields.Employee, { requests: [fields.Precursor], ...o });
    };
  // The order is employee, department, telephone, and the employee whose requests are offered. The
  // expected arrays below rely on it.
  const shown = ({ Employee, "!Dpt": department, "!Telephone": telephone, Precursor }: Fields) => [
    Employee.value,
    department.text,
    telephone.text,
    Precursor.query.nTarget,
  ];

  it("is the current user in a new request; choosing another changes the details and offered requests", async () => {
    const { form, fields } = await open(follow({ defaultsToUser: true }));
    await form.isReadyToSave();
    expect(shown(fields)).toEqual([1, "销售部", "13800000001", 1]);
    fields.Precursor.preset("727415193600000001");
    // The next check runs before anything is awaited. The details of employee 1 and the request
    // chosen for that employee must be gone at once, not only when the new record arrives.
    fields.Employee.input(12);
    expect([...shown(fields), fields.Precursor.value, fields.Precursor.readOnly]).toEqual([12, "", "", 12, "0", false]);
    await form.isReadyToSave();
    expect(shown(fields)).toEqual([12, "研发部", "13800000012", 12]);
  });

  it("keeps saved details without loading the record", async () => {
    // The saved department "then" differs from the server's "研发部", so a record that was loaded
    // after all would show up in the result.
    const text = "[A]\nEmployee:DWORD=12\n!Dpt:STRING=then\n~~TelephoneSaveRawValue:STRING=5";
    const { form, fields } = await open(follow({ defaultsToUser: true }), { text, isNew: false });
    await form.isReadyToSave();
    expect([shown(fields), server.calls.includes(load)]).toEqual([[12, "then", "5", 12], false]);
  });

  it.each([
    [true, [1, "销售部", "13800000001", 1]],
    [false, [12, "", "", 12]],
  ])("whose record can't be loaded has no details; revertOnFailure: %s", async (revertOnFailure, expected) => {
    const { form, fields } = await open(follow({ defaultsToUser: true, revertOnFailure }));
    await form.isReadyToSave();
    // Refused only now, after the details of employee 1 have been loaded. Otherwise there would be
    // no complete choice to go back to.
    server.refusedCalls.add(load);
    fields.Employee.input(12);
    await form.isReadyToSave();
    expect([shown(fields), boxTexts.length]).toEqual([expected, 1]);
  });

  it.each([
    ["a new request", undefined],
    ["a draft that was saved without the record", "[A]\nEmployee:DWORD=1\n!Dpt:STRING=\nPrecursor:QWORD=0"],
  ])("whose record is missing is loaded again before submitting, but not before saving: %s", async (_, text) => {
    server.refusedCalls.add(load);
    const { form, fields } = await open(follow({ defaultsToUser: true }), { text, isNew: !text });
    await form.isReadyToSave();
    fields["!Telephone"].input("5");
    // The first box comes from the load at opening, the second from the attempt to submit. Saving
    // in between neither fails nor shows a box.
    expect([await form.isReadyToSave(), await form.isReadyToSubmit(), shown(fields)[1], boxTexts.length]).toEqual([
      true,
      false,
      "",
      2,
    ]);
    server.refusedCalls.clear();
    // the user's own input in the missing details stays
    expect([await form.isReadyToSubmit(), ...shown(fields), boxTexts.length]).toEqual([true, 1, "销售部", "5", 1, 2]);
    expect(await form.isReadyToSubmit()).toBe(true);
    // One load at opening, one at the refused submit and one at the submit that succeeds. The last
    // submit finds the record present and adds none.
    expect(server.calls.filter((call) => call === load).length).toBe(3);
  });
});

it("a draft with `needsRecord` keeps its values, and loads the further data of `fill`, too", async () => {
  const site = "POST /KVB/LCore/Site/Get";
  server.refusedCalls.add(site);
  // A placeholder until the rule runs, which happens while the form opens.
  let ensureLoaded = async () => {};
  const follow = (form: Form, { Employee, Host }: Fields) => {
    ensureLoaded = bindFieldsToEmployee(form, Employee, {
      needsRecord: true,
      // If the site can't be loaded, the assignment to Host isn't reached. The data then counts as
      // missing, which blocks submitting until a later attempt succeeds.
      async fill({ nSite }, _, ask) {
        const { stName } = await ask(models().getSiteAndPlaceMgr().loadSite(nSite), "err.basic.site.loadcfg");
        Host.value = stName;
      },
    });
  };
  const text = "[A]\nEmployee:DWORD=12\n!Dpt:STRING=then\nHost:STRING=";
  const { form, fields } = await open(follow, { text, isNew: false });
  await form.isReadyToSave();
  expect([fields["!Dpt"].text, fields.Host.text, boxTexts.length]).toEqual(["then", "", 1]);
  expect([await form.isReadyToSubmit(), boxTexts.length]).toEqual([false, 2]);
  server.refusedCalls.clear();
  // Two calls at the same time share one load, and the call after them needs none. With the
  // failures at opening and at the first submit, this makes the 3 site calls expected below.
  await Promise.all([ensureLoaded(), ensureLoaded()]);
  await ensureLoaded();
  expect([fields["!Dpt"].text, fields.Host.text]).toEqual(["then", "上海"]);
  expect([await form.isReadyToSubmit(), server.calls.filter((call) => call === site).length]).toEqual([true, 3]);
});

it("choosing the same value again only retries what could not be loaded", async () => {
  const loadedIds: string[] = [];
  let bOk = false;
  const { form, fields } = await open((form, { Lesson, Precursor, Host }) => {
    const load = async (value: string): Promise<Result<string>> => {
      loadedIds.push(value);
      return bOk ? { bOk, value } : { bOk: false, stErrId: "err.network", stErrMsg: "" };
    };
    // The record is just the chosen id, so Host shows "1" once the load for Lesson "1" has
    // succeeded.
    const fill = (host: string) => {
      Host.value = host;
    };
    autofill(form, Lesson, { load, errorKey: "err.wfe.load", filledFields: [Host], fill });
    // `ask` without an error key loads data that the form can do without
    form.on(
      [Precursor],
      form.task((ask) => ask(load("list"))),
    );
  });
  fields.Lesson.input("1");
  fields.Precursor.input("2");
  await form.isReadyToSave();
  bOk = true;
  // The first round repeats both failed loads, also the one that hangs on Precursor. The second
  // round finds nothing left to retry, so the list of ids stays the same.
  for (const times of [1, 2]) {
    asFormField(fields.Lesson).emit("same");
    await form.isReadyToSave();
    expect([times, fields.Host.value, loadedIds]).toEqual([times, "1", ["1", "list", "1", "list"]]);
  }
});

it('only the latest choice fills the fields, and "<None>" clears them', async () => {
  const results: Record<string, (result: Result<string>) => void> = {};
  const { form, fields } = await open((form, { Lesson, Host }) => {
    // Keeps the resolver of each request, so that the test decides when and in which order the
    // responses arrive.
    const ask = (id: string) => new Promise<Result<string>>((resolve) => (results[id] = resolve));
    const fill = (host: string) => (Host.value = host);
    autofill(form, Lesson, { load: ask, errorKey: "err.wfe.load", filledFields: [Host], fill, revertOnFailure: true });
  });
  const answer = (id: string) => results[id]!({ bOk: true, value: `host of ${id}` });
  fields.Lesson.input("1");
  fields.Lesson.input("2");
  answer("2");
  // The response for the first choice arrives last. It must not overwrite the host of the second.
  answer("1");
  await form.isReadyToSave();
  expect(fields.Host.value).toBe("host of 2");
  fields.Lesson.input("3");
  expect(fields.Host.value).toBe("");
  // Nobody answers a second request for "2", so the host that comes back must be the one kept from
  // before, not a reloaded one.
  results[3]!({ bOk: false, stErrId: "err.network", stErrMsg: "" });
  await form.isReadyToSave();
  expect([fields.Lesson.value, fields.Host.value]).toEqual(["2", "host of 2"]);
  // "0" stands for no choice. No response is given for it, so the field has to be cleared without
  // a load.
  fields.Lesson.input("0");
  await form.isReadyToSave();
  expect([fields.Lesson.text, fields.Host.value]).toEqual(["〈None〉", ""]);
});

it.each(["missing", "useless"])(
  "a %s record restores the previous choice, with the user's changes to its data",
  async (problem) => {
    const { form, fields } = await open((form, { Lesson, Host }) => {
      const load = async (id: string): Promise<Result<string>> =>
        id === "missing" ? { bOk: false, stErrId: "err.network", stErrMsg: "" } : { bOk: true, value: id };
      const fill = (id: string) => {
        // A record that loads but is of no use is turned down with `false`. The choice is reverted
        // as after a failed load, but without a message box.
        if (id === "useless") return false;
        Host.value = id;
      };
      autofill(form, Lesson, { load, errorKey: "err.wfe.load", filledFields: [Host], fill, revertOnFailure: true });
    });
    // Choice "1" is the last one whose data was filled in, so the form returns to it and not to
    // "2", which was replaced before its record arrived.
    fields.Lesson.input("1");
    await form.isReadyToSave();
    fields.Host.input("somebody else");
    // the last choice is made while the record of the one before is loading
    fields.Lesson.input("2");
    fields.Lesson.input(problem);
    // the first attempt to save stops, because the user hasn't seen the restored choice yet
    expect([await form.isReadyToSave(), await form.isReadyToSave()]).toEqual([false, true]);
    expect([fields.Lesson.value, fields.Host.value, boxTexts.length]).toEqual([
      "1",
      "somebody else",
      problem === "missing" ? 1 : 0,
    ]);
  },
);

it("the choices of a module's list are loaded page by page, and again after the query has changed", async () => {
  const { fields } = await open(() => {});
  const { Lesson } = fields;
  // two quick taps load only one page
  await Promise.all([Lesson.loadMore(), Lesson.loadMore()]);
  expect([Lesson.choices.length, Lesson.hasMore]).toEqual([30, true]);
  await Lesson.loadMore();
  expect([Lesson.choices.length, Lesson.hasMore]).toEqual([35, false]);
  // The value "9" can't come from the list above, so a page of the old query would be recognized
  // among the choices.
  const late = vi.spyOn(pages, "load").mockResolvedValueOnce({ bOk: true, value: [["9", "late"]] });
  const loading = Lesson.loadMore();
  // A changed query only empties the list. The choices for status 3 come with the next `loadMore`.
  Lesson.reload({ nStatus: 3 });
  await loading;
  expect(Lesson.choices).toEqual([]);
  late.mockRestore();
  await Lesson.loadMore();
  expect(Lesson.choices[0]!.value).toBe("300");
});

it("a request that several rows refer to is linked once; after a failure the next save retries", async () => {
  const linkedIds: string[] = [];
  const link = vi.spyOn(models().GetWorkFlowMgr(), "linkRequests").mockImplementation(async ({ stCited }) => {
    linkedIds.push(stCited);
    // The second call fails, which is the one for "8" in the first run.
    return linkedIds.length === 2
      ? { bOk: false, stErrId: "err.network", stErrMsg: "" }
      : { bOk: true, value: undefined };
  });
  const picker = (value: string, link?: "always") => ({ value, link, bNeedSetRefBy: true }) as RequestPicker;
  const pickers = [picker("7", "always"), picker("7", "always"), picker("0"), picker("8")];
  expect([await linkRequests(pickers, "1"), await linkRequests(pickers, "1")]).toEqual([false, true]);
  // Within a run "7" is linked once although two rows refer to it, and "0" is skipped because
  // nothing is chosen. The second run links "7" again along with the failed "8".
  expect([linkedIds, boxTexts.length]).toEqual([["7", "8", "7", "8"], 1]);
  link.mockRestore();
});

it("the link to the replaced request is restored with unsaved input", async () => {
  const [before, after] = [(await open(() => {})).fields, (await open(() => {})).fields];
  // The field now holds "7" as its value and "8" as the request it replaced. Both must be linked
  // again after saving, the replaced one first.
  before.Precursor.preset("7", "8");
  // The trip through JSON shows that the collected input is plain data, which can be stored as
  // text and restored into another form.
  restoreFieldInputs(after, JSON.parse(JSON.stringify(collectFieldInputs(before))));
  expect(findRequestsToLink([after.Precursor as RequestPicker])).toEqual(["8", "7"]);
});
