/** Appeal: an employee complains about a colleague. Approvers add the results and a review. */
import { models } from "#client";
import {
  alwaysSaved,
  choice,
  date,
  defineFormModel,
  defineRequestType,
  type Field,
  type FieldType,
  type Form,
  type FormContext,
  fieldSet,
  makeChoicesFromTexts,
  precursorPicker,
  readOnlyText,
  textArea,
  userField,
} from "#forms";
import { texts } from "#records";

/**
 * The picker for a preceding request and the request type below share this id, so that an appeal
 * can refer to an earlier appeal.
 */
const appealTypeId = 65808;

/** A field for the applicant's name or department. It is never required, because an applicant may have no department. */
const makeComplainantField = (savedName: string, label: string) =>
  readOnlyText(label, { legacyNames: `~Appeal_${savedName}SaveRawValue`, name: `Appeal_${savedName}` });

/**
 * TypeScript widens computed keys of a generic type to plain strings. This type restores the exact
 * names, so that `Appeal["!Indictee_Dpt"]` is checked.
 */
type PersonAndDepartmentFields<W extends string> = Record<W, FieldType<Field<number | null>>> &
  Record<`!${W}_Dpt`, FieldType<Field<string>>>;

/**
 * Makes the pair of fields for one person: "Indictee" gives `Indictee` and `!Indictee_Dpt`. The
 * department is saved even if the draft has no column for it, and `with` ties it to the person's
 * field.
 */
const makePersonAndDepartmentFields = <W extends string>(who: W, label: string) =>
  ({
    [who]: userField(label),
    [`!${who}_Dpt`]: alwaysSaved(
      readOnlyText("hr_cmn.appeal.Department:", {
        with: who,
        legacyNames: `~Appeal_${who}_ownerdptSaveRawValue`,
        name: `Appeal_${who}_ownerdpt`,
      }),
    ),
  }) as PersonAndDepartmentFields<W>;

/**
 * The keys are the names under which sections and values are stored, so renaming one needs a
 * legacy name for requests that already exist. Keys with "!" hold texts that are kept beside the
 * ids of people.
 */
const appealSections = {
  Appeal: fieldSet("hr_cmn.appeal.Info", {
    Precursor: precursorPicker("hr_cmn.wf.Precursor:", appealTypeId),
    Type: choice("text", "hr_cmn.appeal.Type:", {
      required: true,
      optionalColumn: true,
      // The choices come from the options of the request type. Each text is its own stored value,
      // so rewording an option does not change appeals that were saved with the old text. Empty
      // entries are dropped.
      choices: ({ options }) =>
        texts
          .readAt(options, "", "Appeal Types")
          .filter(Boolean)
          .map((value) => ({ value, text: value })),
    }),
    "!Applicant": makeComplainantField("Applicant", "hr_cmn.appeal.The complainant:"),
    "!Applicant_Dpt": makeComplainantField("Applicant_Dpt", "hr_cmn.appeal.Department:"),
    ...makePersonAndDepartmentFields("Indictee", "hr_cmn.appeal.Respondent:"),
    ...makePersonAndDepartmentFields("Arbiter", "hr_cmn.appeal.Arbiter:"),
    Desc: textArea("hr_cmn.appeal.Desc:"),
    Request: textArea("hr_cmn.appeal.Request:"),
  }),
  Results: fieldSet("hr_cmn.appeal.Results", {
    Verification: choice("dword", "hr_cmn.appeal.Verification:", {
      required: true,
      choices: () => makeChoicesFromTexts("hr_cmn.appeal.Verification.list", 3),
    }),
    "Cut off Day": date("hr_cmn.appeal.Cut off Day:", { legacyNames: "Cut_off_Day" }),
    Conclusion: textArea("hr_cmn.appeal.Conclusion:"),
    Solution: textArea("hr_cmn.appeal.Solution:"),
  }),
  Review: fieldSet("hr_cmn.appeal.Review", {
    Satisfaction: choice("dword", "hr_cmn.appeal.Satisfaction:", {
      required: true,
      optionalColumn: true,
      choices: () => makeChoicesFromTexts("hr_cmn.appeal.Satisfaction.list", 3),
    }),
    "Actual Completion Date": date("hr_cmn.appeal.Actual Completion Date:", {
      optionalColumn: true,
      legacyNames: "Actual_Completion_Date",
    }),
    Feedback: textArea("hr_cmn.appeal.Feedback:", { optionalColumn: true }),
  }),
};

/** Returns the sections in the order in which the scheme has them. */
function sortSectionsByScheme(context?: FormContext): typeof appealSections {
  // The last tree belongs to the form being opened. Without a context the list is empty, every
  // section gets -1, and the stable sort keeps the order of the definitions.
  const sectionNames = context?.trees.at(-1)?.listSubkeyNames(false) ?? [];
  // With the names Review and Results, Review gets 0, Results gets 1 and Appeal gets -1. A section
  // that the tree lacks thus comes first.
  const sortedSections = Object.entries(appealSections).sort(
    ([a], [b]) => sectionNames.indexOf(a) - sectionNames.indexOf(b),
  );
  return Object.fromEntries(sortedSections) as typeof appealSections;
}

/**
 * The model is given a function instead of fixed sections because their order depends on the tree
 * of each form.
 */
export class CWftAppeal extends defineFormModel(sortSectionsByScheme) {}

/**
 * An empty field and an unknown employee both give an empty path, so callers need no check of
 * their own.
 */
const departmentPathOf = (id: number | null): string =>
  models()
    .GetUserMgr()
    .GetMiniUser(id ?? 0)?.stDptPath ?? "";

/**
 * Fills in only empty texts, so an old appeal keeps the names and departments it was saved with.
 * The loop does the same for both chosen people and then follows changes of them.
 */
function fillInPeople({ fields: { Appeal }, on, request, models }: Form<typeof appealSections>): void {
  // A request without an applicant has 0 here, and the user who is logged in takes that place.
  const applicantId = request.nApplicant || models.getLoggedInUserMgr().GetLoginUserId();
  Appeal["!Applicant"].value ||= models.GetUserMgr().GetUserNameById(applicantId);
  Appeal["!Applicant_Dpt"].value ||= departmentPathOf(applicantId);
  for (const who of ["Indictee", "Arbiter"] as const) {
    const departmentField = Appeal[`!${who}_Dpt`];
    departmentField.value ||= departmentPathOf(Appeal[who].value);
    // Unlike the first filling, this replaces the text: another person must not keep the
    // department of the previous one, and clearing the person clears it.
    on([Appeal[who]], () => {
      departmentField.value = departmentPathOf(Appeal[who].value);
    });
  }
}

export const appealRequestType = defineRequestType({
  id: appealTypeId,
  title: "hr_cmn.Appeal WF",
  model: CWftAppeal,
  // The user list is requested only for the editable form of the first level. If that fails, the
  // form does not open. For other forms the condition gives false and nothing is requested, so
  // `fillInPeople` has to work with the users known by then.
  load: ({ editable, level, models }, ask) =>
    editable && level === 0 && ask(models.GetUserMgr().loadUserList(), "err.basic.user.loadcfg"),
  // also for read-only forms, because requests of earlier versions lack these names and departments
  shownRules: { Appeal: fillInPeople },
});
