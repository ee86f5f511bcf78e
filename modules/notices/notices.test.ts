/*
 * Runs the notices manager and the panel against an in-process practice server. Before each test a
 * new manager is created and the client is started as the employee; helpers then publish notices
 * and load pages as different users by changing server.userId. That user stays set until it is
 * changed again, so the order of helper calls decides who makes the next request. The tests follow
 * a notice from publishing to removal, apply server events to the loaded page, and check how the
 * panel copes with failed, late and overlapping responses.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { CConfig } from "#records";
import { delayNextResponse, type InProcessServer } from "../../server/for-tests/in-process.ts";
import { startPracticeClient } from "../../server/for-tests/try-forms.ts";
import { getStartUpQueue, runQueue } from "../../src/app/start-up.ts";
import { viewport } from "../../src/ui/viewport.ts";
import { CInfoPubModelMgr } from "./model-mgr.ts";
import { CInfoPubMgr } from "./notices.ts";
import { NoticesPanel } from "./panels/notices.ts";
import createNoticesRoutes from "./practice.ts";
import { CInfo, CPartInfo } from "./records.ts";

const path = "/KVB/DAPI/GEN/IPUB/SVO/Msg";
const [employee, manager, hr] = [1, 2, 3];
let server: InProcessServer;
let notices: CInfoPubMgr;
let boxTexts: string[];

beforeEach(async () => {
  const own = new CInfoPubModelMgr();
  notices = own.noticeMgr = new CInfoPubMgr();
  const models = () => ({ mdlInfoPubModelMgr: own });
  ({ server, boxTexts } = await startPracticeClient({
    module: "notices",
    routeCreators: [createNoticesRoutes],
    models,
    userId: employee,
  }));
  // Forgets the calls made while the client was starting.
  server.calls.length = 0;
  // The viewport is shared by the tests, and one of them makes its panel active.
  viewport.state.active = null;
});

/**
 * Returns a user's events since the beginning, each as its type and whether its data describes an
 * unread notice.
 */
const eventsFor = async (user: number) =>
  (await server.events.waitForEvents(user, 0, 0)).events.map(({ type, data }) => [
    type,
    data.includes("PendingState:DWORD=1"),
  ]);

/**
 * Creates a draft, takes its id from the manager's current notice, and submits it. The server's
 * user is still hr afterwards, so a test must switch back before it acts as somebody else. With
 * the default empty audience the notice still reaches the employee, which a panel test below
 * relies on.
 */
async function publish(audience: string[][] = []): Promise<string> {
  server.userId = hr;
  const notice = {
    stTitle: "Fire drill",
    stContent: "<p>At ten</p>",
    stTargetAudienceGrdData: audience,
    bWithDiz: true,
  };
  expect((await notices.Create(notice)).bOk).toBe(true);
  const { stId } = notices.getCurrent()!;
  expect((await notices.Submit({ stId, ...notice })).bOk).toBe(true);
  return stId;
}

/** Loads the first page of a user's notices and returns each notice's id and state. */
async function pageOf(userId: number, query = {}): Promise<[string, number][]> {
  server.userId = userId;
  await notices.loadNotices({ nLimit: 3, ...query });
  // The state is the sixth value of a grid row, after the id, the change time, the author, the
  // publishing time and the title.
  return notices.listGridRows().map(([id, , , , , state]) => [id, state]);
}

