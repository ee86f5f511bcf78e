/** A probation ends: a manager confirms the employee, or lets them go. */
import { choice, date, defineWorkflow, fieldSet, formModel, rowChoices, textArea } from "#forms";
import { citeSamePrecursor, followPerson, placeBelowBranch } from "./follow-person.ts";
import { dayIn } from "./getters.ts";
import { employee, named, precursor, presentData, userStatuses } from "./present-data.ts";
import { proposal, scoreGetters, scores } from "./scores.ts";

const onProbation = 2;

const sections = {
  Employee: fieldSet("hr_em.wf.Employee", {
    Precursor: precursor({ nExportFor: 3, nState: 3, nWfType: 66305 }),
    UID: employee({
      choices: ({ models }) => rowChoices(models.GetUserMgr().GetMobileSelectFieldUserInfo({ nStatus: onProbation })),
    }),
    ...presentData(named("UserHireOrFire")),
    Status: choice("dword", "usr.Status:", { required: true, start: () => 0, choices: () => userStatuses(2) }),
    "Effective Day": date("hr_em.wf.Effective Day:", { required: true }),
  }),
  Suggestion: fieldSet("hr_em.wf.Manager Suggestion", {
    Positive: proposal("hr_em.prob.Type:", "hr_em.prob.lst_type"),
    Reason: textArea("hr_em.prob.Reason:"),
    ...scores,
  }),
};

export class CWftHireOrFire extends formModel(sections, {
  ...scoreGetters,
  GetEmployee: "GetUID",
  GetEffectiveDay: ({ Employee }) => dayIn(Employee["Effective Day"], "0"),
  GetType: ({ Employee }) => Employee["!Type"].value ?? "",
  GetPositive: ({ Suggestion }) => Suggestion.Positive.value ?? true,
}) {
  get iEvaluation() {
    return this.iSuggestion;
  }
}

export const probation = defineWorkflow({
  id: 66307,
  title: "hr_em.Probation WF",
  model: CWftHireOrFire,
  rules: { Employee: (form) => followPerson(form, form.fields.Employee) },
  shownRules: { Employee: placeBelowBranch },
  prepareSuccessor: citeSamePrecursor,
});
