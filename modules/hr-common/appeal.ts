/** An employee appeals against somebody and names an arbiter; approvers add the results and a review. */
import { models } from "#client";
import {
  area,
  choice,
  day,
  defineWorkflow,
  type Field,
  formModel,
  type Kind,
  languageChoices,
  request,
  section,
  shown,
  user,
} from "#forms";

/**
 * The workflow is registered under this id, and the Precursor field passes the same id as its
 * workflow type, so appeals refer to earlier appeals.
 */
const appealType = 65808;

/** Texts that are saved beside the ids, so that a finished appeal is shown as it was. */
const copy = (saved: string, name: string, label: string, o: { required?: true; with?: string; name?: string } = {}) =>
  shown(label, { ...o, saved: [`!${saved}`, `~${name}SaveRawValue`] });

/**
 * Builds a required text about the complainant from one name: "Applicant" gives the field name
 * Appeal_Applicant and the saved names !Applicant and ~Appeal_ApplicantSaveRawValue.
 */
const complainant = (saved: string, label: string) =>
  copy(saved, `Appeal_${saved}`, label, { required: true, name: `Appeal_${saved}` });

/**
 * For W = "Arbiter" this has the keys Arbiter, a user id or null, and Arbiter_ownerdpt, a text.
 * The class and the rules rely on these exact keys.
 */
type Party<W extends string> = Record<W, Kind<Field<number | null>>> & Record<`${W}_ownerdpt`, Kind<Field<string>>>;

/**
 * Pairs a user field with the text of that user's department. For "Indictee" the text is saved as
 * !Indictee_Dpt and ~Appeal_Indictee_ownerdptSaveRawValue. The cast is needed because TypeScript
 * widens computed keys of a generic type to plain strings.
 */
const party = <W extends string>(who: W, label: string) =>
  ({
    [who]: user(label),
    [`${who}_ownerdpt`]: copy(`${who}_Dpt`, `Appeal_${who}_ownerdpt`, "hr_cmn.appeal.Department:", {
      with: who,
      name: `${who}_ownerdpt`,
    }),
  }) as Party<W>;

