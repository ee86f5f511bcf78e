/** Managers and records for desktop pages: postings, talents, providers, and the module's data of departments and users. */
import { beforeEach, describe, expect, it } from "vitest";
import { todoStoreOf } from "../../server/todos.ts";
import { models } from "../../src/app/models.ts";
import { CConfig } from "../../src/core/config.ts";
import { setTransport } from "../../src/net/transport.ts";
import { CExtGroup, CUserExt } from "./extensions.ts";
import { lines, type Practice, startPractice, tree } from "./for-tests/start-practice.ts";
import { CJobPos } from "./postings.ts";
import { formatRequestSummary } from "./summary.ts";
import { CTalent } from "./talent-records.ts";

/**
 * Tests change this server's userId and refusedCalls, so it is assigned anew before each test.
 */
let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});
/**
 * A function, because models() must be read while a test runs, after beforeEach has set up the
 * practice data.
 */
const managers = () => models().mdlStaffingMgr!;
/**
 * Builds the argument that CExtGroup and CUserExt take: a tree parsed from the text, plus an empty
 * permission config.
 */
const extInfo = (text: string) => ({ cfgExt: tree(text), cfgPermInfo: new CConfig() });

it("third-party code can fill postings and talents from its own response", () => {
  // The first id is 2^53 + 1, which a JavaScript number would round to 9007199254740992, so ids
  // have to stay strings. The rows hold both JobName and Name, which lets one response serve both
  // managers.
  const response = tree(
    "[10]\nID:QWORD=9007199254740993\nJobName:STRING=B\nName:STRING=B\n[9]\nID:QWORD=5\nJobName:STRING=A\nName:STRING=A",
  );
  const [postings, talents] = [managers().GetJobPostingMgr(), managers().GetTalentMgr()];
  postings.RefreshJobPosTbl(response);
  talents.RefreshTalentTbl(response);
  // Key 10 comes first in the text, yet both lists of choices start with the row of key 9.
  for (const choices of [postings.GetComboInfo(), talents.GetComboInfo()]) {
    expect(choices).toEqual([
      ["5", "A", ""],
      ["9007199254740993", "B", ""],
    ]);
  }
});

