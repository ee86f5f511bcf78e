/** Records read from responses, and the rows and trees that lists show. */
import { beforeEach, describe, expect, it } from "vitest";
import { CConfig } from "#records";
import shellPack from "../../lpk/en/main/shell.json";
import { parseTree } from "../../server/for-tests/ini.ts";
import { setLanguagePack } from "../../src/app/lpk.ts";
import { setModels } from "../../src/app/models.ts";
import { CLangPack } from "../../src/core/lang-pack.ts";
import { CModelMgr } from "../../src/model/model-mgr.ts";
import { CEmployeCheck } from "./evaluations/employee-evaluation.ts";
import { C360Check, CDptCheck, CPart360Check, CPartDptCheck } from "./evaluations/records.ts";
import { CEmpGoal, CProject, CRoutine } from "./goals/records.ts";
import evaluations from "./lpk/en/evaluations.json";
import { CHRPEModelMgr } from "./model-mgr.ts";

/**
 * Turns short INI-like texts into trees, feeds them to the managers and record classes, and
 * compares the rows, tree nodes and exported trees that come out. The managers are rebuilt before
 * each test, so rows from one test don't reach the next. Titles come from the English language
 * packs; where an expected value looks like "hr_pe.dpt.state_list", the code has no title and its
 * key is shown instead. Times are microseconds since 1970 in UTC.
 */
let managers: CHRPEModelMgr;
beforeEach(() => {
  setLanguagePack(new CLangPack({ ...shellPack, ...evaluations }));
  managers = new CHRPEModelMgr();
  managers.reuseStartupResponse();
  // Code that finds the managers through the models gets the same instance as the test.
  setModels(Object.assign(new CModelMgr(), { mdlHrPeMgr: managers }));
});

/**
 * Must be given for an active row: a row without the value counts as former, just like one with a
 * time.
 */
const live = "Deprecated:QWORD=0";
const deprecated = "Deprecated:QWORD=1609459200000000";
/**
 * 2024-03-01; the name of the value has to be put in front.
 */
const march = "QWORD=1709251200000000";

