/*
 * Runs a small subclass of `PagedService` against a server in the same process and checks the
 * rows, the current record and the request bodies that result. Before each test a new server gets
 * three visits, and a new model manager and visit manager replace the old ones. The answers to
 * Get, Create and Close go through `wait`, so a test can call `hold`, start a request, do
 * something else in the meantime and then release the answer. The body of the latest Create or
 * Close request is kept in `created`.
 */
import { beforeEach, expect, it } from "vitest";
import { type InProcessServer, startInProcessServer } from "../../server/for-tests/in-process.ts";
import { PracticeList } from "../../server/practice-list.ts";
import type { Routes } from "../../server/routes.ts";
import { setModels } from "../app/models.ts";
import { CConfig } from "../core/config.ts";
import { BITS_WRITE } from "../core/permissions.ts";
import { defineRecord, dword, ownId, sentIfNonZero, text, withRights } from "../core/record.ts";
import type { Condition } from "./conditions.ts";
import { CModelMgr } from "./model-mgr.ts";
import { PagedService } from "./paged-service.ts";

const visit = { nId: ownId(), nState: dword("State"), stHost: text("Host") };
class CPartVisit extends defineRecord(visit) {}
class CVisit extends withRights(defineRecord({ ...visit, stReason: text("Reason") }), {
  CanWrite: ["#visit.basic.", BITS_WRITE],
}) {}

/**
 * The fields of the base class are initialised before these, so `this.find` and
 * `this.updateListRow` already exist here. They are arrow functions and keep their `this` under
 * the new names.
 */
class CVisitMgr extends PagedService<CPartVisit, CVisit> {
  apiPath = "Visit";
  rowClass = CPartVisit;
  recordClass = CVisit;
  RetriveList = this.defineListRequest({ nState: sentIfNonZero(dword("State")) });
  AdvQuery = this.query();
  GetVisitForTempUse = this.loadSeparately("iOutVisit");
  GetEntityById = this.find;
  AddOrUpdateEntity = this.updateListRow;
  RemoveEntityById = this.removeListRow;
  /**
   * `SaveDraft` exports the record into the subkey "Visit" and sends no ID, because its call is
   * "POST Create". `Close` names no part, so its body holds just the ID.
   */
  SaveDraft = this.defineCurrentRecordRequest("POST Create", "Visit");
  Close = this.defineCurrentRecordRequest("POST Close");
  GetNameById = (id: string) => this.nameOf(id, ({ stHost }) => stHost);
  GetCmbInfo = () => this.choices(({ stHost }) => stHost, "<None>");
  FetchName = async (id: string) => (await this.lookUp(id))?.stHost;
  GetCurVisit = (bNew?: boolean) => this.getCurrent(bNew);
  hosts = () => this.page.map(({ stHost }) => stHost);
}

let server: InProcessServer;
let ids: string[];
let manager: CVisitMgr;
/** Delays the next response for a single record. */
let held: Promise<void> | undefined;
function hold(): () => void {
  let release = () => {};
  // The promise runs this function at once, so `release` is already the real resolver when `hold`
  // returns it.
  held = new Promise((resolve) => {
    release = resolve;
  });
  return release;
}
const wait = (): Promise<void> | undefined => {
  const delay = held;
  // Cleared before the delay is returned, so one request takes it and the requests after it are
  // answered without waiting.
  held = undefined;
  return delay;
};
let created: CConfig;

beforeEach(() => {
  server = startInProcessServer([
    (company) => {
      const visits = new PracticeList(company, {
        path: "/KVB/DAPI/Visit",
        row: CPartVisit,
        record: CVisit,
        right: "#visit.",
        restrictedParts: ["basic"],
        filters: { nState: dword("State") },
        query: { 3: ({ stHost }) => stHost },
      });
      // The index doubles as the state: Ann has 0, Bob 1 and Cem 2. A filter with `nState: 1`
      // therefore selects Bob.
      ids = ["Ann", "Bob", "Cem"].map((stHost, nState) => visits.add({ stHost, nState, stReason: `for ${stHost}` }));
      const get = "POST /KVB/DAPI/Visit/Get";
      const answerLater: Routes[string] = async (call) => {
        await wait();
        return visits.routes[get]!(call);
      };
      const create: Routes[string] = async ({ body }) => {
        created = body;
        await wait();
        const response = new CConfig();
        // An odd id above 2^53, which a JavaScript number can't hold: it would be rounded to
        // 9007199254740996.
        response.WriteQWord("", "ID", "9007199254740995");
        return response;
      };
      return {
        ...visits.routes,
        [get]: answerLater,
        "POST /KVB/DAPI/Visit/Create": create,
        "POST /KVB/DAPI/Visit/Close": create,
      };
    },
  ]);
  setModels(new CModelMgr());
  manager = new CVisitMgr();
});

