/** Fields of the advanced query for job postings. */
import { lpkList } from "#client";
import { choiceEditor, defineQueryFields, type QueryField, userChoiceEditor } from "#forms";
import { listJobGrades } from "../jobs.ts";
import {
  comparisonFieldOptions,
  dateTimeQueryField,
  dayQueryField,
  departmentQueryField,
  equalityFieldOptions,
  jobPositionQueryField,
  makeNumberedChoicesEditor,
  numberQueryField,
  siteQueryField,
  yesNoQueryField,
} from "./field-types.ts";

/** A higher grade has a smaller number, so "higher" and "lower" are swapped. */
const jobGradeQueryField: Partial<QueryField> = {
  // Evaluated on demand, so the titles come from the language pack at the time of the call, not at
  // import.
  operators: () => {
    const titles = lpkList("hr_cmn.qjob.grade_oper", 6);
    // Pairs each title with the code at the same index: indexes 0 and 1 keep their codes, index 2
    // yields 4, 3 yields 5, 4 yields 2 and 5 yields 3. The `!` silences the compiler only, so a
    // list with fewer than six titles would throw here.
    return [0, 1, 4, 5, 2, 3].map((code, index) => [titles[index]![1], code]);
  },
  editor: choiceEditor(listJobGrades),
};

/**
 * `title` counts up from 0 to 15 in display order, while `id` is independent of it: the field with
 * id 2 has title 13. When inserting a field, shift the titles together with the text list, but
 * leave the ids alone. The count 4 for the state list gives the values 0 to 3.
 */
const makeBasicPostingFields = () =>
  defineQueryFields("hr_stf.qjp.fields", [
    { id: 0, title: 0, ...equalityFieldOptions },
    { id: 3, title: 1, ...equalityFieldOptions, editor: makeNumberedChoicesEditor("hr_stf.jp.state_list", 4) },
    { id: 4, title: 2, ...departmentQueryField },
    { id: 13, title: 3 },
    { id: 5, title: 4, ...siteQueryField },
    { id: 14, title: 5 },
    { id: 6, title: 6, ...jobPositionQueryField },
    { id: 10, title: 7 },
    { id: 11, title: 8 },
    { id: 12, title: 9, ...jobGradeQueryField },
    { id: 8, title: 10, ...numberQueryField },
    { id: 9, title: 11, ...numberQueryField },
    { id: 7, title: 12, ...dateTimeQueryField },
    { id: 2, title: 13, ...dateTimeQueryField },
    { id: 16, title: 14, ...equalityFieldOptions, editor: userChoiceEditor },
    { id: 17, title: 15, ...equalityFieldOptions },
  ]);

/**
 * Ends in a dot because the names are appended directly: "Salary" becomes
 * `hr_stf.qjp.field.Salary`.
 */
const titlePrefix = "hr_stf.qjp.field.";
/**
 * `list` goes into both the id and the group title, so it must match the path and a text key at
 * once; `item` affects just the title of the "Item" field. The doubled backslash is an escape for
 * one: "Qualifications" gives `Ext~~JobPost\Qualifications~~`.
 */
const makeRequirementFieldGroup = (list: string, item: string): QueryField => ({
  id: `Ext~~JobPost\\${list}~~`,
  title: `${titlePrefix}${list}`,
  fields: [
    { id: "Item", title: `${titlePrefix}${item}` },
    { id: "Desc", title: `${titlePrefix}Desc` },
  ],
});

/**
 * Field ids inside a group are mostly short names, but those under Salary are full ids with the
 * path `JobPost`, so they do not follow from the id of their group. Keep them whole when moving
 * fields between groups. The candidate status count 5 gives the values 0 to 4.
 */
const makeAdvancedPostingFields = () =>
  defineQueryFields(titlePrefix, [
    { id: "Ext~~JobPost\\JD~~Desc", title: `${titlePrefix}Job Desc` },
    makeRequirementFieldGroup("Responsibilities", "Responsibility"),
    makeRequirementFieldGroup("Qualifications", "Qualification"),
    makeRequirementFieldGroup("Others", "Condition"),
    {
      id: "Ext~~JobPostSalary~~",
      title: `${titlePrefix}Salary`,
      fields: [
        { id: "Ext~~JobPost~~C&B", title: `${titlePrefix}C&B` },
        { id: "Ext~~JobPost~~Contact", title: `${titlePrefix}Contact` },
        { id: "Ext~~JobPost~~Remarks", title: `${titlePrefix}Remarks` },
      ],
    },
    {
      id: "Ext~~Candidates~~",
      title: `${titlePrefix}Candidates`,
      fields: [
        { id: "Name", title: `${titlePrefix}Name` },
        {
          id: "CandiState",
          title: `${titlePrefix}Status`,
          ...comparisonFieldOptions,
          editor: makeNumberedChoicesEditor("hr_stf.jp.candi_state_list", 5),
        },
        { id: "Date", title: `${titlePrefix}Interview Date`, ...dayQueryField },
        { id: "Score", title: `${titlePrefix}Interview Score`, ...numberQueryField },
        { id: "Hire", title: `${titlePrefix}Interview Decision`, ...yesNoQueryField },
        { id: "WfID", title: `${titlePrefix}Interview Process`, ...equalityFieldOptions },
      ],
    },
  ]);

/**
 * Builds both lists anew on each call, so callers do not share the arrays made here; the option
 * objects spread into the fields, and their editors, are still shared.
 */
export const makePostingFields = () => ({ basic: makeBasicPostingFields(), advanced: makeAdvancedPostingFields() });