describe("job postings", () => {
  it("are listed page by page, with filters; a failure keeps the previous page", async () => {
    const postings = managers().GetJobPostingMgr();
    const query = { stDpt: "0" };
    await postings.RetriveList(query);
    // RetriveList writes its defaults into the caller's own query object: offset 0 and limit 20.
    expect([query, postings.GetListInfo().length]).toEqual([{ stDpt: "0", nOffset: 0, nLimit: 20 }, 20]);
    await postings.RetriveList({ stDpt: "12", nStatus: 2, nJPos: 5, nLimit: 50 });
    const rows = postings.GetListInfo();
    // The set reduces the rows to their distinct combinations of status, department, position and
    // grade. One entry means that each row matches the filters; an empty page would fail too.
    expect(new Set(rows.map((row) => `${row[2]} ${row[3]} ${row[7]} ${row[11]}`))).toEqual(
      new Set(["Submitted 12 5 Grade 9"]),
    );
    const id = String(rows[0]![0]);
    // Id 0 stands for no posting, while "1" isn't known to the manager. The two cases give
    // different placeholder names.
    expect([postings.GetNameById(id), postings.GetNameById(0), postings.GetNameById("1")]).toEqual([
      rows[0]![8],
      "〈None〉",
      "〈Invalid〉",
    ]);
    // From here on the server refuses this call, so the unfiltered request below can't replace the
    // rows of the filtered one.
    practice.server.refusedCalls.add("POST /KVB/DAPI/HR/STF/SVO/JobPosting/RetriveList");
    await postings.RetriveList({});
    expect(postings.GetListInfo()).toEqual(rows);
  });

  it("are edited, closed and reopened; an employee can apply once, and the creator gets a to-do", async () => {
    const postings = managers().GetJobPostingMgr();
    // Offset 1 with limit 1 picks the second posting of status 2.
    await postings.RetriveList({ nStatus: 2, nOffset: 1, nLimit: 1 });
    const nId = String(postings.GetListInfo()[0]![0]);
    await postings.GetById(nId);
    const posting = postings.getCurrentPosting();
    // The key "07" and the empty highlight are there to be normalized: after saving, the row comes
    // back as "00" and the highlights as "a" and "b".
    posting.iJobPost.iJD.ggstResponsibilities = [["07", "Sell", "much"]];
    posting.iJobPost.gstHighlights = ["a", "", "b"];
    // Counted before anyone applies, because the check below expects exactly one candidate more.
    const candidates = posting.iJobPost.ggmixCandidates.length;
    expect((await postings.SaveDraft()).bOk).toBe(true);
    // The practice server answers as the user in userId. Person 5 gets an account first, then
    // applies for the posting.
    practice.server.userId = 5;
    practice.server.company.createAccount(practice.server.company.people.get(5)!, "five");
    // The array's elements are awaited in order, so the second application meets the first one
    // already stored and is refused.
    expect([
      (await postings.InternalApplyForOnDuty({ nId })).bOk,
      (await postings.InternalApplyForOnDuty({ nId })).bOk,
    ]).toEqual([true, false]);
    practice.server.userId = 3;
    const query: { nId: string; iOutJobPos?: CJobPos } = { nId };
    // The loaded posting is handed back through the query object, as iOutJobPos, not as a return
    // value.
    await postings.GetJobPosForTempUse(query);
    const { iJobPost } = query.iOutJobPos!;
    expect([iJobPost.gstHighlights, iJobPost.iJD.ggstResponsibilities, iJobPost.ggmixCandidates.length]).toEqual([
      ["a", "b"],
      [["00", "Sell", "much"]],
      candidates + 1,
    ]);
    // User 3's list is read straight from the server's store, without going through a client
    // manager.
    const [todo] = todoStoreOf(practice.server.company).listTodosOf(practice.server.company.people.get(3)!);
    expect([todo!.type, todo!.content.ReadQWord("", "JobpostID")]).toEqual([67088, nId]);
    // The order matters: closing leads to state 3, and reopening then leads from there back to 2.
    for (const [act, state] of [
      ["Close", 3],
      ["ReOpen", 2],
    ] as const) {
      expect((await postings[act]({ nId })).bOk).toBe(true);
      // The posting is loaded again so that the state comes from the server and not from what the
      // client already held.
      await postings.GetById(nId);
      expect(postings.getCurrentPosting().nStatus).toBe(state);
    }
    postings.getCurrentPosting().iJobPost.ggmixCandidates = [];
    await postings.UpdateCandidates();
    // Loading again shows that the empty candidate list was stored, not just emptied in the local
    // record.
    await postings.GetById(nId);
    expect(postings.getCurrentPosting().listCandidatesWithoutInterview()).toEqual([]);
  });

  it("offer waiting candidates for interviews, and keep a date that isn't set", () => {
    const posting = new CJobPos(
      "7",
      tree(`
      [JobCount Alloc.]
      :DWORD=2
      [Candidates\\3]
      CandiState:DWORD=1
      CandiID:QWORD=9007199254740993
      Name:STRING=A
      [Candidates\\5]
      CandiState:DWORD=1
      WfID:QWORD=4
      [Candidates\\9]
      CandiState:DWORD=2
      Date:QWORD=1709251200000000`),
    );
    // Candidate 5 has the same state 1 but already has a WfID, and candidate 9 has state 2, so
    // candidate 3 alone is offered.
    expect(posting.listCandidatesWithoutInterview()).toEqual([["9007199254740993", "A"]]);
    // A count stored under an empty name belongs to no department and is shown as unscheduled.
    expect(posting.ggmixJobCountAlloc).toEqual([["", "〈Unscheduled〉", 2]]);
    // Dates are stored in microseconds since 1970: 1709251200000000 is the start of 2024-03-01 in
    // UTC. A candidate without a date reads as "0".
    expect(posting.iJobPost.ggmixCandidates.map(([, , day]) => day)).toEqual(["0", "0", "2024-03-01"]);
    const sent = posting.writeCandidates(new CConfig());
    // The stored keys 3, 5 and 9 become 0000, 0001 and 0002. A day of "0" is sent as a fixed
    // negative value, while a real date returns as the number it came from.
    expect([sent.listSubkeyNames(false), sent.ReadQWord("0000", "Date"), sent.ReadQWord("0002", "Date")]).toEqual([
      ["0000", "0001", "0002"],
      "-62135596800000000",
      "1709251200000000",
    ]);
  });
});