describe("settings", () => {
  it("periods have states, names and choices; the last period is the one before the current", () => {
    const periods = managers.getPeriodMgr();
    // Takes months from 1, and the three zeros turn milliseconds into microseconds.
    const day = (month: number) => `Begin:QWORD=${Date.UTC(2024, month - 1, 1)}000`;
    periods.refill(
      parseTree(`[Content]\n_Current:DWORD=5\n_Current360:DWORD=2
        [Content\\2]\nName:STRING=Two\n${day(1)}\n${live}\n[Content\\3]\nName:STRING=Three\n${day(1)}\n${deprecated}
        [Content\\4]\nName:STRING=Four\n${live}\n[Content\\5]\nName:STRING=Five\n_State:DWORD=2\n${day(3)}\n${live}
        [Content\\6]\nName:STRING=Six\n${day(6)}`),
    );
    // These are the ids from "_Current" and "_Current360"; "_CurrentDpt" is missing and gives 0.
    expect([periods.GetCurEmpState(), periods.GetCur360State(), periods.GetCurDptState()]).toEqual([5, 2, 0]);
    // Period 2 is the last one: 3 begins on the same day but is deprecated, 4 has no begin, and 6
    // begins after the current period 5. Id 0 stands for no period, while 9 is unknown.
    expect([periods.GetLastPeriod(), periods.GetNameById(3), periods.GetNameById(0), periods.GetNameById(9)]).toEqual([
      2,
      "[Former] Three",
      "〈None〉",
      "〈Invalid〉",
    ]);
    // Neither the deprecated period 3 nor period 6, which has no "Deprecated" value, can be
    // chosen.
    expect(periods.listPeriodChoices().map(([id, name]) => [id, name])).toEqual([
      [2, "Two"],
      [4, "Four"],
      [5, "Five"],
      [0, "〈Any〉"],
    ]);
    // The argument adds the two former periods to the three active ones.
    expect([periods.GetPePrdInfo().length, periods.GetPePrdInfo(true).length]).toEqual([3, 5]);
    // The third active row is period 5, whose state 2 has a title. State 7 has none, and an
    // unknown id has no details.
    expect([
      periods.GetPePrdInfo()[2]![8],
      periods.getEmployeeEvaluationStateTitle(7),
      periods.GetDetailInfoById(9),
    ]).toEqual(["First half", "hr_pe.set.prd.emp_state_list", []]);
    // With false, the rows are at the root instead of under "Content". Refilling also drops the
    // old rows and the current ids.
    periods.refill(parseTree("[2]\nName:STRING=Alone"), false);
    expect([periods.GetNameById(2), periods.GetCurEmpState(), periods.GetLastPeriod()]).toEqual([
      "[Former] Alone",
      0,
      0,
    ]);
    // The choice of any period remains even without periods, unless the argument leaves it out.
    periods.refill(new CConfig());
    expect([periods.listPeriodChoices(), periods.listPeriodChoices(true)]).toEqual([[[0, "〈Any〉", ""]], []]);
  });

  it("a new period is sent without an id, and with empty dates", () => {
    const period = managers.getPeriodMgr().getCurrent(true);
    period.iEmployeePePrdDef.iMidterm.stBegin = "2024-03-01";
    const sent = period.Export();
    expect(sent.IsValueExist("", "ID")).toBe(false);
    // The date that was set is sent in microseconds. The cut-off day was left empty and is still
    // sent, as a fixed value far in the past.
    expect([sent.ReadQWord("Employee\\Midterm", "Begin"), sent.ReadQWord("Employee", "Cut off day")]).toEqual([
      "1709251200000000",
      "-62135596800000000",
    ]);
  });

  it("department targets: numeric categories come first, and each level covers ten points", () => {
    const targets = managers.GetDptPeTargetMgr();
    // The id is also the significance, so row 6 has one without a title.
    const row = (id: number, category: string, state = live) =>
      `[Content\\${id}]\nCategory:STRING=${category}\nTarget:STRING=t${id}\nSignificance:DWORD=${id}\n${state}`;
    targets.refill(
      parseTree([row(1, "Admin"), row(2, "12"), row(3, "07"), row(4, "7", deprecated), row(6, "__proto__")].join("\n")),
    );
    // The order of keys in a JavaScript object: whole numbers ascending, then the rest as they
    // came. "07" isn't such a number because of its zero, and "__proto__" has to survive as an
    // ordinary category.
    expect(targets.GetType()).toEqual([["7"], ["12"], ["Admin"], ["07"], ["__proto__"]]);
    expect([targets.GetTitleById(1), targets.GetTitleById(4), targets.nameOf(4), targets.nameOf(0)]).toEqual([
      "Admin [1]",
      "[Former] 7 [4]",
      "[Former] t4",
      "〈None〉",
    ]);
    // The cells of the active rows 1, 2, 3 and 6; the deprecated row 4 is left out.
    expect(targets.GetDptPeTargetInfo().map((cells) => cells[5])).toEqual([
      "1 - Low",
      "2 - Below Normal",
      "3 - Normal",
      "hr_pe.qualrev.weight_list",
    ]);
    // Row 4 was the only one in category "7", so the category goes with it.
    targets.removeListRow(4);
    expect(targets.GetType()[0]).toEqual(["12"]);

    const record = targets.getCurrent(true);
    record.gCriteria = Array.from({ length: 11 }, (_, index) => ["", `d${index}`, 0]);
    const levels = record.Export().ObtainSubkey("Criteria");
    // "00" is put before the index without padding to a fixed width, so the tenth level is "009"
    // and the eleventh "0010".
    expect(levels.listSubkeyNames(false).slice(-2)).toEqual(["009", "0010"]);
    // The levels are given in the wrong order, and the floor of 90 doesn't fit the key 10. The
    // result shows that the key gives order and number (10 + 1 = 11), while the floor gives the
    // range, 90-99.
    const again = new targets.recordClass(
      1,
      parseTree("[Criteria\\0010]\nDesc:STRING=k\n_Floor:DWORD=90\n[Criteria\\000]\nDesc:STRING=a"),
    );
    expect(again.GetCriteriaLevel()).toEqual([
      [1, "a", "0-9"],
      [11, "k", "90-99"],
    ]);
  });
});

