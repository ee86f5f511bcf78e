/*
 * Drives the managers of requests, schemes and to-dos against a server in the same process,
 * through whole scenarios with several users. A test calls `as` to log in, acts through
 * `models()`, and calls `as` again for the next person; what passes between them is kept by the
 * server, since each login builds new managers. `file` and `decide` therefore act for whoever
 * logged in last, and the order of logins is part of each scenario. The tests of step states need
 * no login: they build a request by hand and check how its finished steps are judged.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { watchEffect } from "vue";
import { type InProcessServer, startInProcessServer } from "../../../server/for-tests/in-process.ts";
import { requestStoreOf } from "../../../server/requests.ts";
import createWorkflowRoutes from "../../../server/routes/workflow-routes.ts";
import { makeTree } from "../../../server/trees.ts";
import { moduleHooks } from "../../app/hook-registry.ts";
import { type Models, models, setModels } from "../../app/models.ts";
import { CConfig } from "../../core/config.ts";
import { CModelMgr } from "../../model/model-mgr.ts";
import { describeApproverCode } from "./approve-path.ts";
import { CWorkFlow, requestState } from "./workflow.ts";
import { addWorkflowManagers } from "./workflow-models.ts";

/**
 * User ids in the server's sample company. A request for a seal made by the employee goes to the
 * manager and then to the clerk.
 */
const [employee, manager, clerk, chief] = [1, 2, 3, 4];
let server: InProcessServer;

/** Logs in as the given user, and returns new managers. */
async function as(userId: number): Promise<Models> {
  // Set before anything is loaded, because the login and the start-up lists below are answered for
  // this user.
  server.userId = userId;
  // Replaces the global managers. A manager that a test kept from an earlier login is no longer
  // the one that `models()` returns.
  setModels(addWorkflowManagers(new CModelMgr()));
  await models().getLoggedInUserMgr().loadLoggedInUser();
  // Fills the scheme names and the to-do count through `fillersByTable`, so tests can read both
  // without loading a list first.
  await models().BatchRetriveList();
  return models();
}

beforeEach(() => {
  server = startInProcessServer([createWorkflowRoutes]);
});

/**
 * Ids of schemes. The first step of `seal` is the direct manager and its second a role; requests
 * of `office` are of type 4294967295.
 */
const [seal, office] = [1, 2];

/**
 * A filled form for the `seal` scheme. The remark is written to the root section, and the opened
 * request returns it as `stRemarks`.
 */
function letter(name: string): CConfig {
  const form = new CConfig();
  form.WriteString("用印信息", "文件名称", name);
  form.WriteString("Additional Fields", "*印章", "公章");
  form.WriteString("", "Remarks", "急用");
  return form;
}

/**
 * Creates and submits a request as the user of the latest `as`, and returns its id. The id is read
 * at the end because `CreateWorkFlow` sets it on the object that `GetCurWf(true)` returned.
 */
async function file(name: string): Promise<string> {
  const mgr = models().GetWorkFlowMgr();
  const request = mgr.GetCurWf(true);
  await mgr.CreateWorkFlow({ nWfsID: seal });
  expect(await mgr.SubmitWorkFlow({ nWfID: request.stId, cfgFormData: letter(name) })).toMatchObject({ bOk: true });
  return request.stId;
}

/**
 * An `nResult` of 0 approves and 1 rejects; a rejection needs comments that aren't blank. The
 * decision is sent for the user of the latest `as`.
 */
const decide = (nId: string, nResult: number, stComments = "", cfgFormData = new CConfig()) =>
  models().GetWorkFlowMgr().sendDecision({ nId, nResult, stComments, cfgFormData });

