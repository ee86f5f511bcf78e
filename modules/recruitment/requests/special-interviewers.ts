/** Who else talks to the candidate: the steps of the scheme that leave their approver to the applicant. */
import { lpk } from "#client";
import { alwaysPresent, type Field, type FieldSet, type FieldType, type FormContext, fieldSet, user } from "#forms";
import type { CConfig } from "#records";

const section = "Special Interviewer";
const byApplicant = "S,";

const valuesOf = (form: CConfig | undefined): string[] => {
  const values = form?.ObtainSubkeyIfExist(section).GetAllValues(false) ?? [];
  return values.map(({ stValue }) => stValue).filter((name) => !/^[~!]/.test(name));
};

/** Their places among all steps, from 0. */
function namedSteps(path: CConfig): number[] {
  const isNamed = (step: string) =>
    path.ReadString(step, "Def.") === byApplicant &&
    path.ReadString(`${step}\\Args`, "Special Approver") === byApplicant;
  // a tree lists "10" before "00"
  const steps = path.GetAllSubkeys(false).sort((a, b) => Number(a) - Number(b) || 0);
  return steps.flatMap((step, index) => (isNamed(step) ? [index] : []));
}

export function specialInterviewers(at?: FormContext) {
  const values = valuesOf(at?.trees.at(-1));
  const isRead = !at || at.scheme.tree.IsEmpty();
  const steps = isRead
    ? values.filter((name) => /^\d+$/.test(name)).map(Number)
    : namedSteps(at.scheme.tree.ObtainSubkeyIfExist("Approver Path"));
  const pickers = (values.length === 0 ? [] : steps).map((step): [string, FieldType<Field<number | null>>] => {
    const key = String(step).padStart(2, "0");
    const label = lpk("hr_stf.wfiv.Interviewer #{N}:", { N: step + 1 });
    const savedText = [`!ItemValue${key}`, `~RawValue${key}`] as const;
    return [key, alwaysPresent(user(label, { savedText, name: `nameInterviewSpecialInterviewer_${key}` }))];
  });
  const section: FieldSet<Record<never, never>> = fieldSet("hr_stf.wfiv.Special Interviewer", pickers);
  return { ...section, keepsOthers: true };
}

interface Interviewer {
  stSeq: string;
  nValue: number;
  stSRVName: string;
  stValueSRV: string;
}

/** By their steps: "02" for the third one. */
export function interviewersIn(chosen: object): Record<string, Interviewer> {
  const pickers = Object.entries(chosen as Record<string, Field<number | null>>);
  const items = pickers.map(([stSeq, { value, text }]): [string, Interviewer] => {
    return [stSeq, { stSeq, nValue: value ?? 0, stSRVName: `!ItemValue${stSeq}`, stValueSRV: text }];
  });
  return Object.fromEntries(items);
}