export class CWftAppeal extends formModel({
  Appeal: section("hr_cmn.appeal.Info", {
    Precursor: request("hr_cmn.wf.Precursor:", { nState: 4, nWfType: appealType }, { written: "column" }),
    Type: choice("string", "hr_cmn.appeal.Type:", {
      required: true,
      written: "column",
      // The text of an option is also its value, so an appeal stores the text itself and no id.
      // Empty entries of the option are dropped.
      choices: ({ options }) =>
        options
          .ReadVStr("", "Appeal Types")
          .filter(Boolean)
          .map((value) => ({ value, text: value })),
    }),
    _Applicant: complainant("Applicant", "hr_cmn.appeal.The complainant:"),
    _Applicant_Dpt: complainant("Applicant_Dpt", "hr_cmn.appeal.Department:"),
    ...party("Indictee", "hr_cmn.appeal.Respondent:"),
    ...party("Arbiter", "hr_cmn.appeal.Arbiter:"),
    Desc: area("hr_cmn.appeal.Desc:"),
    Request: area("hr_cmn.appeal.Request:"),
  }),
  Results: section("hr_cmn.appeal.Results", {
    Verification: choice("dword", "hr_cmn.appeal.Verification:", {
      required: true,
      choices: () => languageChoices("hr_cmn.appeal.Verification.list", 3),
    }),
    "Cut off Day": day("hr_cmn.appeal.Cut off Day:", { saved: ["Cut off Day", "Cut_off_Day"] }),
    Conclusion: area("hr_cmn.appeal.Conclusion:"),
    Solution: area("hr_cmn.appeal.Solution:"),
  }),
  Review: section("hr_cmn.appeal.Review", {
    Satisfaction: choice("dword", "hr_cmn.appeal.Satisfaction:", {
      required: true,
      written: "column",
      choices: () => languageChoices("hr_cmn.appeal.Satisfaction.list", 3),
    }),
    "Actual Completion Date": day("hr_cmn.appeal.Actual Completion Date:", {
      written: "column",
      saved: ["Actual Completion Date", "Actual_Completion_Date"],
    }),
    Feedback: area("hr_cmn.appeal.Feedback:", { written: "column" }),
  }),
}) {
  /**
   * The getters read the fields at each call, so they follow later changes to the form.
   */
  GetAppealType = () => this.fields.Appeal.Type.value;
  GetAppealDesc = () => this.fields.Appeal.Desc.value;
  GetAppealRequest = () => this.fields.Appeal.Request.value;
  GetAppealApplicantTxt = () => this.fields.Appeal._Applicant.value;
  GetAppealApplicantDpt = () => this.fields.Appeal._Applicant_Dpt.value;
  /**
   * Returns 0 instead of null while nobody is chosen; the next getter returns the text that
   * belongs to the same field.
   */
  GetAppealIndictee = () => this.fields.Appeal.Indictee.value ?? 0;
  GetAppealIndicteeTxt = () => this.fields.Appeal.Indictee.text;
  GetAppealIndicteeDpt = () => this.fields.Appeal.Indictee_ownerdpt.value;
  GetAppealArbiter = () => this.fields.Appeal.Arbiter.value ?? 0;
  GetAppealArbiterTxt = () => this.fields.Appeal.Arbiter.text;
  GetAppealArbiterDpt = () => this.fields.Appeal.Arbiter_ownerdpt.value;
  GetVerification = () => this.fields.Results.Verification.value ?? 0;
  GetConclusion = () => this.fields.Results.Conclusion.value;
  GetSolution = () => this.fields.Results.Solution.value;
  GetCutoffDay = () => this.fields.Results["Cut off Day"].value;
  /**
   * Class fields are initialised from top to bottom, so this alias must stay below GetCutoffDay.
   * Above it, the alias would be undefined.
   */
  GetCutoffDayTxt = this.GetCutoffDay;
  GetSatisfaction = () => this.fields.Review.Satisfaction.value ?? 0;
  GetActualCompletionDate = () => this.fields.Review["Actual Completion Date"].value;
  GetActualCompletionDateTxt = this.GetActualCompletionDate;
  GetFeedback = () => this.fields.Review.Feedback.value;
}

/**
 * Null is looked up as id 0. If no user or no path is found, the result is an empty string, which
 * the rules below treat as not yet filled.
 */
const departmentPath = (id: number | null): string =>
  models()
    .GetUserMgr()
    .GetMiniUserById(id ?? 0)?.stDptPath ?? "";

export const appeal = defineWorkflow({
  id: appealType,
  title: "hr_cmn.Appeal WF",
  model: CWftAppeal,
  // The user list is requested only for an editable form at level 0. In other cases the expression
  // is false and nothing is asked for.
  load: ({ editable, level, models }, ask) =>
    editable && level === 0 && ask(models.GetUserMgr().RetriveMinInfoList(), "err.basic.user.loadcfg"),
  rules({ fields: { Appeal }, on, request, models }) {
    // A request without an applicant, with 0 or no id, falls back to the user who is logged in.
    const applicant = request.nApplicant || models.GetAppMgr().GetLoginUserId();
    // Only an empty text is filled, so a saved name or department stays even if the user's data
    // has changed since.
    Appeal._Applicant.value ||= models.GetUserMgr().GetUserNameById(applicant);
    Appeal._Applicant_Dpt.value ||= departmentPath(applicant);
    for (const who of ["Indictee", "Arbiter"] as const) {
      const department = Appeal[`${who}_ownerdpt`];
      // On opening, a saved department wins over the current one.
      department.value ||= departmentPath(Appeal[who].value);
      // After another person is chosen, the old department no longer applies, so it is overwritten
      // here even if it isn't empty.
      on([Appeal[who]], () => {
        department.value = departmentPath(Appeal[who].value);
      });
    }
  },
});
