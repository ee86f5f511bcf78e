/*
 * Tests the managers, the HR sections of users and the promotion charts against a practice server
 * in the same process. Each test starts with a new manager object, which is also handed to the
 * client, and with an empty log of server calls. Some tests fill tables directly from parsed text,
 * others go through the server and then check its log, refuse certain calls or switch its user.
 * The chart tests work on plain job rows and need no request.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { CConfig } from "#records";
import { type InProcessServer, startInProcessServer } from "../../server/for-tests/in-process.ts";
import { parseTree } from "../../server/for-tests/ini.ts";
import { startPracticeClient } from "../../server/for-tests/try-forms.ts";
import { models } from "../../src/app/models.ts";
import { type JobNode, makePromotionTreeData, makePromotionTreemapChartData } from "./job-structure.ts";
import { CHRCMNModelMgr } from "./model-mgr.ts";
import createHrCommonRoutes from "./practice.ts";
import { CPartJobPosition } from "./records.ts";

let server: InProcessServer;
let managers: CHRCMNModelMgr;
/**
 * Collects reported errors. A refused loadTables leaves it empty, while a refused RefreshAll adds
 * one entry.
 */
let boxTexts: string[];

beforeEach(async () => {
  managers = new CHRCMNModelMgr();
  // Hands the client the same instance that the tests hold, so both see the same tables.
  const own = () => ({ mdlHRCMNMgr: managers });
  ({ server, boxTexts } = await startPracticeClient({
    module: "hr-common",
    routeCreators: [createHrCommonRoutes],
    models: own,
    userId: 4,
  }));
  // Drops the calls made while starting, so that counts and calls[0] refer to the test's own
  // requests.
  server.calls.length = 0;
});

const live = "Deprecated:QWORD=0";
/**
 * Rows with this value get the prefix "[Former]" and are left out of the job choices, but the list
 * of competency choices still contains them.
 */
const retired = "Deprecated:QWORD=1609459200000000";

