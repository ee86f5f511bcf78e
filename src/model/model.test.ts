/*
 * Runs the managers against a server in the same process, so requests, parsing, callbacks and
 * shared tables are tested together. Before each test, a new server and a new `CModelMgr` are set
 * up and loaded, and the tests then reach the managers mostly through `models()`. A small payslip
 * module stands beside the real managers to test paging and request definitions. Tests provoke
 * failures by adding a call to `server.refusedCalls`, or prepare data by changing `server.company`
 * before the client asks for it.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { type InProcessServer, startInProcessServer } from "../../server/for-tests/in-process.ts";
import type { Routes } from "../../server/routes.ts";
import { setLanguagePack } from "../app/lpk.ts";
import { models, setModels } from "../app/models.ts";
import { pageUi } from "../app/page-ui.ts";
import { getStartUpQueue, runQueue } from "../app/start-up.ts";
import { CConfig } from "../core/config.ts";
import { CLangPack } from "../core/lang-pack.ts";
import { defineRecord, dword, qword, sentIfNonZero, text, writeColumns } from "../core/record.ts";
import { setTransport, type Transport } from "../net/transport.ts";
import { CModelMgr } from "./model-mgr.ts";
import { PagedService } from "./paged-service.ts";
import { Service } from "./service.ts";

let server: InProcessServer;
const boxes: unknown[] = [];

/**
 * Shared by the client's record class and the server's `write`, so both sides use the same value
 * names and types.
 */
const slipColumns = { stName: text("Name"), nState: dword("State") };
class CPartSlip extends defineRecord({ nId: qword("ID"), ...slipColumns }) {}
class CSlipMgr extends PagedService<CPartSlip, CPartSlip> {
  apiPath = "HR/Slip";
  rowClass = CPartSlip;
  recordClass = CPartSlip;
  RetriveList = this.defineListRequest({ nState: sentIfNonZero(dword("State")) });
  GetListInfo = () => this.page.map(({ stName }) => stName);
  GetCurSlip = () => this.getCurrent();
}

/** Responses for a module that has 130 payslips. */
function slips(): Routes {
  // Fills one row of a list as well as a whole `Get` response. Odd ids get state 1 and even ids
  // state 0, which the filter test relies on.
  const write = (id: number, tree: CConfig) =>
    writeColumns({ nId: qword("ID"), ...slipColumns }, tree, { nId: String(id), stName: `P${id}`, nState: id % 2 });
  return {
    "POST /KVB/DAPI/HR/Slip/RetriveList": ({ body }) => {
      const state = body.IsValueExist("", "State") ? body.ReadDWord("", "State") : undefined;
      // A missing state and state 0 both let all 130 ids through. State 1 leaves the odd ones: 1,
      // 3, 5 and so on.
      const all = Array.from({ length: 130 }, (_, index) => index + 1).filter((id) => !state || id % 2 === state);
      const start = body.ReadDWord("", "Offset");
      const tree = new CConfig();
      // `slice` stops at the end of the data, so offset 120 with limit 20 gives the 10 rows 121 to
      // 130.
      for (const id of all.slice(start, start + body.ReadDWord("", "Limit"))) write(id, tree.GainSubkey(String(id)));
      return tree;
    },
    "POST /KVB/DAPI/HR/Slip/Get": ({ body }) => write(Number(body.ReadQWord("", "ID")), new CConfig()),
    "POST /KVB/DAPI/HR/Slip/Echo": ({ body }) => body,
  };
}

// The order matters: the managers must exist before `models()` is used, and the rights are applied
// once the user has loaded. `boxes` is emptied in place because it is a constant that `showBox`
// pushes to.
beforeEach(async () => {
  boxes.length = 0;
  pageUi.showBox = (box) => boxes.push(box);
  server = startInProcessServer([slips]);
  setModels(new CModelMgr());
  await models().getLoggedInUserMgr().loadLoggedInUser();
  models().getLoggedInUserMgr().applyUserRights();
  await models().getUserSettingsMgr().loadUserSettings();
  await models().BatchRetriveList();
});