describe("templates and samples", () => {
  const named = (id: number, name: string, state = live) =>
    `[Content\\${id}]\nName:STRING=${name}\nSP:STRING=sp${id}\n_SEQ:STRING=0${id}\n${state}`;
  type Node = { text: string; stId?: number; hidden?: boolean; children: Node[] };
  // Shortens a node to its text and id, followed by its children. Folders have no id, so "Sales"
  // is a folder and "Leads2" is template 2.
  const brief = (nodes: readonly Node[]): unknown[] =>
    nodes.map(({ text, stId = "", children }) => [`${text}${stId}`, ...brief(children)]);

  // Names get the ids 1, 2… by position. A node can be a template and a folder at once ("A1" with
  // "B2" below it), of two equal paths the first is shown, and backquotes keep a backslash within
  // a name.
  it.each<[string, string[], unknown[]]>([
    [
      "nested folders",
      ["Sales\\Quarterly\\Revenue", "Sales\\Leads"],
      [["Sales", ["Quarterly", ["Revenue1"]], ["Leads2"]]],
    ],
    ["a folder before a template of the same name", ["A\\B", "A"], [["A", ["B1"]]]],
    ["a template that contains another one", ["A", "A\\B"], [["A1", ["B2"]]]],
    ["equal paths", ["A", "A"], [["A1"]]],
    ["a name with a backslash", ["`A\\B`", "A\\B"], [["A\\B1"], ["A", ["B2"]]]],
    ["a template without a name", ["", "A"], [["A2"]]],
  ])("tree with %s", (_, names, nodes) => {
    const templates = managers.GetPersonPeTargetMgr();
    templates.refill(parseTree(names.map((name, index) => named(index + 1, name)).join("\n")));
    expect(brief(templates.GetPersonPeTargetInfo() as Node[])).toEqual(nodes);
  });

  it("tree nodes tell folders from records, and deprecated records are hidden", () => {
    const samples = managers.GetGoalModelMgr();
    samples.refill(parseTree(`${named(1, "A\\B", deprecated)}\n${named(2, "A\\C")}`));
    const [folder] = samples.GetGoalModelInfo();
    expect(folder).toMatchObject({ bIsGoalModel: false, sorttext: "A", expanded: false });
    // The deprecated record stays in the tree, but hidden and with markup in `text`;
    // `stNormalText` has the plain name. The sort text is the sequence and then the name: "02" and
    // "C".
    expect(folder!.children).toMatchObject([
      { bIsGoalModel: true, leaf: true, stNormalText: "B", hidden: true, text: expect.stringContaining("span") },
      { stId: 2, sorttext: "02C", stSp: "sp2" },
    ]);
    // Asking for former records as well shows the same node.
    expect(samples.GetGoalModelInfo(true)[0]!.children[0]!.hidden).toBe(false);
    // Names are the last part of the path with the id, without the folder.
    expect([samples.GetNameById(1), samples.GetNameById(2), samples.GetNameById(0)]).toEqual([
      "[Former] B [1]",
      "C [2]",
      "〈None〉",
    ]);
  });

  it("a new plan gets the next free key; plans without a name aren't sent", () => {
    // Keys and numbers run against each other, P10 at key 1 and P1 at key 10, so sorting by key
    // would fail below.
    const plans = Array.from(
      { length: 10 },
      (_, index) => `[Schd Tasks\\Project\\${index + 1}]\nName:STRING=p${index + 1}\nNumber:STRING=P${10 - index}`,
    );
    const template = new (managers.GetPersonPeTargetMgr().recordClass)(
      4,
      parseTree(`${plans.join("\n")}\n[Schd Tasks\\Project\\3\\Ration]\nScheduled score:DWORD=100`),
    );
    // Numbers are compared by value, so P10 comes after P9 and not after P1.
    expect(template.GetProject().map(([, number]) => number)).toEqual(
      Array.from({ length: 10 }, (_, index) => `P${index + 1}`),
    );
    // Asking for the next key also puts an empty plan there, which the next step copies from key
    // 11.
    expect([template.GetProjectMaxId(), template.GetRoutineMaxId()]).toEqual([11, 1]);
    template.iProject[12] = { ...template.iProject[11]!, nId: 12, stName: "new" };
    delete template.iProject[1];
    const sent = template.Export().ObtainSubkey("Schd Tasks");
    // "Routine" is missing because its one plan, made by the call above, has no name.
    expect(sent.listSubkeyNames(false)).toEqual(["Project"]);
    const projects = sent.ObtainSubkey("Project");
    // Key 1 was deleted and 11 has no name. The others keep their keys; they aren't numbered
    // again.
    expect(projects.listSubkeyNames(false)).toEqual(["2", "3", "4", "5", "6", "7", "8", "9", "10", "12"]);
    // Plan 2 had the number P9, which isn't sent.
    expect([projects.ReadString("2", "Number"), projects.ReadQWord("12", "Begin")]).toEqual(["", "-62135596800000000"]);
    // Plan 3 has a ration and gets the threshold along with it, while plan 4 doesn't get a ration
    // just by being sent.
    expect([projects.ReadDouble("3\\Ration", "Threshold quantity"), projects.IsSubkeyExist("4\\Ration")]).toEqual([
      0,
      false,
    ]);
  });

  it("a sample's goals and plans are added and removed by key", () => {
    const sample = managers.GetGoalModelMgr().getCurrent(true);
    expect(sample.Export().IsSubkeyExist("Sample")).toBe(true);
    sample.SetGoalValues(1, { stName: "g", nPercentage: 60, stDesc: "d" });
    // An unknown goal has no projects and throws no error. GetGoalMaxId creates goal 2, which is
    // used below.
    expect([sample.GetProject(1), sample.GetProject(9), sample.GetGoalMaxId()]).toEqual([[], [], 2]);
    // Each GetProjectMaxId makes the plan that is then named, so "a" gets key 1 and "b" key 2.
    for (const name of ["a", "b"]) sample.iGoals[1]!.iProject[sample.GetProjectMaxId(1)]!.stName = name;
    sample.iGoals[1]!.iRoutine[sample.GetRoutineMaxId(1)]!.stName = "r";
    sample.iGoals[2]!.iProject[sample.GetProjectMaxId(2)]!.stName = "of a goal without a name";
    // Projects come first, then routines; the second cell tells them apart as 1 and 2.
    expect(sample.GetGoalPlans(sample.iGoals[1]!).map((row) => row.slice(0, 2))).toEqual([
      [1, 1],
      [2, 1],
      [1, 2],
    ]);
    sample.RemoveProjectEntity(1, 2);
    // The next key is 3 although 2 is free again, so a removed plan's key isn't reused. The first
    // call creates plan 3, which the second then lists, so their order in the array matters.
    expect([sample.GetProjectMaxId(1), sample.GetGoalProjectArr(1).map(({ nId }) => nId)]).toEqual([3, [3, 1]]);
    // Goal 2 has no name, so its project isn't sent either, although that has one. Plan 3 of goal
    // 1 is left out for the same reason.
    const sent = sample.Export().ObtainSubkey("Sample");
    expect([sent.listSubkeyNames(false), sent.ObtainSubkey("1\\Project").listSubkeyNames(false)]).toEqual([
      ["1"],
      ["1"],
    ]);
    // A part that contains a backslash is put in backquotes, so the path can be split again.
    sample.SetFullPathName(["A\\B", "C"]);
    expect([sample.stName, sample.GetName()]).toEqual(["`A\\B`\\C", "C"]);
  });
});