describe("talents", () => {
  it("are created, changed, listed and removed", async () => {
    const talents = managers().GetTalentMgr();
    const talent = talents.getCurrentTalent(true);
    // A new record has the id "0" until the server assigns one, and its portrait is "0" as well.
    expect([talent.nId, talent.iResume.stBirthday, talent.stPortrait]).toEqual(["0", "", "0"]);
    talent.stName = "Ann";
    talent.stDepartment = "14";
    await talents.Create();
    // Create stores the new id in the current record, so it can be read only after the call has
    // finished.
    const { nId } = talents.getCurrentTalent();
    talent.iResume.nGender = 1;
    await talents.Update();
    await talents.EditPortrait({ nId, nX: 0, nY: 0, nWidth: 9, nHeight: 9 });
    const portrait = talent.stPortrait;
    // This changes the local record alone. The reload below brings back the portrait that
    // EditPortrait stored on the server.
    talent.SetUserPortraitInfo(",ID,QWORD,9007199254740993\r\n");
    expect(talent.stPortrait).toBe("9007199254740993");
    await talents.Reset();
    await talents.GetById(nId);
    expect([talents.getCurrentTalent().iResume.nGender, talents.getCurrentTalent().stPortrait]).toEqual([1, portrait]);
    await talents.RetriveList({ stDpt: "14" });
    // The entry for "none" comes last, and its id is the number 0, whereas the ids of talents are
    // strings.
    expect(talents.GetComboInfo({ bAddNone: true })).toEqual([
      [nId, "Ann", ""],
      [0, "〈None〉", ""],
    ]);
    practice.server.userId = 4;
    await talents.remove(nId);
    await talents.RetriveList({ stDpt: "14" });
    expect(talents.GetListInfo()).toEqual([]);
  });

  it("get a 32-bit id from `AddTal`, even if another talent is current by then", async () => {
    const talents = managers().GetTalentMgr();
    const added = talents.getCurrentTalent(true);
    // Replaces the transport to the practice server for this test: any request now gets a DWORD
    // id, not the usual QWORD.
    setTransport(async () => ({ status: 200, text: "ID:DWORD=44\r\n", header: () => null }));
    // Not awaited on purpose, so that another talent becomes current before the answer is handled.
    const answer = talents.Add();
    const next = talents.getCurrentTalent(true);
    // The id belongs to the record that was current when Add began. The newer one keeps "0".
    expect([(await answer).bOk, added.nId, next.nId]).toEqual([true, "44", "0"]);
  });

  it("and providers aren't changed by late responses for the previous record", async () => {
    const [talents, exams] = [managers().GetTalentMgr(), managers().GetExamMgr()];
    // The empty function only satisfies the type checker. The promise's callback runs at once and
    // puts the real resolver here before anything calls it.
    let answerLate = () => {};
    const isLate = new Promise<void>((resolve) => {
      answerLate = resolve;
    });
    setTransport(async ({ url }) => {
      // Requests whose path ends in /Get are answered immediately. The others wait until
      // answerLate is called.
      const isRead = /\/Get(\?|$)/.test(url);
      if (!isRead) await isLate;
      return {
        status: 200,
        text: isRead ? "Name:STRING=B\r\n[CUST]\r\nOwn:STRING=x\r\n" : "ID:QWORD=44\r\n",
        header: () => null,
      };
    });
    talents.getCurrentTalent(true);
    exams.getCurrent(true);
    // These calls start while the new, empty records are current, and they stay pending while
    // talent 5 and provider 6 are loaded.
    const coming = [
      talents.Add(),
      talents.EditPortrait({ nId: "1", nX: 0, nY: 0, nWidth: 9, nHeight: 9 }),
      exams.GetDefaultCust(),
    ];
    await Promise.all([talents.GetById("5"), exams.load(6)]);
    answerLate();
    await Promise.all(coming);
    const [talent, provider] = [talents.getCurrentTalent(), exams.getCurrent()];
    // Had the late answers been applied to the current records, the talent would have id 44 and
    // the provider would have lost its value Own.
    expect([talent.nId, talent.stPortrait, provider.cfgCust.ReadString("", "Own")]).toEqual(["5", "0", "x"]);
  });

  it("keep current jobs, which have no end date; rows are sent with consecutive keys", () => {
    const work = "Resume\\Ext.\\#user.hr.workexp.";
    const stored = tree(`
      [Resume\\Credential\\05]
      ID:STRING=P1
      [${work}]
      [${work}\\000]
      End date:QWORD=-2208988800000000
      [${work}\\002]
      End date:QWORD=1709251200000000
      Company:STRING=B`);
    stored.WriteDouble(work, "_Total LoS", 30.5);
    const talent = new CTalent("7", stored);
    const { giWorkExp, nWorkExpTotalLoS } = talent.iResume;
    // The position in the list follows the stored key, so the missing key 001 leaves a hole at
    // index 1. The negative end date of row 000 marks a current job and reads as empty text.
    expect([giWorkExp[0]!.EndDate, giWorkExp[1], giWorkExp[2]!.EndDate, nWorkExpTotalLoS]).toEqual([
      "",
      undefined,
      "2024-03-01",
      "30.5",
    ]);
    const sent = talent.Export();
    // On export the hole closes: row 002 is sent as 001. The empty end date turns back into the
    // same negative number.
    expect([sent.ReadQWord(`${work}\\000`, "End date"), sent.ReadString(`${work}\\001`, "Company")]).toEqual([
      "-2208988800000000",
      "B",
    ]);
    // The credential key 05 becomes 00 in the same way. The total length of service is read from
    // the server but not sent back.
    expect([sent.ReadString("Resume\\Credential\\00", "ID"), sent.IsValueExist(work, "_Total LoS")]).toEqual([
      "P1",
      false,
    ]);
  });
});

