/*
 * Builds the search fields of job postings and hands them, together with those of talents, to the
 * managers that own the records. Each manager gets two lists: a basic one, which for postings has
 * numeric ids and numeric titles, and an advanced one, which for postings has textual ids and
 * nested groups. The posting lists are made by functions, so they are built when `offerQueries`
 * runs and not on import. The talent lists come ready-made from `talentFields`, which needs the
 * same managers.
 */
import { lpkList } from "#client";
import {
  choiceEditor,
  dateEditor,
  dateTimeEditor,
  departmentEditor,
  jobPositionEditor,
  numberEditor,
  offerQueryFields,
  type QueryField,
  queryFields,
  siteEditor,
  titlesEditor,
  userEditor,
  yesOrNo,
} from "#forms";
import { jobGrades } from "./jobs.ts";
import type { CStaffingModelMgr } from "./model-mgr.ts";
import { talentFields } from "./talent-query-fields.ts";

/**
 * `as const` keeps the literal type "equality" when this is spread into a field; without it the
 * type would widen to string.
 */
const equal = { operators: "equality" } as const;
const compared = { operators: "comparison" } as const;

/** A higher grade has a smaller number. */
const grades: Partial<QueryField> = {
  // A function, so the language pack is read when the operators are asked for and not while the
  // module loads.
  operators: () => {
    const titles = lpkList("hr_cmn.qjob.grade_oper", 6);
    // Position in the array is the place of the title, the value is the operator code sent with
    // it. The third title (index 2) gets code 4 and the fifth (index 4) gets code 2, so the pairs
    // 2, 3 and 4, 5 trade places. All six titles must exist, or reading `[1]` throws.
    return [0, 1, 4, 5, 2, 3].map((code, index) => [titles[index]![1], code]);
  },
  editor: choiceEditor(jobGrades),
};

/** What job postings can be searched by. */
const basic = () =>
  queryFields("hr_stf.qjp.fields", [
    { id: 0, title: 0, ...equal },
    { id: 3, title: 1, ...equal, editor: titlesEditor("hr_stf.jp.state_list", [0, 1, 2, 3]) },
    { id: 4, title: 2, operators: "membership", editor: departmentEditor },
    { id: 13, title: 3 },
    { id: 5, title: 4, ...equal, editor: siteEditor },
    { id: 14, title: 5 },
    { id: 6, title: 6, ...equal, editor: jobPositionEditor },
    { id: 10, title: 7 },
    { id: 11, title: 8 },
    { id: 12, title: 9, ...grades },
    { id: 8, title: 10, ...compared, editor: numberEditor() },
    { id: 9, title: 11, ...compared, editor: numberEditor() },
    { id: 7, title: 12, ...compared, editor: dateTimeEditor },
    { id: 2, title: 13, ...compared, editor: dateTimeEditor },
    { id: 16, title: 14, ...equal, editor: userEditor },
    { id: 17, title: 15, ...equal },
  ]);

const key = "hr_stf.qjp.field.";
/**
 * With "Others" and "Condition" the group id becomes `Ext~~JobPost\Others~~`, and the first field
 * takes its title from the singular key `hr_stf.qjp.field.Condition`. "Item" and "Desc" are the
 * same in each group, so the group id is what tells them apart.
 */
const condition = (list: string, item: string): QueryField => ({
  id: `Ext~~JobPost\\${list}~~`,
  title: `${key}${list}`,
  fields: [
    { id: "Item", title: `${key}${item}` },
    { id: "Desc", title: `${key}Desc` },
  ],
});

/**
 * Titles are complete text keys here, not indexes as in `basic`. The salary fields carry full ids
 * under `JobPost`, which differs from the `JobPostSalary` path of their group.
 */
const advanced = () =>
  queryFields(key, [
    { id: "Ext~~JobPost\\JD~~Desc", title: `${key}Job Desc` },
    condition("Responsibilities", "Responsibility"),
    condition("Qualifications", "Qualification"),
    condition("Others", "Condition"),
    {
      id: "Ext~~JobPostSalary~~",
      title: `${key}Salary`,
      fields: [
        { id: "Ext~~JobPost~~C&B", title: `${key}C&B` },
        { id: "Ext~~JobPost~~Contact", title: `${key}Contact` },
        { id: "Ext~~JobPost~~Remarks", title: `${key}Remarks` },
      ],
    },
    {
      id: "Ext~~Candidates~~",
      title: `${key}Candidates`,
      fields: [
        { id: "Name", title: `${key}Name` },
        {
          id: "CandiState",
          title: `${key}Status`,
          ...compared,
          editor: titlesEditor("hr_stf.jp.candi_state_list", [0, 1, 2, 3, 4]),
        },
        { id: "Date", title: `${key}Interview Date`, ...compared, editor: dateEditor },
        { id: "Score", title: `${key}Interview Score`, ...compared, editor: numberEditor() },
        { id: "Hire", title: `${key}Interview Decision`, ...equal, editor: yesOrNo },
        { id: "WfID", title: `${key}Interview Process`, ...equal },
      ],
    },
  ]);

export function offerQueries(managers: CStaffingModelMgr): void {
  offerQueryFields(managers.GetJobPostingMgr(), basic(), advanced());
  // The renaming matters: constants called `basic` and `advanced` in this scope would hide the
  // module's functions, and the calls above would throw because the constants are not yet
  // initialised.
  const { basic: basicTalents, advanced: advancedTalents } = talentFields(managers);
  offerQueryFields(managers.GetTalentMgr(), basicTalents, advancedTalents);
}