describe("a request", () => {
  it("is created, submitted, and approved in two steps", async () => {
    const mgr = (await as(employee)).GetWorkFlowMgr();
    // With `true` a new request becomes the current one; without it the current one is returned.
    const fresh = mgr.GetCurWf(true);
    // The id stays empty until the server has created the request, and state 1 is `uncommitted`.
    expect([fresh.stId, fresh.nState, fresh.nApplicant]).toEqual(["", 1, employee]);
    await mgr.CreateWorkFlow({ nWfsID: seal });
    // Creating fills the current object instead of replacing it, so references to it stay valid
    // and `fresh` has the id below.
    expect(mgr.GetCurWf()).toBe(fresh);
    expect(fresh.nScheme).toBe(seal);
    // The backslash separates subkeys, and steps are keyed from "00", so this is the rule of the
    // first step.
    expect(fresh.cfgScheme.ReadString("Approver Path\\00", "Def.")).toBe("M,1");
    const id = fresh.stId;
    await mgr.SubmitWorkFlow({ nWfID: id, cfgFormData: letter("合同") });

    await as(manager);
    const seen = await models().GetWorkFlowMgr().GetById(id);
    const opened = models().GetWorkFlowMgr().GetCurWf();
    expect(seen).toMatchObject({ bOk: true, value: opened });
    expect(opened.canUserDecide()).toBe(true);
    expect(opened.cfgForm.ReadString("用印信息", "文件名称")).toBe("合同");
    expect(opened.stRemarks).toBe("急用");
    // The first step defines no fields of its own, so there is no form to fill in.
    expect(opened.listPendingStepRows()).toEqual([]);
    expect(await decide(id, 0)).toMatchObject({ bOk: true });

    await as(clerk);
    const clerks = models().GetWorkFlowMgr();
    await clerks.GetById(id);
    const [step] = clerks.GetCurWf().listPendingStepRows();
    // Column 6 is the step's form. After one approval `nNextStep` is 1, so the fields come from
    // key "01" of the scheme.
    expect(step![6].IsValueExist("用印登记", "登记编号")).toBe(true);
    // Steps count from 1 here: 2 reads the default comments under key "01".
    expect(clerks.GetCurWf().getDefaultComments(2)).toBe("已核对文件");
    const register = new CConfig();
    register.WriteString("用印登记", "登记编号", "A-7");
    await clerks.saveDecisionDraft({ nId: id, stComments: "稍后", cfgFormData: register });
    // Loads the request again, so that the draft checked below is the one that the server has
    // kept.
    await clerks.GetById(id);
    expect(clerks.GetCurWf().getDraftComments()).toBe("稍后");
    // The draft's values are imported over a copy of the step's fields, which is why the pending
    // form shows them.
    expect(clerks.GetCurWf().listPendingStepRows()[0]![6].ReadString("用印登记", "登记编号")).toBe("A-7");
    await decide(id, 0, "好", register);

    await as(employee);
    const done = await models().GetWorkFlowMgr().LoadEntityById(id);
    // Narrows the result: `value` can be read only when `bOk` is true.
    if (!done.bOk) throw new Error(done.stErrId);
    expect(done.value.isApproved()).toBe(true);
    expect(done.value.stEffectiveDay).toMatch(/^\d{4}-\d\d-\d\d$/);
    const steps = done.value.getFinishedSteps();
    // Picks columns 1, 4 and 5. The cause is the described rule, so the code "M,1" appears as
    // "Direct manager".
    expect(steps.map(([, approver, , , cause, comments]) => [approver, cause, comments])).toEqual([
      [manager, "Direct manager", ""],
      [clerk, "Role - 人事专员", "好"],
    ]);
    expect(steps[1]![6].ReadString("用印登记", "登记编号")).toBe("A-7");
  });

  it("isn't created, submitted or decided twice", async () => {
    const mgr = (await as(employee)).GetWorkFlowMgr();
    // Counts at most 100 rows, so the comparison below holds only while the employee has fewer
    // matching requests than that.
    const count = async () => {
      const result = await mgr.RetriveList({ nExportFor: 0, nState: 1, nLimit: 100 });
      return result.bOk && result.value.length;
    };
    const before = Number(await count());
    // The token is kept before the request is created, to be used again on a second object.
    const { stToken } = mgr.GetCurWf(true);
    await mgr.CreateWorkFlow({ nWfsID: seal });
    const id = mgr.GetCurWf().stId;
    // as after a lost response: the same token returns the same request
    mgr.GetCurWf(true).stToken = stToken;
    await mgr.CreateWorkFlow({ nWfsID: seal });
    expect(mgr.GetCurWf().stId).toBe(id);
    // Two calls with one token have added one request, not two.
    expect(await count()).toBe(before + 1);
    const value = { nWfID: id, cfgFormData: letter("一") };
    // repeating the same submit succeeds, but not with another text
    for (const again of [value, value]) expect(await mgr.SubmitWorkFlow(again)).toMatchObject({ bOk: true });
    const changed = { ...value, cfgFormData: letter("二") };
    expect(await mgr.SubmitWorkFlow(changed)).toMatchObject({ bOk: false, stErrId: "err.wfe.already_submitted" });
    // Once submitted, a draft is refused even if its form equals the submitted one.
    expect(await mgr.SaveFormDraft(value)).toMatchObject({ bOk: false, stErrId: "err.wfe.already_submitted" });
    // The employee is the applicant, while the pending step belongs to the direct manager.
    expect(await decide(id, 0)).toMatchObject({ bOk: false, stErrId: "err.wfe.not_approver" });

    await as(manager);
    await models().GetWorkFlowMgr().GetById(id);
    // Comments of blanks alone count as none when rejecting.
    expect(await decide(id, 1, " ")).toMatchObject({ bOk: false, stErrId: "err.wfe.no_comments" });
    expect(await decide(id, 0)).toMatchObject({ bOk: true });
    // Repeating the same decision succeeds, as a retry would need; the opposite decision on the
    // next line is refused.
    expect(await decide(id, 0)).toMatchObject({ bOk: true });
    expect(await decide(id, 1, "no")).toMatchObject({ bOk: false, stErrId: "err.wfe.already_decided" });
  });

  it("that was rejected has one successor", async () => {
    await as(employee);
    const id = await file("二");
    await as(manager);
    await decide(id, 1, "不行");
    const mgr = (await as(employee)).GetWorkFlowMgr();
    await mgr.GetById(id);
    expect(mgr.GetCurWf().isRejected()).toBe(true);
    // `nFromTmpl` names the request whose form is copied into the new draft.
    await mgr.CreateWorkFlow({ nWfsID: seal, nFromTmpl: id });
    const next = mgr.GetCurWf();
    expect(next.stId).not.toBe(id);
    expect(next.isDraft()).toBe(true);
    expect(next.cfgForm.ReadString("用印信息", "文件名称")).toBe("二");
    expect(await mgr.linkRequests({ stCited: id, stRefBy: next.stId })).toMatchObject({ bOk: true });
    // The link is stored on the cited request, so that one is read again. `LoadEntityById` leaves
    // the current request alone, as the check of `next` shows.
    const rejected = await mgr.LoadEntityById(id);
    expect(rejected.bOk && rejected.value.stReferencedBy).toBe(next.stId);
    expect(mgr.GetCurWf()).toBe(next);
    // Further copies of a rejected request may be created; only the link to it is limited to one.
    const other = await mgr.CreateWorkFlow({ nWfsID: seal, nFromTmpl: id });
    expect(other.bOk).toBe(true);
    const second = await mgr.linkRequests({ stCited: id, stRefBy: mgr.GetCurWf().stId });
    expect(second).toMatchObject({ bOk: false, stErrId: "err.wfe.already_cited" });
  });

  it("that loads late doesn't replace a newer current one; neither does a failure", async () => {
    const mgr = (await as(employee)).GetWorkFlowMgr();
    const rows = await mgr.RetriveList({ nExportFor: 0, nLimit: 2 });
    if (!rows.bOk) throw new Error(rows.stErrId);
    const [first, second] = rows.value.map((row) => row.ID) as [string, string];
    const callbackArgs: unknown[] = [];
    // Both loads are under way at once. The one asked for last decides the current request, in
    // whatever order the answers arrive.
    await Promise.all([
      mgr.GetById(
        first,
        function (this: unknown, ...args: unknown[]) {
          // A `function` and not an arrow, because the test checks that `this` is the scope passed
          // as the third argument. The callback runs although its request has been superseded.
          callbackArgs.push(this, ...args.slice(0, 3));
        } as never,
        "scope",
      ),
      mgr.GetById(second),
    ]);
    expect(callbackArgs).toEqual(["scope", true, "", ""]);
    expect(mgr.GetCurWf().stId).toBe(second);
    expect(await mgr.GetById("12")).toMatchObject({ bOk: false, stErrId: "err.wfe.not_exist" });
    expect(mgr.GetCurWf().stId).toBe(second);
  });

  it("has the attachments that the user adds and removes", async () => {
    const mgr = (await as(employee)).GetWorkFlowMgr();
    mgr.GetCurWf(true);
    const uploaded = new CConfig();
    // The id is beyond the integers that a JavaScript number holds exactly (2 to the power of 53),
    // so it is handled as text.
    uploaded.WriteQWord("", "ID", "727415193600000001");
    // The comma and the quotes check that the name survives being written to CSV and read back.
    uploaded.WriteString("", "Name", 'a, "b".png');
    uploaded.WriteString("", "Type", "image/png");
    mgr.addUploadedFile(uploaded.toCsv());
    // Appends a column to a returned row, as a caller might. The next read must still give three
    // columns, so rows can't be shared with the request.
    mgr
      .GetCurWf()
      .GetAttInfo()[0]!
      .push("shown" as never);
    expect(mgr.GetCurWf().GetAttInfo()).toEqual([["727415193600000001", 'a, "b".png', "image/png"]]);
    mgr.removeFileFromList("727415193600000001");
    expect(mgr.GetCurWf().GetAttInfo()).toEqual([]);
  });
});

