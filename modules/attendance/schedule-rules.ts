import { gridRow, lpk, SettingTable } from "#client";
import { addAliases, BIT_MANAGE, bool, CConfig, dword, type Id, qword, sentIfNotEmpty, withDefault } from "#records";
import module from "./module.json";
import { CPartSchdRule } from "./records.ts";
import { CSchdRule } from "./schedule-rule.ts";

const timeColumns = { BeginOffset: dword("BeginOffset"), EndOffset: dword("EndOffset") };
const workingTimeQueryColumns = {
  UID: dword("UID"),
  ...timeColumns,
  EndDay: qword("EndDay"),
  nHDayOpt: sentIfNotEmpty(dword("HDayOpt")),
};

const readMinutesFromResponse = (response: CConfig): number =>
  CConfig.DWordToSigned(response.ReadDWord("", "Duration"));

/** Adds the ordinary workday to the end of the holidays, because the desktop's editor shows them in one list. */
export class ScheduleRuleForEditor extends CSchdRule {
  override Import(id: Id, tree: CConfig): void {
    super.Import(id, tree);
    this.gHolidays.push([0, lpk("hr_am.Workday"), this.iWorkday.nOvertimePayRate, true, "", 1, true]);
  }
}

/** Schedule rules. The server computes working hours from them. */
export class CSchdRuleMgr extends SettingTable<CPartSchdRule, ScheduleRuleForEditor> {
  apiPath = "HR/AM/SchdRule";
  rowClass = CPartSchdRule;
  recordClass = ScheduleRuleForEditor;

  listScheduleRuleChoices = (bNoAny?: boolean) => this.choices(bNoAny === true ? undefined : "<Any>");
  /** Working hours of a day; 0 for an unknown rule. */
  hoursPerDayOf = (rule: Id): number => this.GetEntityById(rule)?.nDayLen ?? 0;

  /** Returns the rules with these ids that are in use, in the order of the ids. `ids` is a list, or a text with commas. */
  listScheduleRuleChoicesByIds(
    ids: string | readonly Id[],
    nExcludeId: Id = 0,
  ): [id: number, name: string, phrase: string][] {
    const wantedIds = (typeof ids === "string" ? ids.split(",") : ids).map(Number);
    const ruleChoices = this.choices();
    return wantedIds
      .filter((id) => id !== 0 && id !== Number(nExcludeId))
      .flatMap((id) => ruleChoices.filter((row) => row[0] === id));
  }

  // ---- computed by the server, in minutes; the callback's first argument is the result, or 0 after a failure ----

  /** An employee's working time between two points in time. */
  CalcWorkingDuration = this.defineRequest(
    "PUT CalcWorkingDuration",
    { ...workingTimeQueryColumns, BeginDay: qword("BeginDay"), bRoundUp: sentIfNotEmpty(bool("RoundUp")) },
    readMinutesFromResponse,
    0,
  );
  /** Working time between two times of a day. `EndDay` may be the next day. */
  CalcWorkingDurationInSingleDay = this.defineRequest(
    "PUT CalcWorkingDurationInSingleDay",
    { ...workingTimeQueryColumns, BeginDay: qword("Date") },
    readMinutesFromResponse,
    0,
  );
  /** Overtime of a day. `bCalcDoubleEnd` allows overtime both before and after work. */
  CalcOvertimeDuration = this.defineRequest(
    "PUT CalcOvertimeDuration",
    {
      UID: dword("UID"),
      Date: qword("Date"),
      ...timeColumns,
      bCalcDoubleEnd: withDefault(bool("CalcDoubleEnd"), false),
    },
    readMinutesFromResponse,
    0,
  );

  // ---- the editor ----

  private readonly toGridRow = (row: CPartSchdRule) => {
    const { stName, nDayLen, stDesc, stSp } = row;
    return gridRow(row, [stName, nDayLen, stDesc, stSp, `${nDayLen} ${lpk("hr_am.unit.Hours")}`], [1, 3, 5]);
  };
  /** Returns the rules as rows for a grid. */
  GetSchdRuleInfo = (bWithRetired?: boolean, bRevision?: boolean) =>
    this.makeGridRows(this.toGridRow, bWithRetired, bRevision);

  /** Returns the rule's values as one row of cells. */
  GetDetailInfoById(id: Id) {
    const row = this.GetEntityById(id);
    return row ? [row.nId, row.stName, row.nDayLen, row.stDesc, row.stSp] : [];
  }

  GetTreeData(bWithAny = false) {
    const ruleChoices: [Id, string, string][] = this.choices();
    if (bWithAny) ruleChoices.push(["", lpk("<Any>"), ""]);
    return ruleChoices.map(([stId, text, stSp]) => ({ stId, text, stSp, leaf: true, checked: false }));
  }

  SchdRuleCanManage = () => this.HasPermission("#hr.am.schdrule.", BIT_MANAGE);
  GetDefaultSchdRuleCust = this.loadDefaultOptions(module.name, "schd_rule");
  IsEntityExist = (id: Id) => this.GetEntityById(id) !== null;
}

addAliases(CSchdRuleMgr, {
  GetSchdRuleNameByIdRev: "loadNameAtTime",
  GetSchdRuleById: "load",
  GetCurSchdRule: "getCurrent",
  AddSchdRule: "add",
  AddOrUpdate: "updateListRow",
  Revmoe: "remove",
  RemoveEntity: "removeListRow",
  RetriveSchdRuleListRev: "loadListAtTime",
  RefreshSchdRuleRevTbl: "refillPastList",
  GetSchdRuleRev: "loadRevision",
  GetSchdRuleRevLst: "listRevisions",
  GetSchdRuleDiffBrief: "loadChangeSummary",
  RefreshSchdRuleTbl: "refill",
  ResetSchdRule: "save",
  GetComboInfo: "listScheduleRuleChoices",
  GetComboInfoByIds: "listScheduleRuleChoicesByIds",
});
