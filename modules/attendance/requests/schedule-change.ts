/** Gives an employee another schedule rule from a certain day on. The employee's site has the list of possible rules. */
import {
  alwaysSaved,
  choice,
  date,
  defineFormModel,
  defineRequestType,
  type Form,
  fieldSet,
  makeChoicesFromRows,
  textArea,
} from "#forms";
import { attendanceModel } from "../managers.ts";
import { requestTypeIds } from "../request-types.ts";
import { addApplicantRules, applicantFields, makePrecursorField } from "./applicant.ts";
import { toStoredDay } from "./exposed-times.ts";

/**
 * Looks the name up by id, so a rule can be shown even if it isn't among the offered choices, as
 * in a saved request.
 */
const ruleNameOf = (ruleId: number): string => attendanceModel().getScheduleRuleMgr().GetNameById(ruleId);

const formSections = {
  "SchdRule Info": fieldSet("hr_am.Scheduling Change WF", {
    Precursor: makePrecursorField(requestTypeIds.nChangeSchdRuleWftId),
    ...applicantFields,
    "!OldSchdRule": alwaysSaved(
      choice("id", "hr_am.srchg.Current Rule:", {
        readOnly: true,
        none: true,
        with: "Employee",
        legacyNames: "~UserCurRuleSaveRawValue",
        name: "_CurSchdRule",
        show: ruleNameOf,
      }),
    ),
    "Effective Day": date("hr_am.srchg.Effective Day:", { required: true }),
    SchdRule: choice("id", "hr_am.srchg.New Rule:", {
      required: true,
      unlistedIsEmpty: true,
      // Empty until `fill` below has loaded the employee's site. As the field is required, nothing
      // can be chosen before that.
      choices: () => [],
      show: ruleNameOf,
    }),
    Reason: textArea("hr_am.srchg.Reason:"),
  }),
};

export class CWftSchdRule extends defineFormModel(formSections) {
  /**
   * Returns "0" for an empty day, so the conversion gets only a day that has been entered.
   */
  override GetEffectiveDay = () => {
    const effectiveDayField = this.fields["SchdRule Info"]["Effective Day"];
    return effectiveDayField.value === "" ? "0" : toStoredDay(effectiveDayField);
  };
}

/** Fills in the employee's current rule, and offers the site's other rules. A saved request keeps its current and new rule. */
function fillAndOfferScheduleRules(form: Form<typeof formSections>): void {
  const scheduleChangeFields = form.fields["SchdRule Info"];
  const { Employee: employee, "!OldSchdRule": currentRule, SchdRule: rule } = scheduleChangeFields;
  // The new employee may belong to another site, so the choices and the selected rule go at once,
  // before the new record is loaded. `filledFields` below names only the current rule, so the new
  // rule has to be cleared here.
  form.on([employee], () => {
    rule.choices = [];
    rule.value = null;
  });
  addApplicantRules(form, scheduleChangeFields, {
    defaultsToUser: false,
    needsRecord: true,
    filledFields: [currentRule],
    /** Fills in the employee's current rule, and offers the rules of the site. */
    async fill(employeeRecord, _, ask) {
      const currentRuleId = attendanceModel().getEmployeeAttendanceMgr().selectExtension(employeeRecord)
        .iSchd._nSchdRule;
      // Fills only an empty field, so a saved request keeps the rule that was current when it was
      // written, even if the employee has another one by now.
      currentRule.value ??= currentRuleId;
      // An employee without a site gets no choices, so no new rule can be selected.
      if (!employeeRecord.nSite) return;
      const site = await ask(form.models.getSiteAndPlaceMgr().loadSite(employeeRecord.nSite), "err.basic.site.loadcfg");
      const { stAvaRules } = attendanceModel().getSiteAttendanceSettingsMgr().selectExtension(site).iSchd;
      // Passes the rule from the employee's record and not the field's value, which may be older
      // in a saved request. With rule 3 saved and 5 in the record, 5 is passed.
      rule.choices = makeChoicesFromRows(
        attendanceModel().getScheduleRuleMgr().listScheduleRuleChoicesByIds(stAvaRules, currentRuleId),
      );
    },
  });
}

export const scheduleChangeRequestType = defineRequestType({
  id: requestTypeIds.nChangeSchdRuleWftId,
  title: "hr_am.Scheduling Change WF",
  model: CWftSchdRule,
  rules: { "SchdRule Info": fillAndOfferScheduleRules },
});