describe("the states of finished steps", () => {
  const { uncommitted, submitted, approved, rejected } = requestState;
  // Each case has a name, the request's state, the index of its next step, the rules of its
  // finished steps and the expected states. With the path M,1 R,2 U,5, the skipped step gives
  // indexes 0 and 2, in order and below 3, so both are approved. Back at an earlier step, R,2 has
  // index 1, which isn't below 0, so nothing is certain. In the last case the second M,1 isn't
  // found after index 0, so only the final step is known, from the state of the request.
  it.each([
    ["the first step is approved", submitted, 1, ["M,1"], [approved]],
    ["a step was skipped", submitted, 3, ["M,1", "U,5"], [approved, approved]],
    ["the last step has rejected it", rejected, 1, ["M,1", "R,2"], [approved, rejected]],
    ["it is back at its applicant", uncommitted, 0, ["M,1"], [null]],
    ["it is back at an earlier step", submitted, 0, ["M,1", "R,2"], [null, null]],
    ["it has come back, and is approved", approved, 3, ["M,1", "M,1", "R,2", "U,5"], [null, null, null, approved]],
  ])("%s", (_, nState, nNextStep, codes, states) => {
    const request = Object.assign(new CWorkFlow(), { nState, nNextStep });
    request.cfgScheme = makeTree({
      "Approver Path": { "00": { "Def.": "M,1" }, "01": { "Def.": "R,2" }, "02": { "Def.": "U,5" } },
    });
    // Ids differ even where rules repeat, because `stateOfStep` recognises the last step by its
    // id.
    request.gApprovals = codes.map((stCause, id) => ({ stId: String(id), stCause })) as typeof request.gApprovals;
    expect(request.getFinishedSteps().map((step) => request.stateOfStep(step))).toEqual(states);
  });
});

