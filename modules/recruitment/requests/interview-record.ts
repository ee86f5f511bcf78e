/** The interviewer's record: method, scores, suggestion, and other suitable jobs. */
import { joinList, lpk } from "#client";
import {
  alwaysPresent,
  choice,
  date,
  type Field,
  type FieldsOf,
  type Form,
  type FormContext,
  fieldSet,
  jobPositionField,
  number,
  textArea,
  textBox,
} from "#forms";
import { type CConfig, roundDecimals, texts } from "#records";
import { jobTitleOf } from "../jobs.ts";

const recordSectionName = "Interview Record";
const scoringItemsKey = "Scoring Items";

/** Finds the record's subkey in a step's form. Its name may have a prefix: "First Interview Record". */
function findInterviewRecord(form: CConfig | undefined): CConfig | null {
  const sectionNames = form?.listSubkeyNames(false) ?? [];
  const name =
    sectionNames.find((one) => one === recordSectionName) ??
    sectionNames.find((one) => one.includes(recordSectionName));
  return form && name !== undefined ? form.ObtainSubkey(name) : null;
}

/** Returns a function that makes a choice for each value. The language pack has their titles in the same order. */
const defineChoices = (key: string, values: readonly number[]) => () =>
  values.map((value, index) => ({ value, text: lpk(key, null, index) }));
const makeMethodChoices = defineChoices("hr_stf.wfiv.record.method", [5, 4, 3, 2, 1, 0]);
const makeSuggestionChoices = defineChoices("hr_stf.wfiv.record.suggestion", [0, 1, 2, 3, 4]);
const makeScoreChoices = defineChoices("hr_stf.wfiv.record.score", [0, 5, 4, 3, 2, 1]);

/** The titles of the scoring items, from the scheme's options. If these have none: from the saved record. */
function listScoringItems(context?: FormContext): string[] {
  const schemeScoringItems = context ? texts.readAt(context.options, "", scoringItemsKey).filter(Boolean) : [];
  if (schemeScoringItems.length > 0) return schemeScoringItems;
  const savedScoringItems = findInterviewRecord(context?.trees.at(-1))?.getSubkeyOrEmpty(scoringItemsKey);
  return savedScoringItems?.listValueNames(false).map(({ stValue }) => stValue) ?? [];
}

const jobTitlesOf = (jobs: string): string => joinList(jobs.split(",").filter(Boolean).map(jobTitleOf));

const isScoringItem = (key: string): boolean => key.startsWith(`${scoringItemsKey}\\`);

export function makeInterviewRecordSection(context?: FormContext) {
  // number of this record in titles and names: steps without an interview record don't count
  const recordNumber = context?.trees.filter((tree) => findInterviewRecord(tree) !== null).length ?? 0;
  const makeNumberedFieldName = (name: string): string => `${recordSectionName}${recordNumber}_${name}`;
  const isEditable = context?.editable === true;
  const scoringOptions = { with: scoringItemsKey, group: "hr_stf.wfiv.Scoring items" };
  const scoringFields = listScoringItems(context).map((item) => {
    const scoreFieldOptions = {
      ...scoringOptions,
      required: true,
      choices: makeScoreChoices,
      start: () => (context?.isNew ? null : 0),
    };
    return [
      `${scoringItemsKey}\\${item}`,
      choice("dword", `${item}:`, { ...scoreFieldOptions, name: makeNumberedFieldName(`${scoringItemsKey}_${item}`) }),
    ] as const;
  });
  const fields = {
    Date: alwaysPresent(date("hr_stf.wfiv.Date:", { name: makeNumberedFieldName("Date") })),
    Method: alwaysPresent(
      choice("dword", "hr_stf.wfiv.Method:", {
        required: true,
        start: () => 5,
        choices: makeMethodChoices,
        name: makeNumberedFieldName("Method"),
      }),
    ),
    Suggestion: alwaysPresent(
      choice("dword", "hr_stf.wfiv.Suggestion:", {
        required: true,
        start: () => 1,
        choices: makeSuggestionChoices,
        name: makeNumberedFieldName("Suggestion"),
      }),
    ),
    "!Suitable Job": jobPositionField("hr_stf.wfiv.Other suitable jobs:", {
      saved: false,
      savedText: false,
      hidden: !isEditable,
      name: makeNumberedFieldName("Suitable Jobs"),
    }),
    "Suitable Jobs": alwaysPresent(
      textBox("hr_stf.wfiv.Other suitable jobs:", {
        readOnly: true,
        hidden: isEditable,
        show: jobTitlesOf,
        name: "nameSuitableJobsSaveRawValue",
      }),
    ),
    Remarks: alwaysPresent(
      textArea("hr_stf.wfiv.Remarks:", { required: true, name: makeNumberedFieldName("Remarks") }),
    ),
    ...(Object.fromEntries(scoringFields) as object),
    Score: number("double", "hr_stf.wfiv.Score:", {
      ...scoringOptions,
      readOnly: true,
      start: () => 0,
      name: makeNumberedFieldName("Score"),
    }),
  };
  const title = lpk("hr_stf.wfiv.Interview Record {X}", { X: recordNumber });
  return {
    ...fieldSet(title, fields),
    keepsOthers: true,
    from: ({ trees }: FormContext) => findInterviewRecord(trees.at(-1)),
  };
}

type InterviewRecordFields = FieldsOf<ReturnType<typeof makeInterviewRecordSection>["fields"]>;

/** Returns the average of the scores. The score 0 means "unknown" and is ignored. */
function averageScoreOf(scoreFields: readonly Field[]): number {
  const knownScores = scoreFields.map(({ value }) => Number(value)).filter((value) => value !== 0);
  return knownScores.length === 0
    ? 0
    : roundDecimals(knownScores.reduce((sum, value) => sum + value, 0) / knownScores.length);
}

export function connectInterviewRecordFields({ on }: Pick<Form, "on">, record: InterviewRecordFields): void {
  const { "!Suitable Job": job, "Suitable Jobs": jobs, Score } = record;
  // each choice is added to the list; the picker shows the whole list as its text
  job.text = jobs.text;
  on([job], () => {
    if (job.value) jobs.value = [jobs.value, job.value].filter(Boolean).join(",");
    job.value = null;
    job.text = jobs.text;
  });
  const scoreFields = Object.entries(record).flatMap(([key, field]) => (isScoringItem(key) ? [field as Field] : []));
  on(scoreFields, () => {
    Score.value = averageScoreOf(scoreFields);
  });
}