describe("tables", () => {
  it("return names of active, deprecated and unknown records", () => {
    const jobs = managers.GetJobPositionMgr();
    const grades = managers.GetPayGradMgr();
    // Hides the imported models() function within this test.
    const models = managers.getCompetencyMgr();
    const accounts = managers.GetBankAcctMgr();
    // "$&" has a special meaning in the replacement text of String.replace, so this title shows
    // whether names are put together literally. The "&" also has to be escaped in the grid's HTML.
    const job = "Number:STRING=J1\nTitle:STRING=$& Clerk";
    // The key "abc" isn't a number. Its row is active, so it would turn up in the choices and the
    // grid if it weren't skipped; both are expected to hold job 12 alone.
    jobs.refill(parseTree(`[Content\\12]\n${job}\n${live}\n[Content\\7]\n${job}\n${retired}\n[Content\\abc]\n${live}`));
    const grade = "Category:STRING=A\nGrade:STRING=3\nLow:DWORD=5";
    grades.refill(parseTree(`[Content\\1]\n${grade}\n${live}\n[Content\\2]\n${grade}`));
    const model = "Name:STRING=Leadership\nNum.:STRING=P01";
    models.refill(parseTree(`[Content\\1]\n${model}\n${live}\n[Content\\2]\n${model}\n${retired}`));
    // The rows arrive as 9, 2, but the choices are expected as 2, 9 and then the entry for none.
    accounts.refill(parseTree(`[Content\\9]\nName:STRING=B\n${live}\n[Content\\2]\nName:STRING=A\n${live}`));

    // Pairs of found and expected values. The jobs have no grade, so they get 19, the last entry
    // "Not ranked". Id 0 means "none" for nameOf but is invalid for jobTitleOf.
    const table: [unknown, unknown][] = [
      [jobs.nameOf(12), "$& Clerk [J1]"],
      [jobs.nameOf("7"), "[Former] $& Clerk [J1]"],
      [jobs.nameOf(0), "〈None〉"],
      [jobs.jobTitleOf(0), "〈Invalid〉"],
      [jobs.jobTitleOf(7), "[Former] $& Clerk"],
      [jobs.nameOf(99), "〈Invalid〉"],
      [jobs.GetEntityById(0), null],
      [jobs.GetEntityById(7)?.nGrade, 19],
      [jobs.choices(), [[12, "$& Clerk [J1]", ""]]],
      [jobs.listJobGrades().at(-1), [19, "Not ranked"]],
      [jobs.GetJobPositionInfo().map(([id]) => id), [12]],
      [
        jobs.GetJobPositionInfo(true, false, { bIncDeprecated: true })[0]?.[5],
        expect.stringMatching(/^<span.*\$&amp; Clerk \[J1\]/),
      ],
      [jobs.GetDetailInfoById(7, false).Title, "$& Clerk"],
      [grades.nameOf(1), "A-3"],
      // a row without a deprecation day counts as deprecated
      [grades.nameOf(2), "[Former] A-3"],
      [
        [grades.GetLowById(2), grades.GetLowById(3)],
        [5, 0],
      ],
      [models.GetNameById(2), "[Former] Leadership [P01]"],
      [models.listCompetencyChoices(), [1, 2].map((id) => [id, "P01 - Leadership", ""])],
      [models.titleOfCompetencyType(5), "hr_cmn.ecmp.list.type"],
      [
        accounts.listBankAccountSetChoices(),
        [
          [2, "A", ""],
          [9, "B", ""],
          [0, "〈None〉", ""],
        ],
      ],
      [accounts.listBankAccountSetChoices(true).length, 2],
      [accounts.GetCardsByBankAcctId(5), []],
    ];
    // toEqual compares nested arrays by content and also accepts the stringMatching pattern above.
    for (const [found, expected] of table) expect(found).toEqual(expected);
  });

  it("load from one response; a failure keeps them, a missing part clears its table", async () => {
    await managers.loadTables({ bShowLoadMask: false });
    // One batch request fills the tables; there is no call per table.
    expect(server.calls).toEqual(["GET /KVB/DAPI/HR/CMN/BatchRetriveList"]);
    expect(managers.GetBankAcctMgr().GetBanksFromAdvOpt().length).toBe(3);
    expect(managers.GetJobPositionMgr().jobTitleOf(7)).toBe("[Former] 打字员");

    // Refuses the batch call just logged. The job titles of the first load must survive, without
    // an error box.
    server.refusedCalls.add(server.calls[0]!);
    await managers.loadTables({ bShowLoadMask: false });
    expect([managers.GetJobPositionMgr().jobTitleOf(1), boxTexts]).toEqual(["总经理", []]);

    // Sets an option that the next response doesn't contain, to show that loading rows leaves it
    // alone.
    managers.GetJobPositionMgr().RefreshAdvOpt(parseTree("Hide Range:STRING=X*"));
    // Starts another server that answers the same batch call with a single job. `server` still
    // refers to the first one, whose log supplies the route.
    startInProcessServer([
      () => ({ [server.calls[0]!]: () => parseTree(`[JobPos\\Content\\1]\nTitle:STRING=A\n${live}`) }),
    ]);
    await managers.loadTables({ bShowLoadMask: false });
    expect(managers.GetJobPositionMgr().GetAdvOptInfo().ReadString("", "Hide Range")).toBe("X*");
    // The response has no part for bank accounts, so their earlier rows must be gone, not kept as
    // after a failed request.
    expect([
      managers.GetJobPositionMgr().jobTitleOf(1),
      managers.GetBankAcctMgr().listBankAccountSetChoices(true),
    ]).toEqual(["A", []]);
    // The options count as loaded although there are none, so "loaded" and "not empty" are
    // different states.
    expect([managers.GetBankAcctMgr().IsLoadAdvOpt(), managers.GetBankAcctMgr().GetBanksFromAdvOpt()]).toEqual([
      true,
      [],
    ]);
  });

  it("refresh one after another until the first failure, which is reported", async () => {
    await managers.RefreshAll();
    expect(boxTexts).toEqual([]);
    server.refusedCalls.add("GET /KVB/DAPI/HR/PayGrd/RetriveList");
    await managers.RefreshAll();
    expect(boxTexts.length).toBe(1);
    // The refused call is the last in the log, so nothing was requested after the failure.
    expect(server.calls.at(-1)).toBe("GET /KVB/DAPI/HR/PayGrd/RetriveList");
  });

  it("can be edited, and return earlier revisions", async () => {
    const jobs = managers.GetJobPositionMgr();
    await managers.loadTables();
    await jobs.load(3);
    const record = jobs.getCurrent();
    expect([record.JobPositionBasicCanWrite(), record.stTitle]).toEqual([true, "销售代表"]);
    // Must be read before the save: it is used below as the point in time at which the old title
    // was still valid.
    const before = record.stTimestamp;
    record.stTitle = "销售顾问";
    // Eleven entries get the subkeys 000 to 010, so the check for "010" covers both counting from
    // zero and padding to three digits.
    record.gCmpMdlList = Array.from({ length: 11 }, (_, index) => ["", index + 1, 1]);
    expect(record.Export().IsSubkeyExist("CmpMdl\\010")).toBe(true);
    expect((await jobs.save()).bOk).toBe(true);
    // Saving is followed by this call to bring the new title into the list, where jobTitleOf looks
    // it up.
    jobs.updateListRow();
    expect(jobs.jobTitleOf(3)).toBe("销售顾问");

    // The calls below share this object: they read the id and times from it and write their
    // results into it.
    const past: { nId: number; stToPoint: string; ggmixResults?: unknown[][]; stDiffBrief?: string; stTime?: string } =
      {
        nId: 3,
        stToPoint: before,
      };
    expect(await jobs.GetJobPositionNameByIdRev(past)).toBe("销售代表 [S01]");
    await jobs.listRevisions(past);
    expect(past.ggmixResults?.length).toBe(2);
    // The second column of the first revision serves as the time for which the change summary is
    // loaded.
    past.stTime = String(past.ggmixResults![0]![1]);
    await jobs.loadChangeSummary(past);
    expect(past.stDiffBrief).toContain("Title: 销售代表 → 销售顾问");

    // Passing true starts a new record. S01 is already the number of job 3, so adding it must fail
    // as a duplicate.
    jobs.getCurrent(true).stNumber = "S01";
    const result = await jobs.add();
    expect(!result.bOk && result.stErrId).toBe("err.jobpos.duplicated");
    // the new id belongs to the record that was sent, even if another one is being edited now
    const sent = Object.assign(jobs.getCurrent(true), { stNumber: "S99" });
    // Not awaited yet, so that another new record can become the current one while the request is
    // running. That one must keep id 0.
    const adding = jobs.add();
    const next = jobs.getCurrent(true);
    await adding;
    expect([sent.nId > 0, next.nId]).toEqual([true, 0]);
    // The save above worked as user 4; as user 1 the server must refuse the removal.
    server.userId = 1;
    expect((await jobs.remove(3)).bOk).toBe(false);
  });

  it("can be searched, also at a past time", async () => {
    const bodies: CConfig[] = [];
    // Both search routes share this handler, which keeps each request body for the checks at the
    // end.
    const find = ({ body }: { body: CConfig }) => {
      bodies.push(body);
      return parseTree(`[41]\nTitle:STRING=Found\n${live}\n[42]\nTitle:STRING=Gone\n${retired}`);
    };
    startInProcessServer([
      () => ({ "POST /KVB/DAPI/HR/JobPos/Query": find, "POST /KVB/DAPI/HR/JobPos/QueryRev": find }),
    ]);
    const jobs = managers.GetJobPositionMgr();
    const condition = { stQueryKey: "Base", cfgQueryExprData: parseTree("Expr:STRING=a") };
    await jobs.query([condition]);
    // Reading the results also empties them: the first call returns job 41, the second an empty
    // list. Job 42 is missing because it is deprecated and wasn't asked for.
    expect([jobs.GetQueryData().map(([id]) => id), jobs.GetQueryData()]).toEqual([[41], []]);
    // Found rows can be looked up by name too, although the job list itself was never loaded.
    expect(jobs.jobTitleOf(41)).toBe("Found");
    await jobs.queryRowsAtTime([condition], "5");
    expect(jobs.GetQueryData({ bIncDeprecated: true }).length).toBe(2);
    const [now, past] = bodies;
    expect(now!.ReadString("Base", "Expr")).toBe("a");
    // A search at a past time nests the conditions under "Query" and adds the time; the current
    // search has them at the top level.
    expect([past!.ReadString("Query\\Base", "Expr"), past!.ReadQWord("", "To Point")]).toEqual(["a", "5"]);
  });

  it("load levels and card types on demand", async () => {
    const models = managers.getCompetencyMgr();
    let calls = 0;
    await models.AddCmpToCache(1, () => calls++);
    await models.AddCmpToCache(1, () => calls++);
    // The callback runs both times, but the second call finds the levels in the cache and sends no
    // request.
    expect([calls, server.calls.length]).toEqual([2, 1]);
    expect(models.GetCmpMdlLvById(1)).toEqual([
      [1, "Lv. 1"],
      [2, "Lv. 2"],
    ]);
    // The level may be a string or a number; an unknown level gives an empty description.
    expect([models.GetDescByIdAndLv(1, "2"), models.GetDescByIdAndLv(1, 3)]).toEqual(["能说服他人", ""]);
    await models.AddCmpToCache(77);
    expect(models.GetCachedCmpById(77).stName).toBe("〈Invalid〉");

    // A level's subkey gives its place in the list: 01 goes to index 0 and 03 to index 2, which
    // leaves a gap at index 1. Level 00 has no place and is dropped, so the length is 3.
    const gaps = parseTree("[Lv.\\01]\nDesc:STRING=a\n[Lv.\\03]\nDesc:STRING=c\n[Lv.\\00]\nDesc:STRING=x");
    const record = new models.recordClass(5, gaps);
    expect(record.gLvList.length).toBe(3);
    expect(record.Export().ObtainSubkey("Lv.").listSubkeyNames(false)).toEqual(["01", "03"]);
    // Export numbers levels by position. After the shift the former level 3 is at index 1 and is
    // written as 02.
    record.gLvList.shift();
    expect(record.Export().ObtainSubkey("Lv.").listSubkeyNames(false)).toEqual(["02"]);

    const accounts = managers.GetBankAcctMgr();
    await accounts.RetriveList();
    const kinds: unknown[] = [];
    await accounts.GetAllBankAcctTypes({ fnCb: (rows) => kinds.push(...rows.map(([category]) => category)) });
    // Comparing sets makes the order of the card types irrelevant. The current record is 2 because
    // that account set was loaded last.
    expect([new Set(kinds), accounts.getCurrent().nId]).toEqual([new Set(["工资卡", "报销卡"]), 2]);
  });
});

