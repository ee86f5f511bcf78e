/** What job postings can be searched by. */
import { lpkList } from "#client";
import { choiceEditor, type QueryField, queryFields, userEditor } from "#forms";
import { jobGrades } from "../jobs.ts";
import { compared, day, decision, department, equal, jobPosition, moment, number, site, titled } from "./kinds.ts";

/** A higher grade has a smaller number. */
const grades: Partial<QueryField> = {
  // Called when the operators are needed, which keeps the language pack out of module loading.
  operators: () => {
    const titles = lpkList("hr_cmn.qjob.grade_oper", 6);
    // The order of the codes does the reversal: the titles at 2 and 3 send 4 and 5, those at 4 and
    // 5 send 2 and 3, and the first two are unchanged. Sorting this array would undo it.
    return [0, 1, 4, 5, 2, 3].map((code, index) => [titles[index]![1], code]);
  },
  editor: choiceEditor(jobGrades),
};

/**
 * Numbers in `title` follow the order of the text list, those in `id` do not: title 1 belongs to
 * id 3 and title 12 to id 7. `grades` supplies both operators and editor, so nothing is added
 * beside it. `titled` with 4 offers the values 0 to 3.
 */
export const listedFields = () =>
  queryFields("hr_stf.qjp.fields", [
    { id: 0, title: 0, ...equal },
    { id: 3, title: 1, ...equal, editor: titled("hr_stf.jp.state_list", 4) },
    { id: 4, title: 2, ...department },
    { id: 13, title: 3 },
    { id: 5, title: 4, ...site },
    { id: 14, title: 5 },
    { id: 6, title: 6, ...jobPosition },
    { id: 10, title: 7 },
    { id: 11, title: 8 },
    { id: 12, title: 9, ...grades },
    { id: 8, title: 10, ...number },
    { id: 9, title: 11, ...number },
    { id: 7, title: 12, ...moment },
    { id: 2, title: 13, ...moment },
    { id: 16, title: 14, ...equal, editor: userEditor },
    { id: 17, title: 15, ...equal },
  ]);

const key = "hr_stf.qjp.field.";
/**
 * Takes the plural name for the path and the group title, and the singular for the title of
 * "Item". For "Responsibilities" the id is `Ext~~JobPost\Responsibilities~~`.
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
 * Unlike `listedFields`, each title is a full text key, so `key` is written into the titles as
 * well as passed on. The salary fields spell out the path `JobPost` themselves, since their group
 * is named `JobPostSalary`.
 */
export const recordFields = () =>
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
          editor: titled("hr_stf.jp.candi_state_list", 5),
        },
        { id: "Date", title: `${key}Interview Date`, ...day },
        { id: "Score", title: `${key}Interview Score`, ...number },
        { id: "Hire", title: `${key}Interview Decision`, ...decision },
        { id: "WfID", title: `${key}Interview Process`, ...equal },
      ],
    },
  ]);