describe("operations", () => {
  // The `Echo` route returns the request body, so a value that was sent comes back under the same
  // name.
  class CEchoMgr extends Service {
    apiPath = "HR/Slip";
    taken = "";
    Keep = this.defineRequest("POST Echo", text("Text"), (response) => {
      this.taken = response.ReadString("", "Text");
    });
    /** The server returns another type than the client expects. */
    Misread = this.defineRequest("POST Echo", text("Text"), (response) => response.ReadDWord("", "Text"), -1);
    /**
     * The first columns are sent, the second are read into the argument. Both texts use "In", so
     * `stOut` receives what `stIn` held.
     */
    Fill = this.defineRequest("POST Echo", { stIn: text("In"), nLevel: dword("Level") }, { stOut: text("In") });
  }

  it("call back once with the given scope, and change nothing after a failure", async () => {
    const mgr = new CEchoMgr();
    const calls: unknown[][] = [];
    // An ordinary function, because an arrow function would ignore the scope that it is called
    // with. Only the first three arguments are compared.
    function tell(this: unknown, ...args: unknown[]) {
      calls.push([this, ...args.slice(0, 3)]);
    }
    await mgr.Keep("a", tell as never, "scope");
    // Without a scope, the callback runs with the manager as `this`.
    await mgr.Keep("b", tell as never);
    // Refused only after "b" was taken, so `taken` shows whether the failed third call changed
    // anything.
    server.refusedCalls.add("POST /KVB/DAPI/HR/Slip/Echo");
    const failed = await mgr.Keep("c", tell as never, "scope");
    expect(failed).toMatchObject({ bOk: false, stErrId: "err.practice.refused" });
    expect(mgr.taken).toBe("b");
    expect(calls).toEqual([
      ["scope", true, "", ""],
      [mgr, true, "", ""],
      ["scope", false, "err.practice.refused", "POST /KVB/DAPI/HR/Slip/Echo"],
    ]);
  });

  it("write the response into the argument, and fail if it can't be parsed", async () => {
    const mgr = new CEchoMgr();
    const calls: unknown[] = [];
    const callback = (value: number, bOk: boolean) => calls.push(value, bOk);
    // The failure arrives as a result, not as a rejected promise, so callers must check `bOk`.
    expect(await mgr.Misread("x", callback as never)).toMatchObject({ bOk: false, stErrId: "err.answer_not_read" });
    expect(calls).toEqual([-1, false]);
    // "$&" has a special meaning in the replacement text of `String.replace`. It must come back
    // unchanged.
    const argument: { stIn: string; nLevel: number; stOut?: string } = { stIn: "$&", nLevel: 2 };
    await mgr.Fill(argument);
    expect(argument.stOut).toBe("$&");
  });

  it("use the user's page size", async () => {
    const mgr = new CSlipMgr();
    const names: string[] = [];
    // Starts at 20 so that the loop is entered. The offsets run from 0 to 120 and the seventh page
    // has 10 rows, which ends the loop. With another page size, such as 50, it would end after the
    // first page and the count would be wrong.
    let length = 20;
    for (let nOffset = 0; length === 20; nOffset += length) {
      const result = await mgr.RetriveList({ nOffset });
      length = result.bOk ? result.value.length : 0;
      names.push(...mgr.GetListInfo());
    }
    expect([names.length, new Set(names).size, names.at(-1)]).toEqual([130, 130, "P130"]);
    await mgr.RetriveList({ nState: 1, nLimit: 3 });
    expect(mgr.GetListInfo()).toEqual(["P1", "P3", "P5"]);
    // A refused list request leaves the previous page in place. Loading lists doesn't select a
    // current record either; that takes `GetById`.
    server.refusedCalls.add("POST /KVB/DAPI/HR/Slip/RetriveList");
    await mgr.RetriveList({});
    expect(mgr.GetListInfo()).toEqual(["P1", "P3", "P5"]);
    expect(mgr.GetCurSlip()).toBeUndefined();
    await mgr.GetById("7");
    expect(mgr.GetCurSlip()?.stName).toBe("P7");
  });
});