it("loads a page, writes offset and limit into the query, and keeps the old page after a failure", async () => {
  const query = {};
  await manager.RetriveList(query);
  expect([query, manager.hosts()]).toEqual([{ nOffset: 0, nLimit: 20 }, ["Cem", "Bob", "Ann"]]);
  // An explicit limit of 0 counts as given and isn't replaced by the default, so the page becomes
  // empty.
  await manager.RetriveList({ nState: 1, nLimit: 0 });
  expect(manager.hosts()).toEqual([]);
  await manager.RetriveList({ nState: 1 });
  server.refusedCalls.add("POST /KVB/DAPI/Visit/RetriveList");
  // A refused call doesn't reach `setPage`, so Bob stays from the request before.
  expect((await manager.RetriveList()).bOk).toBe(false);
  expect(manager.hosts()).toEqual(["Bob"]);
});

it("runs advanced queries; only conditions with `bWithLimit` get offset and limit", async () => {
  const condition = (pattern: string): Condition => {
    const cfgQueryExprData = new CConfig();
    // Field 3 is the key under which the server's `query` table finds the host, and operator 6
    // compares it with a wildcard pattern.
    cfgQueryExprData.fillFromIni(`[Expr\\0000]\r\nField:DWORD=3\r\nOper:DWORD=6\r\nRhs:STRING=${pattern}`);
    return { stQueryKey: `Of ${pattern}`, cfgQueryExprData };
  };
  const [limited, other] = [{ ...condition("*"), bWithLimit: true }, condition("?e*")];
  // "*" matches all three visits, but the limit of 1 leaves Cem, who comes first. "?e*" matches
  // Cem as well.
  await manager.AdvQuery([limited, other], { nStart: 0, nLimit: 1 });
  expect(manager.hosts()).toEqual(["Cem"]);
  expect(other.cfgQueryExprData.IsValueExist("", "Limit")).toBe(false);
  const cfgQueryCondition = new CConfig();
  cfgQueryCondition.Import("Mine", condition("*b").cfgQueryExprData);
  await manager.AdvQuery({ bWithCConfig: true, cfgQueryCondition });
  expect(manager.hosts()).toEqual(["Bob"]);
});

it("handles 64-bit ids", async () => {
  const [ann, bob] = ids as [string, string];
  await manager.RetriveList();
  await manager.GetById(bob);
  expect(manager.GetCurVisit()).toMatchObject({ nId: bob, stReason: "for Bob" });
  // Ids are compared as text. As numbers, two neighbouring ids above 2^53 could become equal, and
  // this would find Bob.
  expect(manager.GetEntityById(String(BigInt(bob) + 1n))?.stHost).not.toBe("Bob");
  manager.GetCurVisit()!.stHost = "Rob";
  manager.AddOrUpdateEntity();
  manager.RemoveEntityById(ann);
  expect(manager.hosts()).toEqual(["Cem", "Rob"]);
  // This id isn't on the page, so the record gets a new row at the top. As a number it would be
  // rounded to 9007199254740992, the id that must not be found below.
  Object.assign(manager.GetCurVisit(true)!, { nId: "9007199254740993", stHost: "Dan" });
  manager.AddOrUpdateEntity();
  expect([manager.hosts(), manager.GetEntityById("9007199254740992")]).toEqual([["Dan", "Cem", "Rob"], null]);
});

