/** The interviewer's record: method, scores, suggestion, and other suitable jobs. */
import { lpk } from "#client";
import {
  alwaysPresent,
  choice,
  date,
  type Field,
  type FieldsOf,
  type Form,
  type FormContext,
  fieldSet,
  jobPosition,
  number,
  textArea,
  textBox,
} from "#forms";
import { type CConfig, ToFixed } from "#records";
import { jobTitleOf } from "../jobs.ts";

const recordSection = "Interview Record";
const itemsKey = "Scoring Items";

/** Finds the record's subkey in a step's form. Its name may have a prefix: "First Interview Record". */
function findRecord(form: CConfig | undefined): CConfig | null {
  const names = form?.GetAllSubkeys(false) ?? [];
  const name = names.find((one) => one === recordSection) ?? names.find((one) => one.includes(recordSection));
  return form && name !== undefined ? form.ObtainSubkey(name) : null;
}

/** Returns a choice for each value. The language pack has their titles in the same order. */
const choicesOf = (key: string, values: readonly number[]) => () =>
  values.map((value, index) => ({ value, text: lpk(key, null, index) }));
const methods = choicesOf("hr_stf.wfiv.record.method", [5, 4, 3, 2, 1, 0]);
const suggestions = choicesOf("hr_stf.wfiv.record.suggestion", [0, 1, 2, 3, 4]);
const scores = choicesOf("hr_stf.wfiv.record.score", [0, 5, 4, 3, 2, 1]);

/** The titles of the scoring items, from the scheme's options. If these have none: from the saved record. */
function scoringItems(context?: FormContext): string[] {
  const offered = context?.options.ReadVStr("", itemsKey).filter(Boolean) ?? [];
  if (offered.length > 0) return offered;
  const stored = findRecord(context?.trees.at(-1))?.ObtainSubkeyIfExist(itemsKey);
  return stored?.GetAllValues(false).map(({ stValue }) => stValue) ?? [];
}

const titlesOf = (jobs: string): string => jobs.split(",").filter(Boolean).map(jobTitleOf).join(",");

const isScoringItem = (key: string): boolean => key.startsWith(`${itemsKey}\\`);

export function interviewRecord(context?: FormContext) {
  // number of this record in titles and names: steps without an interview record don't count
  const count = context?.trees.filter((tree) => findRecord(tree) !== null).length ?? 0;
  const withName = (name: string) => ({ name: `${recordSection}${count}_${name}` });
  const isEdited = context?.editable === true;
  const scoring = { with: itemsKey, group: "hr_stf.wfiv.Scoring items" };
  const scored = scoringItems(context).map((item) => {
    const options = { ...scoring, required: true, choices: scores, start: () => (context?.isNew ? null : 0) };
    return [
      `${itemsKey}\\${item}`,
      choice("dword", `${item}:`, { ...options, ...withName(`${itemsKey}_${item}`) }),
    ] as const;
  });
  const fields = {
    Date: alwaysPresent(date("hr_stf.wfiv.Date:", withName("Date"))),
    Method: alwaysPresent(
      choice("dword", "hr_stf.wfiv.Method:", {
        required: true,
        start: () => 5,
        choices: methods,
        ...withName("Method"),
      }),
    ),
    Suggestion: alwaysPresent(
      choice("dword", "hr_stf.wfiv.Suggestion:", {
        required: true,
        start: () => 1,
        choices: suggestions,
        ...withName("Suggestion"),
      }),
    ),
    "!Suitable Job": jobPosition("hr_stf.wfiv.Other suitable jobs:", {
      saved: false,
      savedText: false,
      hidden: !isEdited,
      ...withName("Suitable Jobs"),
    }),
    "Suitable Jobs": alwaysPresent(
      textBox("hr_stf.wfiv.Other suitable jobs:", {
        readOnly: true,
        hidden: isEdited,
        show: titlesOf,
        name: "nameSuitableJobsSaveRawValue",
      }),
    ),
    Remarks: alwaysPresent(textArea("hr_stf.wfiv.Remarks:", { required: true, ...withName("Remarks") })),
    ...(Object.fromEntries(scored) as object),
    Score: number("double", "hr_stf.wfiv.Score:", { ...scoring, readOnly: true, start: () => 0, ...withName("Score") }),
  };
  const title = lpk("hr_stf.wfiv.Interview Record {X}", { X: count });
  return { ...fieldSet(title, fields), keepsOthers: true, from: ({ trees }: FormContext) => findRecord(trees.at(-1)) };
}

type RecordFields = FieldsOf<ReturnType<typeof interviewRecord>["fields"]>;

/** Returns the average of the scores. The score 0 means "unknown" and is ignored. */
function averageScore(scored: readonly Field[]): number {
  const known = scored.map(({ value }) => Number(value)).filter((value) => value !== 0);
  return known.length === 0 ? 0 : ToFixed(known.reduce((sum, value) => sum + value, 0) / known.length);
}

export function bindInterviewRecord({ on }: Pick<Form, "on">, record: RecordFields): void {
  const { "!Suitable Job": job, "Suitable Jobs": jobs, Score } = record;
  // each choice is added to the list; the picker shows the whole list as its text
  job.text = jobs.text;
  on([job], () => {
    if (job.value) jobs.value = [jobs.value, job.value].filter(Boolean).join(",");
    job.value = null;
    job.text = jobs.text;
  });
  const scored = Object.entries(record).flatMap(([key, field]) => (isScoringItem(key) ? [field as Field] : []));
  on(scored, () => {
    Score.value = averageScore(scored);
  });
}