describe("people", () => {
  it("have names, departments and managers without further requests", () => {
    const users = models().GetUserMgr();
    // Person 15 manages department 141, and the next manager above is 14. So 15 gets 14, user 0
    // gets 15, and user 0 with `asManager` 2 gets 14, because the search then starts at the
    // parent.
    const [id, department] = [15, "141"];
    const { name, alias } = server.company.people.get(id)!;
    const table: [unknown, unknown][] = [
      [users.GetUserNameById(id), name],
      [users.GetUserNameById(id, { bWithAlias: true }), `${name} (${alias})`],
      [users.GetUserNameById(9999), ""],
      [users.GetUserEntityById(9999), undefined],
      [users.GetGroupNameById(department), "恒远精密\\生产部\\装配车间"],
      [users.GetGroupNameById("x"), ""],
      // a department's manager reports to the parent department's, which may have none
      [users.findManagerIdOfUser(id, department), 14],
      [users.findManagerIdOfUser(0, department), 15],
      [users.findManagerIdOfUser(0, department, 2), 14],
      [users.findManagerIdOfUser(4, "1"), 0],
      [users.GetMiniUser("", "10015")?.nId, id],
      [users.listUserRows(true, id).length, server.company.people.size - 1],
      [new Set(users.listUserChoices({ nStatus: 2 }).map(([user]) => user % 17)), new Set([0])],
      [models().getSiteAndPlaceMgr().getSiteOrPlaceName(103), "杭州"],
      [models().getSiteAndPlaceMgr().listPlaceChoices().at(-1)?.slice(4), ["中国", "中国\\广州"]],
    ];
    for (const [found, expected] of table) expect(found).toEqual(expected);
    // This guest has no number. Searching for an empty number must not find them.
    users.addMissingUser({ nId: 9999, stName: "A guest" });
    expect(users.GetMiniUser(null, "")).toBeUndefined();
  });

  it("are loaded separately if the lists don't contain them; the callback is always called", async () => {
    const users = models().GetUserMgr();
    const newcomer = { ...server.company.people.get(5)!, id: 500, name: "新人" };
    // Added after `beforeEach` loaded the lists, so the client's tables lack this person.
    server.company.people.set(500, newcomer);
    // The promise resolves only through the callback. If the callback weren't called, the test
    // would time out.
    const fetchName = (id: number) =>
      new Promise((resolve) => users.GetUserNameById(id, { bIsUseAsyn: true, fnCb: (name) => resolve(name) }));
    expect([await fetchName(500), await fetchName(501), await fetchName(0), await fetchName(5)]).toEqual([
      "新人",
      "",
      "",
      nameOf(5),
    ]);
    expect(users.GetUserNameById(500)).toBe("新人");
    // a refused name isn't requested again, because lists would do it for each row
    await fetchName(501);
    // One request each for 500 and 501. The id 0 and the known person 5 cause none.
    expect(server.calls.filter((call) => call.endsWith("GetMinInfo"))).toHaveLength(2);
    // a form adds more users; refreshing a list that lacks them keeps them
    users.addMissingUser({ nId: 500, stName: "新人", stNumber: "10500" });
    users.refillUsers(new CConfig());
    expect(users.GetMiniUser("", "10500")?.nId).toBe(500);
  });
  // Can stand below the tests that use it, because their bodies run after the `describe` callback
  // has finished.
  const nameOf = (id: number): string => server.company.people.get(id)!.name;

  it("are loaded as the current record, which doesn't change after a failure or with `loadUserWithoutSelecting`", async () => {
    const users = models().GetUserMgr();
    await users.loadUser(1);
    const current = users.GetCurUser();
    expect([current.nId, current.stDepartment, current._nMgr]).toEqual([1, "11", 2]);
    expect(await users.loadUser(9999)).toMatchObject({ bOk: false, stErrId: "err.basic.user.not_exist" });
    // The cast is needed because the call adds `iOutUser` to the query.
    const query = { nId: 2 } as Parameters<typeof users.loadUserWithoutSelecting>[0];
    expect(await users.loadUserWithoutSelecting(query)).toMatchObject({ bOk: true });
    expect([query.iOutUser?.nId, users.GetCurUser()]).toEqual([2, current]);
    // another call reads into the record object that the query already contains
    const given = query.iOutUser!;
    query.nId = 1;
    await users.loadUserWithoutSelecting(query);
    expect([query.iOutUser === given, given.nId]).toEqual([true, 1]);
  });
});