describe("a user's sections", () => {
  it("are loaded together with the permissions for them", async () => {
    await models().GetUserMgr().loadUser(1);
    const user = managers.getUserHrDataMgr().selectExtension(models().GetUserMgr().GetCurUser());
    expect([user.iJobInfo.nJobPosition, user.iBankAcct.ggstCards.length, user.BankAcctCanRead()]).toEqual([3, 2, true]);
    expect(managers.getUserHrDataMgr().getSelectedExtension()).toBe(user);
  });

  it("are empty if the user has no data", () => {
    const user = managers.getUserHrDataMgr().readExtension({ cfgExt: new CConfig(), cfgPermInfo: new CConfig() });
    expect([user.gEdList, user.gJobHisList, user.iJobInfo.nSalary, user.iBankAcct.ggstCards]).toEqual([[], [], 0, []]);
    expect([user.HRCMNEducationCanRead(), user.BankAcctCanWrite()]).toEqual([false, false]);
  });

  it("are written without the values that the server computes", () => {
    const cfgExt = parseTree(`
      [#user.hr.edubak.\\Educational Background\\3]
      School:STRING=S
      [#user.hr.edubak.\\Educational Background\\07]
      School:STRING=T
      [#user.hr.jobhis.\\3]
      Type:DWORD=2
      _LoS:FLOAT=4.5
      [#user.hr.jobhis.\\7]
      Type:DWORD=3
      _LoS:FLOAT=1.5
      [#user.hr.jobpos.]
      Job Position:DWORD=5
      _Job LoS:FLOAT=12`);
    const user = managers.getUserHrDataMgr().readExtension({ cfgExt, cfgPermInfo: new CConfig() });
    // Education entries are found under the number of their subkey, so "07" is at index 7. The sum
    // is 4.5 + 1.5 = 6.
    expect([user.gEdList[3]?.[3], user.gEdList[7]?.[1], user.GetHrcmnSumJobHistoryLoS()]).toEqual(["", "T", 6]);
    user.Export({ cfgExt, cfgPermInfo: new CConfig() });
    const education = cfgExt.ObtainSubkey("#user.hr.edubak.\\Educational Background");
    // Education keeps its original subkey names, including the leading zero, whereas job history
    // below is renumbered from 000.
    expect(education.listSubkeyNames(false)).toEqual(["3", "07"]);
    expect(education.ReadQWord("3", "Begin date")).toBe("-62135596800000000");
    const history = cfgExt.ObtainSubkey("#user.hr.jobhis.");
    expect(history.listSubkeyNames(false)).toEqual(["000", "001"]);
    // The default "9" would come back if WfID were missing, so "0" proves that it was written.
    expect([history.IsValueExist("001", "_LoS"), history.ReadQWord("001", "WfID", "9")]).toEqual([false, "0"]);
    // Export writes into the tree that was read, and the computed value already there stays
    // untouched.
    expect(cfgExt.ReadDouble("#user.hr.jobpos.", "_Job LoS")).toBe(12);
  });
});