it("a provider's password is saved unchanged, and no plugin is added to the account", async () => {
  const exams = managers().GetExamMgr();
  const provider = exams.getCurrent(true);
  Object.assign(provider, { stName: "X", stCategory: "K" });
  // The leading space and the trailing backslash would be lost or altered if the password were
  // trimmed or unescaped on its way.
  provider.iAccount.stPass = " s3cret\\";
  practice.server.userId = 4;
  await exams.add();
  // Loading, saving and loading again takes the password through both directions, so a change made
  // by either would show.
  await exams.load(provider.nId);
  await exams.save();
  await exams.load(provider.nId);
  const { iAccount } = exams.getCurrent();
  expect([iAccount.stPass, exams.getCurrent().Export().IsSubkeyExist("Account\\Plugin")]).toEqual([" s3cret\\", false]);
  await exams.RetriveList();
  expect([
    exams.GetNameById(provider.nId),
    managers().getTalentProviderMgr().listProviderChoices({ bAddNone: true }).at(-1),
  ]).toEqual(["X", [0, "〈None〉", ""]]);
});

it("a department that doesn't plan its hires is saved with a special hire count", () => {
  // 2147483648 is 2^31, which reads as -2147483648 in a signed 32-bit value. That count means
  // hires aren't planned.
  const open = extInfo("[#dpt.hr.stf.]\nHire Count:DWORD=2147483648\nOther:DWORD=1");
  const section = new CExtGroup(open);
  expect(section.iHrStf.bEnableHireCount).toBe(false);
  // While planning is off, a count entered here is ignored, and the export writes the special
  // value again.
  section.iHrStf.nHireCount = 5;
  section.Export(open);
  // The value Other isn't one the section knows and is dropped, whereas Remarks is written even
  // when empty.
  expect(lines(open.cfgExt.ObtainSubkey("#dpt.hr.stf."))).toEqual(["Hire Count:DWORD=-2147483648", "Remarks:STRING="]);
  // Without stored data, planning is on and the count is 0.
  expect(new CExtGroup(extInfo("")).iHrStf).toEqual({ nHireCount: 0, stRemarks: "", bEnableHireCount: true });
});