describe("lists of requests", () => {
  it("have each row once when they are loaded page by page", async () => {
    const mgr = (await as(employee)).GetWorkFlowMgr();
    const ids = new Set<unknown>();
    // Starts at the page size so that the loop is entered; the first page with fewer than 20 rows
    // ends it.
    let length = 20;
    for (let nOffset = 0; length === 20; nOffset += 20) {
      // `RetriveList` puts the rows into `ggmixResults`, so each page gets an array of its own.
      const query = { nExportFor: 0, nWfType: "" as never, nOffset, nLimit: 20, ggmixResults: [] as unknown[][] };
      await mgr.RetriveList(query);
      length = query.ggmixResults.length;
      for (const row of query.ggmixResults) {
        expect(row).toHaveLength(23);
        // Column 20 is the request's id.
        ids.add(row[20]);
      }
    }
    // Five full pages and one of 15. A row repeated in place of another would make the set
    // smaller.
    expect(ids.size).toBe(115);
  });

  it("show pending and decided requests; without permission a request doesn't exist", async () => {
    const mgr = (await as(manager)).GetWorkFlowMgr();
    // `nExportFor` selects the list: 0 for the user's own requests, 1 for those waiting for their
    // decision, 2 for those they have decided.
    const waiting = await mgr.RetriveList({ nExportFor: 1, nState: 0, nLimit: 100 });
    if (!waiting.bOk) throw new Error(waiting.stErrId);
    expect(new Set(waiting.value.map((row) => row.State))).toEqual(new Set([requestState.submitted]));
    // the manager is the deputy of another approver
    expect(waiting.value.filter((row) => row.NextTruestee === manager)).toHaveLength(3);
    const decided = await mgr.RetriveList({ nExportFor: 2, nState: 1, nLimit: 200 });
    expect(decided.bOk && decided.value.length).toBe(113);
    await as(clerk);
    const [id] = waiting.value.map((row) => row.ID);
    // Takes away the clerk's rights on the server. The error below is the same as for an id that
    // was never used.
    server.company.people.get(clerk)!.account!.rights = {};
    expect(await models().GetWorkFlowMgr().GetById(id!)).toMatchObject({ stErrId: "err.wfe.not_exist" });
  });

  it("have the type and description that the request's module provides", async () => {
    const mgr = (await as(employee)).GetWorkFlowMgr();
    // The summary becomes the request's id, whose 18 characters the formatter below turns into
    // "<18>".
    requestStoreOf(server.company).findScheme(office).makeSummaryValues = ({ id }) => id;
    const first = async () => {
      // Positions 16 to 19 of a row are the type's name, the scheme's name, the description and
      // whether it is aligned right.
      const result = await mgr.RetriveList({ nExportFor: 0, nWfScheme: office, nState: 3, nLimit: 1 });
      return result.bOk && Object.values(result.value[0]!).slice(16, 20);
    };
    const fnTransCb = ({ stExtInfo = "" }) => ({ stColTitle: "", stDesc: `<${stExtInfo.length}>` });
    moduleHooks.addSummaryFormatter({ stCategory: "Plain", bAlignRight: true, fnTransCb }, [4294967295]);
    // the form of a type, and with it the type's name, loads after the list
    expect(await first()).toEqual(["", "办公用品申请", "<18>", true]);
    moduleHooks.addRequestType({ stName: "Plain", nId: 4294967295, bCanRevoke: false, stCategory: "Plain" });
    expect(await first()).toEqual(["Plain", "办公用品申请", "<18>", true]);
  });
});