describe("the session", () => {
  it("finds rights by the longest matching key, and returns copies of its lists", async () => {
    // Must be set before the user is loaded again, since `beforeEach` has already loaded another
    // session.
    server.userId = 3;
    const mgr = models().getLoggedInUserMgr();
    await mgr.loadLoggedInUser();
    mgr.applyUserRights();
    expect([mgr.HasPermission("#user.hr.vacation.", 4), mgr.HasPermission("#fin.", 7)]).toEqual([true, false]);
    expect([mgr.CanShowWin("#todo."), mgr.CanShowWin("#nothing."), mgr.GetLoginUserId()]).toEqual([true, false, 3]);
    // `toBe` compares identity, so two lists with equal content pass here.
    expect(mgr.getInstalledModules()).not.toBe(mgr.getInstalledModules());
  });

  it("fails if the response has no user id", async () => {
    startInProcessServer([() => ({ "GET /KVB/LCore/Self/Get": () => new CConfig() })]);
    expect(await new CModelMgr().getLoggedInUserMgr().loadLoggedInUser()).toMatchObject({ bOk: false });
  });

  it("sends the address for pushes without covering the page", async () => {
    const showLoadMask = vi.spyOn(pageUi.loadMask, "Show");
    const result = await models().getLoggedInUserMgr().SendPlatformPushToken({ nPlatform: 1, stToken: "abcdef" });
    expect([result.bOk, showLoadMask.mock.calls.length]).toEqual([true, 0]);
  });

  it("saves the user's settings even if the page is reloaded at once", () => {
    // This promise stays pending, so the check can't depend on a response.
    const transport = vi.fn<Transport>(() => new Promise(() => {}));
    setTransport(transport);
    void models().getUserSettingsMgr().saveUserSettings("CUST");
    // sent before the function has returned, and continues without its page
    expect(transport.mock.calls).toEqual([[expect.objectContaining({ method: "PUT", keepalive: true })]]);
  });

  it("keeps the user's settings on the server", async () => {
    const mgr = models().getUserSettingsMgr();
    mgr.getClientSettings().WriteString("Mobile", "theme", "cust-red");
    await mgr.saveUserSettings("CUST");
    mgr.SetLocale("en");
    await mgr.saveUserSettings("STD");
    // The new managers hold none of the values set above, so what `next` returns must come from
    // the server.
    setModels(new CModelMgr());
    const next = models().getUserSettingsMgr();
    await next.loadUserSettings();
    expect([
      next.getClientSettingText("Mobile", "theme"),
      next.GetLocale(),
      next.getNumericClientSetting("a", "b"),
    ]).toEqual(["cust-red", "en", 0]);
  });

  it("starts without the company's lists, and reports the failure", async () => {
    server.refusedCalls.add("GET /KVB/LCore/BatchRetriveList");
    // Needed because the managers from `beforeEach` already hold the lists, and the name of person
    // 1 would be found.
    setModels(new CModelMgr());
    let calls = 0;
    await models().BatchRetriveList(() => {
      calls += 1;
    });
    expect([calls, boxes.length, models().GetUserMgr().GetUserNameById(1)]).toEqual([1, 0, ""]);
    // the message is shown once the language pack has loaded
    setLanguagePack(new CLangPack());
    expect(boxes).toHaveLength(1);
  });

  it("runs third-party start-up tasks one after the other if they load the lists again", async () => {
    const steps: string[] = [];
    const task = (name: string) =>
      getStartUpQueue().AppendTask((queue) => {
        steps.push(`${name} begins`);
        // The queue moves on when `GoNext` is called, so the end is recorded first. Otherwise the
        // next task could begin before it.
        const end = () => {
          steps.push(`${name} ends`);
          queue.GoNext();
        };
        return models().BatchRetriveList(end);
      });
    for (const name of ["one", "two", "three"]) task(name);
    await runQueue(getStartUpQueue(), () => {});
    expect(steps).toEqual(["one begins", "one ends", "two begins", "two ends", "three begins", "three ends"]);
  });
});