describe("charts of jobs", () => {
  // The second value lists the jobs to which a job can be promoted: 3 leads to 2, and 2 to 1. Job
  // 2 names job 1 twice but must appear below it once.
  const jobs = [
    [1, ""],
    [2, "1,1"],
    [3, "2"],
  ].map(([id, stPromoteJob]) =>
    Object.assign(new CPartJobPosition(id), { stTitle: `T${id}`, stPromoteJob, _nUsers: 1 }),
  );

  it("show jobs below those to which they can be promoted, and stop at circles", () => {
    // Closes the circle 1 to 3 to 2 to 1. The tree must end at job 3 instead of adding job 1
    // again.
    jobs[0]!.stPromoteJob = "3";
    const top = makePromotionTreeData(jobs, 1) as JobNode;
    expect([top.children.length, top.children[0]!.children[0]!.children]).toEqual([1, []]);
    expect(makePromotionTreeData(jobs, 9)).toEqual({});
    // The last argument switches to a past view, in which the data of a job has no bIsDeprecated
    // entry.
    const below = [false, true].map(
      (isPast) => (makePromotionTreeData(jobs, 1, true, isPast) as JobNode).children[0]!.data,
    );
    expect(below.map((data) => "bIsDeprecated" in data)).toEqual([true, false]);
    const map = makePromotionTreemapChartData(jobs, 1) as JobNode;
    expect([map.data.$area, map.data.$color, map.children[0]!.data.$color]).toEqual([33, "#1E74B6", "#4CA76C"]);
  });
});
