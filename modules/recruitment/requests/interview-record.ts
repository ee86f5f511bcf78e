/** What an interviewer writes down: how it went, scores, and other jobs that would suit. */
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
import { jobTitle } from "../jobs.ts";

const section = "Interview Record";
const items = "Scoring Items";

/** A step's form may call its record something longer. */
function recordIn(form: CConfig | undefined): CConfig | null {
  const names = form?.GetAllSubkeys(false) ?? [];
  const name = names.find((one) => one === section) ?? names.find((one) => one.includes(section));
  return form && name !== undefined ? form.ObtainSubkey(name) : null;
}

/** The titles stand in the order in which they are offered. */
const choicesOf = (key: string, values: readonly number[]) => () =>
  values.map((value, index) => ({ value, text: lpk(key, null, index) }));
const methods = choicesOf("hr_stf.wfiv.record.method", [5, 4, 3, 2, 1, 0]);
const suggestions = choicesOf("hr_stf.wfiv.record.suggestion", [0, 1, 2, 3, 4]);
const scores = choicesOf("hr_stf.wfiv.record.score", [0, 5, 4, 3, 2, 1]);

/** The company's scheme says what is scored; without one, the record does. */
function itemsOf(at?: FormContext): string[] {
  const offered = at?.options.ReadVStr("", items).filter(Boolean) ?? [];
  if (offered.length > 0) return offered;
  const stored = recordIn(at?.trees.at(-1))?.ObtainSubkeyIfExist(items);
  return stored?.GetAllValues(false).map(({ stValue }) => stValue) ?? [];
}

const titlesOf = (jobs: string): string => jobs.split(",").filter(Boolean).map(jobTitle).join(",");

const isItem = (key: string): boolean => key.startsWith(`${items}\\`);

export function interviewRecord(at?: FormContext) {
  // the records are counted, not the steps
  const count = at?.trees.filter((tree) => recordIn(tree) !== null).length ?? 0;
  const named = (name: string) => ({ name: `${section}${count}_${name}` });
  const isEdited = at?.editable === true;
  const scoring = { with: items, group: "hr_stf.wfiv.Scoring items" };
  const scored = itemsOf(at).map((item) => {
    const o = { ...scoring, required: true, choices: scores, start: () => (at?.isNew ? null : 0) };
    return [`${items}\\${item}`, choice("dword", `${item}:`, { ...o, ...named(`${items}_${item}`) })] as const;
  });
  const fields = {
    Date: alwaysPresent(date("hr_stf.wfiv.Date:", named("Date"))),
    Method: alwaysPresent(
      choice("dword", "hr_stf.wfiv.Method:", { required: true, start: () => 5, choices: methods, ...named("Method") }),
    ),
    Suggestion: alwaysPresent(
      choice("dword", "hr_stf.wfiv.Suggestion:", {
        required: true,
        start: () => 1,
        choices: suggestions,
        ...named("Suggestion"),
      }),
    ),
    "!Suitable Job": jobPosition("hr_stf.wfiv.Other suitable jobs:", {
      saved: false,
      savedText: false,
      hidden: !isEdited,
      ...named("Suitable Jobs"),
    }),
    "Suitable Jobs": alwaysPresent(
      textBox("hr_stf.wfiv.Other suitable jobs:", {
        readOnly: true,
        hidden: isEdited,
        show: titlesOf,
        name: "nameSuitableJobsSaveRawValue",
      }),
    ),
    Remarks: alwaysPresent(textArea("hr_stf.wfiv.Remarks:", { required: true, ...named("Remarks") })),
    ...(Object.fromEntries(scored) as object),
    Score: number("double", "hr_stf.wfiv.Score:", { ...scoring, readOnly: true, start: () => 0, ...named("Score") }),
  };
  const title = lpk("hr_stf.wfiv.Interview Record {X}", { X: count });
  return { ...fieldSet(title, fields), keepsOthers: true, from: ({ trees }: FormContext) => recordIn(trees.at(-1)) };
}

type Record = FieldsOf<ReturnType<typeof interviewRecord>["fields"]>;

/** Unknown scores don't count. */
function averageOf(scored: readonly Field[]): number {
  const known = scored.map(({ value }) => Number(value)).filter((value) => value !== 0);
  return known.length === 0 ? 0 : ToFixed(known.reduce((sum, value) => sum + value, 0) / known.length);
}

export function followRecord({ on }: Pick<Form, "on">, record: Record): void {
  const { "!Suitable Job": job, "Suitable Jobs": jobs, Score } = record;
  // each choice is one more; the box shows them all
  job.text = jobs.text;
  on([job], () => {
    if (job.value) jobs.value = [jobs.value, job.value].filter(Boolean).join(",");
    job.value = null;
    job.text = jobs.text;
  });
  const scored = Object.entries(record).flatMap(([key, field]) => (isItem(key) ? [field as Field] : []));
  on(scored, () => {
    Score.value = averageOf(scored);
  });
}
