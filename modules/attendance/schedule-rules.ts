import { gridRow, lpk, type RevisionQuery, SettingTable } from "#client";
import { BIT_MANAGE, bool, CConfig, dword, sentIfNotEmpty, type Id, withDefault, qword } from "#records";
import module from "./module.json";
import { CPartSchdRule } from "./records.ts";
import { CSchdRule } from "./schedule-rule.ts";

const times = { BeginOffset: dword("BeginOffset"), EndOffset: dword("EndOffset") };
const span = { UID: dword("UID"), ...times, EndDay: qword("EndDay"), nHDayOpt: sentIfNotEmpty(dword("HDayOpt")) };

const durationOf = (answer: CConfig): number => CConfig.DWordToSigned(answer.ReadDWord("", "Duration"));

/** The editor's list of holidays ends with the ordinary workday. */
export class EditedRule extends CSchdRule {
  override Import(id: Id, tree: CConfig): void {
    super.Import(id, tree);
    this.gHolidays.push([0, lpk("hr_am.Workday"), this.iWorkday.nOvertimePayRate, true, "", 1, true]);
  }
}

/** Working-time rules. The server counts working hours by them; the client only asks. */
export class CSchdRuleMgr extends SettingTable<CPartSchdRule, EditedRule> {
  path = "HR/AM/SchdRule";
  row = CPartSchdRule;
  record = EditedRule;

  RefreshSchdRuleTbl = (tree: CConfig, bWithContent?: boolean) => this.refill(tree, bWithContent);
  GetComboInfo = (bNoAny?: boolean) => this.choices(bNoAny === true ? undefined : "<Any>");
  /** Hours of a working day under the rule; 0 without one. */
  dayLength = (rule: Id): number => this.GetEntityById(rule)?.nDayLen ?? 0;

  /** Of the rules in service, in the order of the ids: a list, or a text with commas. */
  GetComboInfoByIds(ids: string | readonly Id[], nExcludeId: Id = 0): [id: number, name: string, phrase: string][] {
    const wanted = (typeof ids === "string" ? ids.split(",") : ids).map(Number);
    const rows = this.choices();
    return wanted
      .filter((id) => id !== 0 && id !== Number(nExcludeId))
      .flatMap((id) => rows.filter((row) => row[0] === id));
  }

  // ---- what the server computes, in minutes; the callback gets them first, 0 for a failure ----

  /** Working minutes of an employee between two moments. */
  CalcWorkingDuration = this.request(
    "PUT CalcWorkingDuration",
    { ...span, BeginDay: qword("BeginDay"), bRoundUp: sentIfNotEmpty(bool("RoundUp")) },
    durationOf,
    0,
  );
  /** Between two times of a day; the later one may be the next day's. */
  CalcWorkingDurationInSingleDay = this.request(
    "PUT CalcWorkingDurationInSingleDay",
    { ...span, BeginDay: qword("Date") },
    durationOf,
    0,
  );
  /** Overtime of a day; with `bCalcDoubleEnd` before and after work. */
  CalcOvertimeDuration = this.request(
    "PUT CalcOvertimeDuration",
    { UID: dword("UID"), Date: qword("Date"), ...times, bCalcDoubleEnd: withDefault(bool("CalcDoubleEnd"), false) },
    durationOf,
    0,
  );

  // ---- the editor ----

  private readonly cells = (row: CPartSchdRule) => {
    const { stName, nDayLen, stDesc, stSp } = row;
    return gridRow(row, [stName, nDayLen, stDesc, stSp, `${nDayLen} ${lpk("hr_am.unit.Hours")}`], [1, 3, 5]);
  };
  GetSchdRuleInfo = (bWithRetired?: boolean, bRevision?: boolean) => this.grid(this.cells, bWithRetired, bRevision);

  GetDetailInfoById(id: Id) {
    const row = this.GetEntityById(id);
    return row ? [row.nId, row.stName, row.nDayLen, row.stDesc, row.stSp] : [];
  }

  GetTreeData(bWithAny = false) {
    const rows: [Id, string, string][] = this.choices();
    if (bWithAny) rows.push(["", lpk("<Any>"), ""]);
    return rows.map(([stId, text, stSp]) => ({ stId, text, stSp, leaf: true, checked: false }));
  }

  SchdRuleCanManage = () => this.HasPermission("#hr.am.schdrule.", BIT_MANAGE);
  GetSchdRuleById = this.load;
  GetCurSchdRule = (bNew?: boolean) => this.current(bNew);
  GetDefaultSchdRuleCust = this.defaults(module.name, "schd_rule");
  AddSchdRule = this.add;
  ResetSchdRule = this.save;
  AddOrUpdate = () => this.updateListRow();
  Revmoe = this.remove;
  RemoveEntity = (id: Id) => this.drop(id);
  IsEntityExist = (id: Id) => this.GetEntityById(id) !== null;
  RetriveSchdRuleListRev = this.listAt;
  RefreshSchdRuleRevTbl = (tree: CConfig) => this.refillPast(tree);
  GetSchdRuleRev = this.loadAt;
  GetSchdRuleRevLst = this.revisions;
  GetSchdRuleDiffBrief = this.diffBrief;
  GetSchdRuleNameByIdRev = (at: RevisionQuery) => this.nameAt(at);
}
