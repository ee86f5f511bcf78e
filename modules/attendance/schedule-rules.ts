import { SettingTable } from "#client";
import { bool, CConfig, dword, given, type Id, qword } from "#records";
import { CPartSchdRule, CSchdRule } from "./records.ts";

const span = {
  UID: dword("UID"),
  BeginDay: qword("BeginDay"),
  BeginOffset: dword("BeginOffset"),
  EndDay: qword("EndDay"),
  EndOffset: dword("EndOffset"),
  nHDayOpt: given(dword("HDayOpt")),
  bRoundUp: given(bool("RoundUp")),
};

const durationOf = (answer: CConfig): number => CConfig.DWordToSigned(answer.ReadDWord("", "Duration"));

/** Working-time rules. The server counts working hours by them; the client only asks. */
export class CSchdRuleMgr extends SettingTable<CPartSchdRule, CSchdRule> {
  path = "HR/AM/SchdRule";
  row = CPartSchdRule;
  record = CSchdRule;

  RefreshSchdRuleTbl = (tree: CConfig, bWithContent?: boolean) => this.refill(tree, bWithContent);
  /** Hours of a working day under the rule; 0 without one. */
  dayLength = (rule: Id): number => this.GetEntityById(rule)?.nDayLen ?? 0;
  /** Working minutes of an employee between two moments. */
  CalcWorkingDuration = this.request("PUT CalcWorkingDuration", span, durationOf, 0);
}
