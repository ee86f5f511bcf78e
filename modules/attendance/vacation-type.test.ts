/*
 * Checks how a vacation type is read from a settings tree, edited and written back, and how the
 * list of types answers questions about an employee. The first test works on a single record
 * without a request. The others use the attendance model, which is started anew before each test,
 * and replace or reload its list of types.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { CConfig, CSV } from "#records";
import { type Practice, startPractice, tree } from "./for-tests/start-practice.ts";
import { attendanceModel } from "./managers.ts";
import { CVacationType } from "./vacation-type.ts";

let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});

const live = "Deprecated:QWORD=0";

describe("a vacation type", () => {
  // The type below counts natural days, so these minutes are read in units of 1440. In the
  // argument text "|" separates rows and "," separates cells, while backticks protect a "|" inside
  // a cell. 4294967236 is -60 as a signed number.
  const rules = `[Rules\\00]
    Condition:STRING=Q,
    Num. of Minutes:DWORD=7200
    Max. Delta:DWORD=2880
    Max. Cumulation:DWORD=14400
    One-shot Minutes:DWORD=13
    [Rules\\00\\CondiArgs\\AdvOpt]
    ~~CondiArgsCsvExpr:STRING=a,\`b|c\`|d
    [Rules\\01]
    Condition:STRING=LoS,12
    Num. of Minutes:DWORD=4294967236`;

  it("is saved with its rules, its pending solution, and the conditions that only the server reads", () => {
    const text = `Name:STRING=T
      With Nature Day:BOOL=yes
      _Auto Binding:BOOL=yes
      ${live}
      [Qualified Employees\\Expr]
      Rhs:STRING=5
      ${rules}
      [Pending Solution]
      Effective Day:QWORD=1709251200000000
      [Pending Solution\\Rules\\00]
      Condition:STRING=A,
      Num. of Minutes:DWORD=7200
      [Pending Solution\\Staging]
      Step Month:DWORD=3
      PA Algm.:DWORD=2`;
    const type = new CVacationType(5, tree(text));
    const [query, service] = type.gRules;
    // 7200, 2880 and 14400 minutes become 5, 2 and 10 days. The -1 is the default for the missing
    // maximum of times.
    expect(query!.slice(1, 7)).toEqual(["Q,", "", 5, -1, 2, 10]);
    // 13 minutes stay an unrounded fraction of a day, so that saving can restore exactly 13.
    expect(query!.slice(10)).toEqual([1, 13 / 1440]);
    expect([query![9], service!.slice(1, 4)]).toEqual([
      [["a", "b|c"], ["d"]],
      ["LoS", "12", -60 / 1440],
    ]);
    // The pending solution has no "With Nature Day" of its own, so its 7200 minutes are 120 hours.
    // Its missing maximum of times is 0, not -1, and its number 3 follows the two current rules.
    const [pending] = type.iPendingSolution.gRules;
    expect([pending![3], pending![4], pending![10]]).toEqual([120, 0, 3]);
    expect([
      type.bEnableStaging,
      type.bUsePendingSolution,
      type.GetAlgorithmAndPAAlgmDisValue(type.iPendingStaging),
    ]).toEqual([false, true, "A1/Z"]);

    const sent = type.Export();
    const minutes = ["Rules\\00", "Rules\\01", "Pending Solution\\Rules\\00"].map((path) =>
      CConfig.DWordToSigned(sent.ReadDWord(path, "Num. of Minutes")),
    );
    expect(minutes).toEqual([7200, -60, 7200]);
    expect(sent.ReadDWord("Rules\\00", "One-shot Minutes")).toBe(13);
    // Only the "Q," rule keeps its arguments.
    expect(["Rules\\00", "Rules\\01"].map((path) => sent.IsSubkeyExist(`${path}\\CondiArgs`))).toEqual([true, false]);
    // The text is parsed again, so the check doesn't depend on how the cells were quoted.
    expect(CSV.Import(sent.ReadString("Rules\\00\\CondiArgs\\AdvOpt", "~CondiArgsCsvExpr"), "|", ",", "`")).toEqual([
      ["a", "b|c"],
      ["d"],
    ]);
    expect([sent.ReadString("Qualified Employees\\Expr", "Rhs"), sent.IsSubkeyExist("Staging")]).toEqual(["5", false]);
    // The fallback "none" tells a missing value from an empty one: the editor's text must be
    // written even when there are no conditions.
    expect(sent.ReadString("Use Conditions\\AdvOpt\\HrAm", "~EditCurVaTypeBindUserCsvExpr", "none")).toBe("");
    expect([sent.IsValueExist("", "_Auto Binding"), sent.ReadDWord("Pending Solution\\Staging", "PA Algm.")]).toEqual([
      false,
      2,
    ]);
    // The record still holds the data of both sections; the flags alone keep them out of the tree.
    type.bUsePendingSolution = false;
    type.bChangeAutoBind = false;
    const less = type.Export();
    expect(["Pending Solution", "Qualified Employees"].map((path) => less.IsSubkeyExist(path))).toEqual([false, false]);
  });

  it("can't be used before the types that must come first are used up; types that refer to each other in a circle cause no endless loop", () => {
    const types = attendanceModel().getVacationTypeMgr();
    const type = (id: number, first: number) =>
      `[Content\\${id}]\nPrecursor:DWORD=${first}\n_Auto Binding:BOOL=yes\n${live}\n`;
    // Type 1 waits for 2, and 2 for 3; types 4 and 5 wait for each other. A 0 ends the chain.
    types.refill(tree(type(1, 2) + type(2, 3) + type(3, 0) + type(4, 5) + type(5, 4)));
    const cfgExt = tree("[#user.hr.vacation.\\3]\n_Remaining Minutes:DWORD=30\n_Remaining Times:DWORD=4294967295");
    const user = attendanceModel().getEmployeeAttendanceMgr().readExtension({ cfgExt, cfgPermInfo: new CConfig() });
    // The balance of type 3 blocks types 1 and 2, but not 3 itself. The circle of 4 and 5 has no
    // balance, so the search gives up after its step limit and allows the type. The unknown type
    // 99 is allowed too.
    expect([1, 2, 3, 4, 99].map((id) => types.CanUse(id, user))).toEqual([false, false, true, true, true]);
    // With no times left the balance counts as used up, even though 30 minutes remain.
    cfgExt.WriteDWord("#user.hr.vacation.\\3", "_Remaining Times", 0);
    const spent = attendanceModel().getEmployeeAttendanceMgr().readExtension({ cfgExt, cfgPermInfo: new CConfig() });
    expect(types.CanUse(1, spent)).toBe(true);
  });

  it("keeps the values that the server computes when the user changes the name", async () => {
    const types = attendanceModel().getVacationTypeMgr();
    practice.server.userId = 4;
    await types.load(1);
    types.getCurrent().stName = "年休假";
    await types.save();
    // Reloads the list, so the values below come from the server and not from the edited record.
    await types.RetriveList();
    const { stName, _bCanUse, _bAutoBinding, iStaging } = types.GetEntityById(1)!;
    expect([stName, _bCanUse, _bAutoBinding, iStaging.nStepMonth]).toEqual(["年休假", true, true, 3]);
  });

  it("has a name even if only an employee's list contains it", async () => {
    const types = attendanceModel().getVacationTypeMgr();
    // Empties the user's own list, so a name can be found only among the types loaded for the
    // employee.
    types.refill(new CConfig());
    const given: unknown[] = [];
    await types.loadVacationTypesOfEmployee(12, (...all: unknown[]) => given.push(all[0], all[1]));
    expect([(given[0] as unknown[]).length, given[1], types.GetNameById(2), types.GetNameById(77)]).toEqual([
      7,
      true,
      "婚假",
      "〈Invalid〉",
    ]);
    // Types loaded for an employee can be looked up by id, but they aren't offered for selection.
    expect(types.GetComboInfo(true)).toEqual([[0, "〈None〉", ""]]);
  });
});