describe("evaluations", () => {
  it("360-degree feedback has no scores until the user has evaluated", () => {
    const record = new C360Check(
      "7",
      parseTree("[CmpMdl\\0]\nID:DWORD=4\nLv:DWORD=2\n[Reviewers]\n00:STRING=D,,3\n02:STRING=D,12,3"),
    );
    expect([record.stId, record.bExistEval, record.gCmpMdl, record.gmixScoreItemsCmpMdl]).toEqual([
      "7",
      false,
      [[4, 2, ""]],
      [[4, 2, ""]],
    ]);
    // The key is the position: "00" and "02" give three places, with a gap at 1.
    expect([record.stTimestamp, record.gReviewersApplicant[0], record.gReviewersApplicant.length]).toEqual([
      "",
      ["00", "D,", "", "3"],
      3,
    ]);
    const scored = new C360Check(
      "7",
      parseTree(
        `[CmpMdl\\0]\nID:DWORD=4\n[Eval]\n4:DWORD=0\nTimestamp:${march}\n[Score\\Items]\n4:FLOAT=0.5\n[Comments]\n5:STRING=a`,
      ),
    );
    // A score of 0 is a score and must not turn into the empty text that stands for none. The
    // user's own score and the average (0.5) are kept apart.
    expect([
      scored.gCmpMdl[0]![2],
      scored.gmixScoreItemsCmpMdl[0]![2],
      scored.stTimestamp,
      scored.gEvalComments,
    ]).toEqual([0, 0.5, "2024-03-01", [{ stComments: "a" }]]);
    const row = new CPart360Check("3", parseTree("SubmitTime:QWORD=0\nState:DWORD=0"));
    // A row with hardly any values still has to give all its cells.
    const cells = managers.getFeedbackMgr().makeEvaluationCells(row);
    expect([cells.length, cells[0], cells[5], cells[14], managers.getFeedbackMgr().GetState(true).at(-1)]).toEqual([
      16,
      "3",
      "",
      "〈Invalid〉",
      [0, "〈Any〉"],
    ]);
  });

  it("department evaluations have scores by target, and levels of ten points", () => {
    const record = new CDptCheck(
      "8",
      parseTree(`[Targets\\5]\nCategory:STRING=c\nTarget:STRING=five\n[Targets\\5\\Criteria\\000]\nDesc:STRING=d\n_Floor:DWORD=60
        [Targets\\6]\nCategory:STRING=c2\nTarget:STRING=six\n[Score\\Items]\n9:FLOAT=1.5
        [Eval]\nComments:STRING=x\nIs DLF:BOOL=yes\nTimestamp:${march}\n5:DWORD=88`),
    );
    // The user's own evaluation lists only scored targets, while the list of targets also has
    // target 6 with an empty score. Item 9 has a score but no target, so its title is empty.
    expect([record.gEval, record.gDptPeTarget, record.gnScoreItems]).toEqual([
      [["5", "five", 88, 1]],
      [
        ["5", "five", 88, 1],
        ["6", "six", "", 2],
      ],
      [["9", "", 1.5, 1]],
    ]);
    // The category is that of the last target. A floor of 60 makes the level 60-69, and a target
    // without criteria has an empty list of levels.
    expect([record.stTargetCategory, record.tblTargetLevel]).toEqual(["c2", { 5: [[1, "d", "60-69"]], 6: [] }]);
    record.cfgPermInfo.WriteDWord("", "#hr.pe.dpt.score.", 2);
    // The bits are tested one by one: 2 allows editing but doesn't imply reading.
    expect([record.ScoreCanEdit(), record.ScoreCanRead(), new CDptCheck().stTargetCategory]).toEqual([true, false, ""]);
    const cells = managers
      .getDepartmentEvaluationMgr()
      .makeEvaluationCells(new CPartDptCheck("1", parseTree("State:DWORD=5")));
    expect([cells.length, cells[12], managers.getDepartmentEvaluationMgr().GetCurEditDptCheckGroupId()]).toEqual([
      14,
      "hr_pe.dpt.state_list",
      "",
    ]);
  });

  it("employee evaluations have goals, plans and a phase", () => {
    // All routines get the same weighted score, so a difference in the rows below comes from state
    // and status.
    const routine = (id: number, state: number, more: string) =>
      `[Goals\\10\\Routine\\${id}]\nNumber:STRING=${id}\nState:DWORD=${state}\nWeightedScore:FLOAT=7\n${more}`;
    const record = new CEmployeCheck(
      "1",
      parseTree(`ID:QWORD=9007199254740993\nState:DWORD=1795\n[Goals\\2]\nState:DWORD=1\n[Goals\\10]\nState:DWORD=2\nDurationDays:DWORD=3
        [Goals\\10\\Uplink]\nGoalID:DWORD=4\n[Final]\nGrade Adjustment:DWORD=4294967295
        ${routine(1, 0, "EvalStatus:DWORD=3")}\n${routine(2, 1, "EvalStatus:DWORD=0")}\n${routine(3, 1, "EvalStatus:DWORD=2")}
        [Goals\\10\\Project\\9]\nNumber:STRING=10
        [Personal Development]\nCompetency to be improved:STRING=a\\\`b\\c\``),
    );
    // The id is 2^53 + 1, which a number can't hold exactly, so it stays a string. The largest
    // DWORD is read as a signed value, -1.
    expect([record.stId, record.iFinal.nGradeAdjustment, record.iFinal.bExistHaveOneonone]).toEqual([
      "9007199254740993",
      -1,
      false,
    ]);
    expect(record.GetGoals().map(([id, , , , , , , , linked]) => [id, linked])).toEqual([
      ["2", false],
      ["10", true],
    ]);
    // Only routine 3 shows its score of 7: routine 1 has the state 0, and routine 2 isn't
    // evaluated yet. Project 9 comes last because its number is 10; the key doesn't count.
    expect(record.iGoals[10]!.ggmixPlan.map((row) => [row[0], row[6], row[8]])).toEqual([
      ["1", "", ""],
      ["2", "", "Not evaluated"],
      ["3", 7, "Reviews missing"],
      ["9", 0, ""],
    ]);
    // Goal 2 has the state 1 and is ongoing; goal 10 has the state 2 and is among the closed ones,
    // whose rows have one cell less.
    expect([record.GetOnGoingGoalIds(), record.GetCloseGoals()[0]!.length, record.GetGoals()[0]!.length]).toEqual([
      ["2"],
      12,
      13,
    ]);
    // A goal without a link gives a link with zeros, while an unknown goal gives null.
    expect([record.GetGoalUpLinkById(10), record.GetGoalUpLinkById(2), record.GetGoalUpLinkById(3)]).toEqual([
      { stProcessId: "0", nGoalId: 4 },
      { stProcessId: "0", nGoalId: 0 },
      null,
    ]);
    // Split at the backslash outside the backquotes only, so "b\\c" stays one entry.
    expect(record.iPersonalDev.Competencytobeimproved).toEqual([
      ["a", "a"],
      ["b\\c", "b\\c"],
    ]);
    // Object.assign returns the same record, so goals and plans stay equal and just the state
    // varies.
    const showsAnyGoal = [1027, 1283, 1795, 2051, 4, 3332].map((nState) =>
      Object.assign(record, { nState }).ShouldShowAnyGoal(),
    );
    expect(showsAnyGoal).toEqual([false, true, false, true, false, true]);
    // The functions are taken off the manager and called without it, so they have to work without
    // `this`.
    const { GetStateDisValueByValue: title, GetState: listEvaluationStates } = managers.getEmployeeEvaluationMgr();
    expect([title(0), title(4), title(3074), listEvaluationStates().length]).toEqual([
      "Plan: Planing",
      "Plan: Planing",
      "Performance Commissioner Confirmation",
      13,
    ]);
  });
});

