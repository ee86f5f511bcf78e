/** Section in which the applicant chooses interviewers: one for each approval step whose approver the scheme leaves open. */
import { lpk } from "#client";
import {
  alwaysPresent,
  type Field,
  type FieldSet,
  type FieldType,
  type FormContext,
  fieldSet,
  userField,
} from "#forms";
import { type CConfig, text } from "#records";

const sectionName = "Special Interviewer";
const chosenByApplicantCode = "S,";

/**
 * Entries beginning with "~" or "!" hold the shown texts, not choices: of "01" and "!ItemValue01"
 * only "01" is kept. Without a form the list is empty.
 */
const listKeysOfSavedInterviewers = (form: CConfig | undefined): string[] => {
  const savedInterviewerEntries = form?.getSubkeyOrEmpty(sectionName).listValueNames(false) ?? [];
  return savedInterviewerEntries.map(({ stValue }) => stValue).filter((name) => !/^[~!]/.test(name));
};

/** Returns the indexes of the steps whose approver the applicant chooses. */
function findStepsWithChosenApprover(path: CConfig): number[] {
  const isApproverChosenByApplicant = (step: string) =>
    text.readAt(path, step, "Def.") === chosenByApplicantCode &&
    text.readAt(path, `${step}\\Args`, "Special Approver") === chosenByApplicantCode;
  // the tree lists "10" before "00", because JavaScript puts integer-like keys first
  const stepNames = path.listSubkeyNames(false).sort((a, b) => Number(a) - Number(b) || 0);
  // Returns positions in the sorted list, not the numbers in the names. Names that aren't numbers
  // compare as equal, because NaN becomes 0, and so keep their order.
  return stepNames.flatMap((step, index) => (isApproverChosenByApplicant(step) ? [index] : []));
}

/**
 * Without a scheme, the steps are taken from the numeric names saved in the last form tree.
 * Otherwise the approval path decides.
 */
export function makeSpecialInterviewersSection(context?: FormContext) {
  const keysOfSavedInterviewers = listKeysOfSavedInterviewers(context?.trees.at(-1));
  const hasNoScheme = !context || context.scheme.tree.IsEmpty();
  const stepNumbers = hasNoScheme
    ? keysOfSavedInterviewers.filter((name) => /^\d+$/.test(name)).map(Number)
    : findStepsWithChosenApprover(context.scheme.tree.getSubkeyOrEmpty("Approver Path"));
  // No saved entry means no fields at all, even if the scheme leaves approvers open.
  const interviewerFields = (keysOfSavedInterviewers.length === 0 ? [] : stepNumbers).map(
    (step): [string, FieldType<Field<number | null>>] => {
      // Must match the saved names: step 2 becomes "02", step 10 stays "10".
      const stepKey = String(step).padStart(2, "0");
      const label = lpk("hr_stf.wfiv.Interviewer #{N}:", { N: step + 1 });
      // The text is saved under the first name. The second lets forms from an earlier version keep
      // their text.
      const savedTextNames = [`!ItemValue${stepKey}`, `~RawValue${stepKey}`] as const;
      return [
        stepKey,
        alwaysPresent(
          userField(label, { savedText: savedTextNames, name: `nameInterviewSpecialInterviewer_${stepKey}` }),
        ),
      ];
    },
  );
  const section: FieldSet<Record<never, never>> = fieldSet("hr_stf.wfiv.Special Interviewer", interviewerFields);
  return { ...section, keepsOthers: true };
}

interface Interviewer {
  stSeq: string;
  nValue: number;
  stSRVName: string;
  stValueSRV: string;
}

/** Returns the interviewers by step: "02" for the third step. */
export function readInterviewers(pickersByStep: object): Record<string, Interviewer> {
  const pickers = Object.entries(pickersByStep as Record<string, Field<number | null>>);
  const interviewers = pickers.map(([stSeq, { value, text }]): [string, Interviewer] => {
    // A step without a choice is returned too, with 0 as its user id.
    return [stSeq, { stSeq, nValue: value ?? 0, stSRVName: `!ItemValue${stSeq}`, stValueSRV: text }];
  });
  // Look entries up by key: JavaScript lists "10" before "02", so the order isn't that of the
  // steps.
  return Object.fromEntries(interviewers);
}