describe("schemes", () => {
  it("have names from the start; types that can't be created aren't offered", async () => {
    const mgr = (await as(employee)).GetWFSMgr();
    expect([mgr.GetNameById(office), mgr.GetTypeById(office)]).toEqual(["办公用品申请", 4294967295]);
    expect([mgr.GetNameById(99), mgr.GetTypeById(99), mgr.getCurrentScheme()]).toEqual(["", 0, undefined]);
    // the name of an unknown scheme is loaded, and effects that use it run again
    const names: string[] = [];
    // With `flush: "sync"` the effect runs at every change, so the empty name in between is
    // recorded too.
    const stop = watchEffect(() => void names.push(mgr.GetNameById(office)), { flush: "sync" });
    // An empty list drops all names. The effect then reads an empty name, which makes the manager
    // load the scheme.
    mgr.readSchemes(new CConfig());
    await vi.waitFor(() => expect(names).toEqual(["办公用品申请", "", "办公用品申请"]));
    stop();
    const asked = server.calls.length;
    // Id 99 was looked up above already; asking again sends nothing to the server.
    expect([mgr.GetNameById(99), server.calls.length - asked]).toEqual(["", 0]);
    requestStoreOf(server.company).addScheme({ name: "请假", searchWords: "leave", type: 1, columns: {}, steps: [] });
    await mgr.loadSchemesOfferedToUser();
    // `office` has the type passed here and is left out. The third column joins the name and the
    // search words.
    const offered = mgr.listSchemeChoices(false, [4294967295]);
    expect(offered.map(([, name, phrase]) => [name, phrase])).toEqual([["请假", "请假 leave"]]);
    // Again the later call wins: the columns checked next are those of `office`.
    await Promise.all([mgr.loadAsCurrentScheme(seal), mgr.loadAsCurrentScheme(office)]);
    expect(mgr.getCurrentScheme()?.getFormColumns().listSubkeyNames(false)).toEqual(["用品"]);
    expect(mgr.JudgeCustStringSetFieldCanEdit(["a", mgr.GetJudgeCustStringSetFieldCanEditFlag()])).toBe(true);
    expect(mgr.JudgeCustStringSetFieldCanEdit(["a"])).toBe(false);
  });

  it("describe the approvers of their steps", async () => {
    await as(employee);
    const chiefName = models().GetUserMgr().GetUserNameById(chief);
    // The letter selects the rule and the part after the comma its argument. A department rule
    // without a department, or an unknown letter, gives an empty text.
    const cases = {
      "S,": "list.wfs.apvpath.type",
      "M,2": "Manager's manager",
      "M,5": "Manager of level - 5",
      "D,12": "Department manager - 恒远精密\\研发部",
      "D,": "",
      "B,": "Branch manager",
      "U,4": `User - ${chiefName}`,
      "X,1": "",
    };
    expect(Object.fromEntries(Object.keys(cases).map((code) => [code, describeApproverCode(code)]))).toEqual(cases);
  });
});