describe("a notice", () => {
  it("is sent to its audience, becomes read when it opens, and disappears when it is removed", async () => {
    const id = await publish([["11"]]);
    // The audience, department 11, includes the employee but not user 4, who therefore gets no
    // event.
    expect([await eventsFor(employee), await eventsFor(4)]).toEqual([[["IPubMsg.Add", true]], []]);
    expect((await pageOf(employee, { nPendingState: 1 }))[0]).toEqual([id, 1]);
    expect((await pageOf(4)).map(([one]) => one)).not.toContain(id);
    // The server's user is still 4 after the call of pageOf above, so this checks that somebody
    // outside the audience can't open the notice by its id.
    expect((await notices.GetById(id)).bOk).toBe(false);

    server.userId = employee;
    const read = await notices.GetById(id);
    expect(read.bOk && [read.value.bEnableDiscuss, read.value.stTargetAudienceGrdData]).toEqual([true, [["11"]]]);
    // Opening the notice was enough to change its state on the server from 1 to 2.
    expect(await pageOf(employee)).toContainEqual([id, 2]);
    // The employee can read the notice but not remove it; hr can.
    expect((await notices.remove(id)).bOk).toBe(false);
    server.userId = hr;
    expect((await notices.remove(id)).bOk).toBe(true);
    expect((await eventsFor(manager)).map(([key]) => key)).toEqual(["IPubMsg.Add", "IPubMsg.Remove"]);
    expect((await pageOf(employee)).map(([one]) => one)).not.toContain(id);
  });

  it("can't be published without an audience, and stays a draft", async () => {
    server.userId = hr;
    const notice = { stTitle: "Nobody", stContent: "", stTargetAudienceGrdData: [["nowhere"]], bWithDiz: false };
    await notices.Create(notice);
    const { stId } = notices.getCurrent()!;
    expect(await notices.Submit({ stId, ...notice })).toMatchObject({ stErrId: "err.gen.ipub.msg.no_valid_audience" });
    // The draft made by Create survives the refused Submit: it is hr's first row, with state 0.
    expect((await pageOf(hr))[0]).toEqual([stId, 0]);
    expect((await pageOf(employee)).map(([one]) => one)).not.toContain(stId);
  });

  it("has defaults for missing values, and reads audiences of earlier versions", () => {
    const tree = new CConfig();
    // An id above 2^53 shows that ids are kept as text without losing digits.
    tree.WriteQWord("", "ID", "9007199254740993");
    const row = new CPartInfo(3, tree);
    expect([row.stId, row.nPendingState, row.stTimestamp, row.stSubmitTime]).toEqual(["9007199254740993", -1, "", ""]);
    expect(new CInfo("1", tree)).toMatchObject({ bEnableDiscuss: false, stTargetAudienceGrdData: [] });
    // Earlier versions stored the audience as JSON text at this path. The number 2 must stay a
    // number when it is read.
    tree.WriteString("Target audience\\AdvOpt\\PubInfo", "~TargetAudienceGrdDataExpr", '[["11",2]]');
    expect(new CInfo("1", tree).stTargetAudienceGrdData).toEqual([["11", 2]]);
    for (const id of ["7", "8"]) tree.WriteString(`Attachments\\${id}`, "Type", "image/png");
    expect(new CInfo("1", tree).GetCurSelAttImg("8")?.src).toContain("att_id=8");
  });
});

it("the server's events update the page of notices that was loaded last", async () => {
  const rowOf = (id: string, state: number) => {
    const tree = new CConfig();
    tree.WriteQWord("", "ID", id);
    tree.WriteDWord("", "PendingState", state);
    return tree;
  };
  // With an empty page GetMobileListInfo has no names to wait for and calls back before it
  // returns, so handed can be checked without awaiting.
  let handed: unknown;
  void notices.GetMobileListInfo({ fnCb: (rows) => (handed = rows) });
  expect(handed).toEqual([]);
  const shown = await pageOf(employee, { nLimit: 20 });
  const unread = notices.GetWaitReadMsgCount();
  notices.AddMsg(rowOf("77", 1));
  // The second call finds row 77 and updates it, so the page grows from 20 to 21 rows, not 22.
  // GetCacheInfo still cuts the list at the page size of 20.
  notices.AddMsg(rowOf("77", 1));
  expect([notices.listGridRows().length, notices.GetWaitReadMsgCount(), notices.GetCacheInfo().length]).toEqual([
    21,
    unread + 1,
    20,
  ]);
  notices.setReadState({ stId: "77", nPendingState: 2 });
  // No row has the id 78, so this changes nothing; only reading 77 lowers the count again.
  notices.setReadState({ stId: "78", nPendingState: 1 });
  expect(notices.GetWaitReadMsgCount()).toBe(unread);
  notices.RemoveMsgById("77");
  expect(notices.IsPageCacheValid()).toBe(true);
  // Removing 77 left 20 rows, still a full first page. This removal leaves 19, one fewer than the
  // page size, so the page no longer counts as fully loaded.
  notices.RemoveMsgById(shown[0]![0]);
  expect(notices.IsPageCacheValid()).toBe(false);
  // removing a row doesn't move the others
  notices.RemoveCConfigById(0);
  // The first removal leaves a hole at position 0, so position 1 still holds the next row. With
  // shown[0] removed earlier, the list now starts at shown[3].
  notices.RemoveCConfigById(1);
  expect(notices.listGridRows().map(([id]) => id)).toEqual(shown.slice(3).map(([id]) => id));
  notices.UpdateMsgState(shown[5]![0], 1);
  // The list starts at shown[3], so shown[5] is at index 2; index 5 of that row is its state.
  expect(notices.listGridRows()[2]![5]).toBe(1);
});

it("a third-party start-up task that only refreshes the module completes, even if the request fails", async () => {
  // This manager has no notices manager yet, as during start-up, so its refresh does nothing. The
  // later one sends the refused request, which accounts for the single message box.
  const early = new CInfoPubModelMgr();
  const later = Object.assign(new CInfoPubModelMgr(), { mdlInfoPubMgr: notices });
  server.refusedCalls.add(`POST ${path}/RetriveList`);
  for (const own of [early, later]) getStartUpQueue().AppendTask(() => void own.RefreshAll());
  await runQueue(getStartUpQueue(), () => {});
  expect(boxTexts).toEqual([expect.stringContaining("Error occured while loading the message")]);
});

