/** Another schedule rule for an employee, from a day on: one of those that the employee's site has. */
import {
  alwaysSaved,
  choice,
  date,
  defineWorkflow,
  type Form,
  fieldSet,
  formModel,
  rowChoices,
  textArea,
} from "#forms";
import { attendance } from "../attendance.ts";
import { requestTypes } from "../request-types.ts";
import { applicant, precursor } from "./applicant.ts";
import { storedDay } from "./day-model.ts";

const show = (rule: number): string => attendance().GetSchdRuleMgr().GetNameById(rule);

const sections = {
  "SchdRule Info": fieldSet("hr_am.Scheduling Change WF", {
    Precursor: precursor(requestTypes.nChangeSchdRuleWftId),
    ...applicant,
    "!OldSchdRule": alwaysSaved(
      choice("id", "hr_am.srchg.Current Rule:", {
        readOnly: true,
        none: true,
        with: "Employee",
        older: "~UserCurRuleSaveRawValue",
        name: "_CurSchdRule",
        show,
      }),
    ),
    "Effective Day": date("hr_am.srchg.Effective Day:", { required: true }),
    SchdRule: choice("id", "hr_am.srchg.New Rule:", { required: true, choices: () => [], show }),
    Reason: textArea("hr_am.srchg.Reason:"),
  }),
};

export class CWftSchdRule extends formModel(sections) {
  override GetEffectiveDay = () => {
    const day = this.fields["SchdRule Info"]["Effective Day"];
    return day.value === "" ? "0" : storedDay(day);
  };
}

function changeRules({ fields, on, task, models }: Form<typeof sections>): void {
  const { Employee: employee, "!Dpt": department, Precursor: precursor } = fields["SchdRule Info"];
  const { "!OldSchdRule": current, SchdRule: rule } = fields["SchdRule Info"];
  // a saved request keeps the department and the rule that it was written with, unless they had not come by then
  let isOther = department.value === "";

  const load = task(async (ask) => {
    rule.choices = [];
    if (!employee.value) return;
    const person = await ask(models.GetUserMgr().GetUserById(employee.value), "err.basic.user.loadcfg");
    const own = attendance().GetExtUserMgr().SetCurSelUserExtInfo(person).iSchd._nSchdRule;
    if (isOther) {
      department.value = models.GetUserMgr().GetGroupNameById(person.stDepartment);
      current.value = own;
    }
    if (!person.nSite) return;
    const site = await ask(models.GetSiteGeoMgr().GetSiteById(person.nSite), "err.basic.site.loadcfg");
    const { stAvaRules } = attendance().GetExtSiteMgr().SetCurSelSiteExtInfo(site).iSchd;
    rule.choices = rowChoices(attendance().GetSchdRuleMgr().GetComboInfoByIds(stAvaRules, own));
    if (!rule.choices.some(({ value }) => value === rule.value)) rule.value = null;
  });

  on([employee], () => {
    isOther = true;
    department.value = "";
    current.value = null;
    rule.value = null;
    precursor.reload({ nTarget: employee.value ?? 0 });
    return load();
  });
  precursor.query.nTarget = employee.value ?? 0;
  void load();
}

export const scheduleChange = defineWorkflow({
  id: requestTypes.nChangeSchdRuleWftId,
  title: "hr_am.Scheduling Change WF",
  model: CWftSchdRule,
  rules: { "SchdRule Info": changeRules },
});