describe("to-dos", () => {
  it("are counted from the start, loaded in pages, and have texts of their type", async () => {
    // The hook gets only the id, so it looks up the to-do itself and names the scheme that its
    // content refers to.
    moduleHooks.addTodoTextHook(1, (id: string) => {
      const todo = models().GetTodoMgr().GetTodoById(id)!;
      return models().GetWFSMgr().GetNameById(todo.cfgContent.ReadDWord("", "WfScheme"));
    });
    const mgr = (await as(manager)).GetTodoMgr();
    // The count comes with the start-up lists, before any page is loaded.
    expect(mgr.GetTodoTaskCount()).toBe(25);
    await mgr.RetriveList({ nOffset: 20, nLimit: 20 });
    // 25 to-dos from offset 20 leave five.
    expect(mgr.GetTodoInfo()).toHaveLength(5);
    expect(mgr.GetTodoInfo()[0]!.slice(3)).toEqual([manager, 1, "办公用品申请"]);
    expect(mgr.GetTodoById("1")).toBeUndefined();
  });

  it("are added and removed by the server when the request moves on", async () => {
    await as(manager);
    // Logs in again for every count, because the number is read from the start-up response. The
    // user stays logged in afterwards.
    const count = async (user: number) => (await as(user)).GetTodoMgr().GetTodoTaskCount();
    // The order matters: the employee is counted last, and so is the one who files the request
    // below.
    const [managers, employees] = [await count(manager), await count(employee)];
    const id = await file("三");
    // Also logs the manager in, who then rejects the request on the next line.
    expect(await count(manager)).toBe(managers + 1);
    await decide(id, 1, "不行");
    expect(await count(manager)).toBe(managers);
    expect(await count(employee)).toBe(employees + 1);
    // opening the request removes the applicant's to-do; other reads don't
    await models().GetWorkFlowMgr().LoadEntityById(id);
    expect(await count(employee)).toBe(employees + 1);
    await models().GetWorkFlowMgr().GetById(id);
    expect(await count(employee)).toBe(employees);
  });

  it("are all listed if the text of one fails", async () => {
    // Must come before the list is loaded: the hook's error is thrown later from a timer, which
    // the test has to control.
    vi.useFakeTimers();
    moduleHooks.addTodoTextHook(1, () => {
      throw new Error("no text");
    });
    const mgr = (await as(manager)).GetTodoMgr();
    await mgr.RetriveList({ nOffset: 0, nLimit: 5 });
    expect(mgr.GetTodoInfo().map((row) => row[5])).toEqual(["", "", "", "", ""]);
    // The error isn't lost: it surfaces when the timers run, after all five rows were listed with
    // empty texts.
    expect(vi.runAllTimers).toThrow("no text");
    vi.useRealTimers();
  });

  it("can be looked up by id after the server has pushed them", async () => {
    const mgr = (await as(employee)).GetTodoMgr();
    const pushed = new CConfig();
    pushed.fillFromIni("Type:DWORD=77\r\nID:QWORD=9\r\n[Content]\r\nName:STRING=x\r\n");
    // The hook reads the to-do by its id while its text is being made, so it must be stored before
    // the hook runs. Id 9 and name x give "9x"; without the lookup it would end in "undefined".
    moduleHooks.addTodoTextHook(77, (id: string) => `${id}${mgr.GetTodoById(id)?.cfgContent.ReadString("", "Name")}`);
    expect(mgr.storeTodoFromServer(pushed)).toMatchObject({ stId: "9", stType: 77, stCausedBy: "9x" });
  });
});
