/** Fields of the advanced query for job postings. */
import { lpkList } from "#client";
import { choiceEditor, type QueryField, queryFields, userEditor } from "#forms";
import { listJobGrades } from "../jobs.ts";
import {
  comparisonField,
  dateTimeField,
  dayField,
  departmentField,
  equalityField,
  jobPositionField,
  makeIndexedTitlesEditor,
  numberField,
  siteField,
  yesNoField,
} from "./field-types.ts";

/** A higher grade has a smaller number, so "higher" and "lower" are swapped. */
const jobGradeField: Partial<QueryField> = {
  operators: () => {
    const titles = lpkList("hr_cmn.qjob.grade_oper", 6);
    return [0, 1, 4, 5, 2, 3].map((code, index) => [titles[index]![1], code]);
  },
  editor: choiceEditor(listJobGrades),
};

const makeBasicPostingFields = () =>
  queryFields("hr_stf.qjp.fields", [
    { id: 0, title: 0, ...equalityField },
    { id: 3, title: 1, ...equalityField, editor: makeIndexedTitlesEditor("hr_stf.jp.state_list", 4) },
    { id: 4, title: 2, ...departmentField },
    { id: 13, title: 3 },
    { id: 5, title: 4, ...siteField },
    { id: 14, title: 5 },
    { id: 6, title: 6, ...jobPositionField },
    { id: 10, title: 7 },
    { id: 11, title: 8 },
    { id: 12, title: 9, ...jobGradeField },
    { id: 8, title: 10, ...numberField },
    { id: 9, title: 11, ...numberField },
    { id: 7, title: 12, ...dateTimeField },
    { id: 2, title: 13, ...dateTimeField },
    { id: 16, title: 14, ...equalityField, editor: userEditor },
    { id: 17, title: 15, ...equalityField },
  ]);

const titlePrefix = "hr_stf.qjp.field.";
const makeRequirementFolder = (list: string, item: string): QueryField => ({
  id: `Ext~~JobPost\\${list}~~`,
  title: `${titlePrefix}${list}`,
  fields: [
    { id: "Item", title: `${titlePrefix}${item}` },
    { id: "Desc", title: `${titlePrefix}Desc` },
  ],
});

const makeAdvancedPostingFields = () =>
  queryFields(titlePrefix, [
    { id: "Ext~~JobPost\\JD~~Desc", title: `${titlePrefix}Job Desc` },
    makeRequirementFolder("Responsibilities", "Responsibility"),
    makeRequirementFolder("Qualifications", "Qualification"),
    makeRequirementFolder("Others", "Condition"),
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
          ...comparisonField,
          editor: makeIndexedTitlesEditor("hr_stf.jp.candi_state_list", 5),
        },
        { id: "Date", title: `${titlePrefix}Interview Date`, ...dayField },
        { id: "Score", title: `${titlePrefix}Interview Score`, ...numberField },
        { id: "Hire", title: `${titlePrefix}Interview Decision`, ...yesNoField },
        { id: "WfID", title: `${titlePrefix}Interview Process`, ...equalityField },
      ],
    },
  ]);

export const makePostingFields = () => ({ basic: makeBasicPostingFields(), advanced: makeAdvancedPostingFields() });