describe("goals and plans", () => {
  it("periods of a routine that aren't evaluated yet have a proposed score or quantity", () => {
    const day = (month: number) => `${Date.UTC(2024, month - 1, 1)}000`;
    const ends = [2, 3, 4, 5].map(day);
    // The first period has two scores, of which the later one (87.5) counts, and a quantity of 0
    // that must show as "0".
    const text = `_AvaPrdEndLst:STRING=${ends.join(",")}\n[SchdPrd]\nBegin Day:QWORD=${day(1)}
      [CumuValues]\n${ends[1]}:FLOAT=-3.6\n${ends[3]}:FLOAT=2.5
      [Scores\\0]\nPrdEnd Day:QWORD=${ends[0]}\nScore:DWORD=50\n[Scores\\1]\nPrdEnd Day:QWORD=${ends[0]}\nScore:FLOAT=87.5\nQuantity:FLOAT=0`;
    const rows = new CRoutine(1, parseTree(text)).gEvaList;
    // A period ends on the day before its end time, so 1 February gives 31 January. The proposed
    // score is 100 plus the sum, rounded: -3.6 gives 96, 2.5 gives 103, and no sum gives 100. An
    // evaluated period has no proposal.
    expect(
      rows.map(([, period, sum, quantity, score, , isEvaluated, , ...proposed]) => [
        period,
        sum,
        quantity,
        score,
        isEvaluated,
        ...proposed,
      ]),
    ).toEqual([
      ["2024-01-01 - 2024-01-31", "", "0", "87.5", true, "", ""],
      ["2024-02-01 - 2024-02-29", -3.6, "", "", false, "", 96],
      ["2024-03-01 - 2024-03-31", "", "", "", false, "", 100],
      ["2024-04-01 - 2024-04-30", 2.5, "", "", false, "", 103],
    ]);
    const byQuantity = new CRoutine(1, parseTree(`${text}\n[Ration]\nUnit:STRING=kg`)).gEvaList;
    // With a ration, the sum itself is proposed as the quantity, in the cell before the score.
    // Without a sum, the score of 100 remains.
    expect(byQuantity.slice(1, 3).map((row) => row.slice(-2))).toEqual([
      [-3.6, ""],
      ["", 100],
    ]);
    // Without period ends there are no rows. Without a begin, that part of the text stays empty.
    expect([new CRoutine().gEvaList, new CRoutine(1, parseTree("_AvaPrdEndLst:STRING=1")).gEvaList[0]![1]]).toEqual([
      [],
      " - 1969-12-31",
    ]);
  });

  it("plans are sorted by number (1.9 before 1.10), and a project's progress is a percentage", () => {
    const goal = new CEmpGoal(
      3,
      parseTree("[Project\\5]\nNumber:STRING=1.10\n[Project\\6]\nNumber:STRING=1.9\n[Routine\\1]\nEvalStatus:DWORD=3"),
    );
    expect(goal.GetProject().map(([id]) => id)).toEqual(["6", "5"]);
    expect(goal.GetRoutine()[0]!.at(-1)).toBe("");
    // 0.57 * 100 is slightly less than 57 in floating point, so the result has to be rounded. A
    // rating of 0 still exists, because its presence counts and not its value.
    const project = new CProject(3, parseTree("Percentage:FLOAT=0.57\n_Rating:DWORD=0\n[Co-workers]\n00:STRING=D,,3"));
    expect([project.nPercentage, project.bExistRating, project.bExistRation, project.iRation]).toEqual([
      57,
      true,
      false,
      undefined,
    ]);
  });

  it("pending plans are returned only once; unknown states have no title", () => {
    const goals = managers.GetEmpGoalMgr();
    // "Schd" isn't a number and must not become a row.
    goals.RefreshProcessedPlan(
      parseTree("[0]\nPending Status:DWORD=21\n[Schd]\n[2]\nPending Status:DWORD=4\nPeriod:DWORD=0"),
    );
    // Status 21 is shown as processed and 4 isn't. A period that is missing is treated like period
    // 0.
    expect(goals.GetPlanInfo().map((row) => [row[0], row[11], row[12], row[13]])).toEqual([
      ["0", "〈Invalid〉", "Processed", "〈None〉"],
      ["2", "〈Invalid〉", "", "〈None〉"],
    ]);
    // The call above has already handed out the plans, so none are left.
    expect([goals.GetPlanInfo(7), goals.TranslateWeight(0), goals.TranslateGoalState(3)]).toEqual([[], "", ""]);
    // Weights start at 1, so index 4 holds weight 5, while the other list counts its codes from 0.
    expect([goals.GetWeightList()[4], goals.GetFocusedOnList()]).toEqual([
      [5, "5 - High"],
      ["Balanced", "Quality", "Time", "Percentage"].map((title, code) => [code, title]),
    ]);
  });
});