describe("the panel", () => {
  it("has unread notices until the last one was opened", async () => {
    const panel = new NoticesPanel();
    await panel.LoadFirst();
    await notices.loadNotices({ nPendingState: 1, nLimit: 200 });
    const unread = notices.listGridRows().map(([id]) => id);
    const last = unread.pop()!;
    // Reads all unread notices but one, so that hasUnread depends on the last notice alone.
    for (const id of unread) await notices.read(id);
    panel.markAsStale();
    await vi.waitFor(() => expect(panel.notices.rows.filter((row) => row.nPendingState === 1)).toHaveLength(1));
    expect(panel.hasUnread).toBe(true);
    await panel.openNotice(last);
    await vi.waitFor(() => expect(panel.hasUnread).toBe(false));
  });

  it("finds a notice that arrives during its first request", async () => {
    const unread = await notices.loadUnreadNotices({ nLimit: 200 });
    if (unread.bOk) for (const { stId } of unread.value) await notices.read(stId);
    const panel = new NoticesPanel();
    const first = delayNextResponse(server);
    void panel.LoadFirst();
    // The server has answered the first request but the response is held back, so the notice
    // published next can't be in it. The panel must ask again after markAsStale, although a
    // request is still under way.
    await first.whenHandled;
    await publish();
    // Publishing left hr as the server's user.
    server.userId = employee;
    panel.markAsStale();
    first.send();
    await vi.waitFor(() => expect(panel.hasUnread).toBe(true));
  });

  it("finds unread notices after its first request has failed", async () => {
    const panel = new NoticesPanel();
    const ask = notices.loadUnreadNotices;
    // Makes only the panel's first request for unread notices fail; the real method is put back
    // before the refresh.
    notices.loadUnreadNotices = async () => ({ bOk: false, stErrId: "", stErrMsg: "" });
    await panel.LoadFirst();
    notices.loadUnreadNotices = ask;
    panel.markAsStale();
    await vi.waitFor(() => expect(panel.hasUnread).toBe(true));
  });

  it("keeps a notice as read when an older response arrives later", async () => {
    const panel = new NoticesPanel();
    await panel.LoadFirst();
    const { stId, nPendingState } = panel.notices.rows[0]!;
    let isMade = false;
    let arrive = () => {};
    const arrival = new Promise<void>((resolve) => {
      arrive = resolve;
    });
    server.delayResponse = async (call) => {
      // Holds back only the first list response; later calls pass at once.
      if (isMade || !call.endsWith("RetriveList")) return;
      isMade = true;
      await arrival;
    };
    const loading = panel.notices.load();
    await vi.waitFor(() => expect(isMade).toBe(true));
    // Marks the notice as read while a response that still has it as unread is on its way.
    await panel.openNotice(stId);
    arrive();
    await loading;
    // The first value was copied before the notice was opened and proves that it was unread; the
    // second shows that the late response didn't undo the reading.
    expect([nPendingState, panel.notices.rows[0]!.nPendingState]).toEqual([1, 2]);
  });

  it("opens only the notice that was tapped last, and none after the user has left", async () => {
    const panel = new NoticesPanel();
    viewport.state.active = panel;
    await panel.LoadFirst();
    const [first, second] = panel.notices.rows;
    await Promise.all([panel.openNotice(first!.stId), panel.openNotice(second!.stId)]);
    expect(panel.state.notice?.stId).toBe(second!.stId);
    // The opening that was overtaken must not mark its notice as read either.
    expect(panel.notices.rows.slice(0, 2).map(({ nPendingState }) => nPendingState)).toEqual([1, 2]);

    // an unsent reply survives when the same notice is opened again by its notification
    panel.showDiscussion();
    panel.thread.editor.val("I co");
    server.userId = hr;
    const { stId } = second!;
    // Submitting the notice again changes its title, so the check below can tell that it was
    // really loaded again.
    await notices.Submit({ stId, stTitle: "Corrected", stContent: "", stTargetAudienceGrdData: [], bWithDiz: true });
    server.userId = employee;
    await panel.openNotice(stId);
    expect([panel.state.notice?.stTitle, panel.state.tab, panel.thread.editor.GetValue()]).toEqual([
      "Corrected",
      "thread",
      "I co",
    ]);

    panel.closeNotice();
    server.refusedCalls.add(`POST ${path}/Get`);
    const opening = panel.openNotice(first!.stId);
    // the user leaves and returns before the response
    viewport.state.active = null;
    // Being active again isn't enough: the opening ended when the user left, so its failure must
    // show neither a notice nor a message box.
    viewport.state.active = panel;
    await opening;
    expect([panel.state.notice, boxTexts]).toEqual([null, []]);
    await panel.openNotice(first!.stId);
    // The same refused request does show an error when the user has stayed on the panel.
    expect(boxTexts.join()).toContain("Error occured while loading the message");
  });
});