it("doesn't change the current record when another one is loaded separately", async () => {
  const [ann, bob] = ids as [string, string];
  await manager.GetById(ann);
  const query: Parameters<typeof manager.GetVisitForTempUse>[0] = { nId: bob };
  await manager.GetVisitForTempUse(query);
  expect([query.iOutVisit, query.iOutVisit?.CanWrite()]).toMatchObject([{ nId: bob, stHost: "Bob" }, true]);
  expect((await manager.GetVisitForTempUse(Object.assign(query, { nId: "7" }))).bOk).toBe(false);
  // After the failure the member holds a blank record instead of Bob from the previous call, and
  // the current record is still Ann.
  expect([query.iOutVisit, manager.GetCurVisit()]).toMatchObject([{ nId: "0", stHost: "" }, { stHost: "Ann" }]);
});

it("reads other records into the object that screens hold, and saves their changes", async () => {
  const [ann, bob] = ids as [string, string];
  await manager.GetById(ann);
  const shown = manager.GetCurVisit()!;
  const own = await manager.read(bob);
  expect([shown.stHost, own]).toMatchObject(["Ann", { value: { stHost: "Bob" } }]);
  await manager.GetById(bob);
  // `shown` was taken while Ann was loaded. The change reaches the request body because loading
  // Bob refilled this same object.
  shown.stReason = "changed";
  await manager.SaveDraft();
  expect([shown.stHost, created.ReadString("Visit", "Reason")]).toEqual(["Bob", "changed"]);
});

it("keeps the latest requested record when responses arrive out of order", async () => {
  const [ann, bob, cem] = ids as [string, string, string];
  const release = hold();
  // Takes the delay, so Bob's answer arrives first. Ann's late answer still resolves with her own
  // record but must not replace Bob.
  const first = manager.GetById(ann);
  await manager.GetById(bob);
  release();
  expect(await first).toMatchObject({ bOk: true, value: { nId: ann } });
  expect(manager.GetCurVisit()?.nId).toBe(bob);
  const late = manager.GetById(cem);
  // Starting a new record also outdates the load that is still running.
  const fresh = manager.GetCurVisit(true);
  expect(await late).toMatchObject({ bOk: true, value: { nId: cem } });
  expect(manager.GetCurVisit()).toBe(fresh);
});

it("loads a row that isn't on the page once, and reports unknown ids", async () => {
  const [ann, bob] = ids as [string, string];
  await manager.RetriveList({ nState: 1 });
  const countRequests = () => server.calls.filter((call) => call.endsWith("/Get")).length;
  // Bob is on the page and id 0 needs no request. Both lookups of Ann share one promise, so Ann
  // and "7" make two requests.
  expect(await Promise.all([bob, ann, ann, "0", "7"].map(manager.FetchName))).toEqual([
    "Bob",
    "Ann",
    "Ann",
    undefined,
    undefined,
  ]);
  // The null for an unknown id is kept too, so asking again sends nothing.
  await manager.FetchName("7");
  expect(countRequests()).toBe(2);
  // `nameOf` searches just the page. Ann is "<Invalid>" here although `FetchName` has loaded her.
  expect([bob, "0", ann].map(manager.GetNameById)).toEqual(["Bob", "<None>", "<Invalid>"]);
  expect(manager.GetCmbInfo()).toEqual([
    [bob, "Bob", ""],
    [0, "<None>", ""],
  ]);
});

it("sends the id 0 for a record without an id", async () => {
  manager.GetCurVisit(true);
  await manager.Close();
  expect(created.ReadRawValue("", "ID")).toBe("0");
});

it("writes the new id into the record that was sent, even if another record has become the current one", async () => {
  const sent = Object.assign(manager.GetCurVisit(true)!, { stHost: "Eve" });
  const saving = manager.SaveDraft();
  // The answer is still pending, so its id has to go to `sent` and not to this blank record, whose
  // id stays "0".
  manager.GetCurVisit(true);
  await saving;
  expect([created.ReadString("Visit", "Host"), created.IsValueExist("", "ID")]).toEqual(["Eve", false]);
  expect([sent.nId, manager.GetCurVisit()!.nId]).toEqual(["9007199254740995", "0"]);
  // another record that is opened in the meantime fills the same object
  const release = hold();
  // The save takes the delay, and Ann is loaded into the same object before it is answered.
  // Writing the saved id now would give Ann a wrong id, so it must be dropped.
  const again = manager.SaveDraft();
  await manager.GetById(ids[0]!);
  release();
  await again;
  expect(manager.GetCurVisit()!.nId).toBe(ids[0]);
});