it("a user's interviews and exams are sent with consecutive keys; unknown values are removed", () => {
  const interviewPath = "#user.hr.stf.interview.";
  const open = extInfo(`
    [${interviewPath}\\Interview]
    Reason:STRING=r
    [${interviewPath}\\Interview\\004]
    Suitable Jobs:STRING=3,5
    [${interviewPath}\\Exam\\009]
    Subject:STRING=s
    [${interviewPath}\\Other]
    a:DWORD=1`);
  open.cfgExt.WriteDouble(`${interviewPath}\\Exam\\009`, "Score", 7.5);
  open.cfgExt.WriteDouble(`${interviewPath}\\Exam\\009`, "Perfect", 10);
  const section = new CUserExt(open);
  // A record keeps its stored key as ID until export. The score and the perfect score are joined
  // into one text.
  expect([section.iInterview.giInterviewRecord[0]!.ID, section.giExams[0]!.ScoreAndPerfect]).toEqual(["004", "7.5/10"]);
  section.Export(open);
  const sent = open.cfgExt.ObtainSubkey(interviewPath);
  // Keys 004 and 009 both become 000, since each list is numbered by itself. Sorting makes the
  // check independent of the order in which the subkeys are written.
  expect([sent.listSubkeyNames().sort(), sent.ReadString("Interview", "Reason")]).toEqual([
    ["Exam", "Exam\\000", "Interview", "Interview\\000"],
    "r",
  ]);
});

// Unscheduled is the total minus the scheduled hires: 5 - 2 = 3. "Yes" is matched with its capital
// letter, so "yes" gives No. The name "$&" must appear literally, though String.replace would
// treat it as a pattern in a replacement text. Missing info or an unknown type gives an empty
// summary.
it.each([
  [67104, "5,2", "Total hire count: 5, Unscheduled: 3"],
  [67105, '3,85,yes,""', "〈Invalid〉, Job: 销售代表, Score: 85.00, Hire: No"],
  [67105, "3,x,Yes,$&", "$&, Job: 销售代表, Score: , Hire: Yes"],
  [67106, "Ann,99", "Job: 〈Invalid〉, Name: Ann"],
  [67106, null, ""],
  [1, "5", ""],
])("the summary of request type %i with %s is %s", (type, info, text) => {
  expect(formatRequestSummary(type, info)).toBe(text);
});

it("advanced queries have fields for all values of talents", async () => {
  // The cast is needed because the manager's declared type doesn't include this method.
  const { ggmixCmbData: fields } = (
    managers().GetTalentMgr() as unknown as { GetAdvQueryFieldCmbAndTreeData(): { ggmixCmbData: [string, string][] } }
  ).GetAdvQueryFieldCmbAndTreeData();
  // An id consists of a path, "~~" and a value name. The 15 ids that end with "~~" name no value;
  // they stand for a whole group, such as the interview records.
  expect([fields.length, fields.filter(([id]) => id.endsWith("~~")).length]).toEqual([88, 15]);
  const history = "Ext~~Interview\\Ext.\\#user.hr.stf.interview.\\Interview";
  expect(fields).toEqual(
    expect.arrayContaining([
      [`${history}\\Record~~`, "Interview & Exam Info\\Interview Info\\Interview Records"],
      [`${history}~~WfID`, "Interview & Exam Info\\Interview Info\\Interview Records\\Related Process"],
      ["Ext~~Resume\\Ext.\\#user.hr.workexp.~~_Total LoS", "Resume\\Work Experience\\Total LoS (Mon.)"],
    ]),
  );
  // The pattern matches names that begin with 苏. The result is checked through the second column
  // of the row, which holds the name.
  const condition = tree("[Expr\\0000]\nField:DWORD=8\nOper:DWORD=6\nRhs:STRING=苏*");
  await managers()
    .GetTalentMgr()
    .AdvQuery([{ stQueryKey: "Basic", cfgQueryExprData: condition, bWithLimit: true }], { nStart: 0, nLimit: 5 });
  expect(
    managers()
      .GetTalentMgr()
      .GetListInfo()
      .map((row) => row[1]),
  ).toEqual(["苏婉"]);
});
