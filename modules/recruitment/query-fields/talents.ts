/** Fields of the advanced query for talents: basic fields for the values of list rows, advanced ones for full records. */
import { choiceEditor, hasOrNot, type QueryField, queryFields } from "#forms";
import type { CStaffingModelMgr } from "../model-mgr.ts";
import { interviewSection } from "../sections.ts";
import {
  cityField,
  dateTimeField,
  dayField,
  departmentField,
  equalityField,
  jobPositionField,
  makeFolder,
  makePrefixedFields,
  numberField,
  siteField,
  yesNoField,
} from "./field-types.ts";
import { resume } from "./resume.ts";
import { userTableEditor } from "./user-table-editor.ts";

const userTitles = "usr.field.";
const moduleTitles = "hr_stf.user.field.se.";
const interviewPath = `Interview\\Ext.\\${interviewSection}`;

const contact = makeFolder("Contact", "#hr.stf.talent.contact.", [
  ...makePrefixedFields(userTitles, [
    ["EMail", "120400"],
    ["Mobile", "400400"],
  ]),
  makeFolder(
    "Contact\\Actual Residence",
    `${userTitles}210100.folder`,
    makePrefixedFields(userTitles, [
      ["City", "210100", cityField],
      ["Address", "210200"],
      ["ZIP", "210300"],
      ["TEL", "210400"],
    ]),
  ),
  makeFolder(
    "Contact\\Hukou",
    `${userTitles}220100.folder`,
    makePrefixedFields(userTitles, [
      ["City", "220100", cityField],
      ["Address", "210200"],
      ["Rural Residence", "220200", yesNoField],
    ]),
  ),
]);

/** Fields of interview records. They have a folder of their own, but their ids contain the path of the interview. */
const interviews = makeFolder(
  `${interviewPath}\\Interview\\Record`,
  `${moduleTitles}iv.folder`,
  [
    ...makePrefixedFields(`${moduleTitles}iv.`, [
      ["Date", "date"],
      ["JobPosting", "job_posting", equalityField],
      ["Department", "department", departmentField],
      ["Site", "site", siteField],
      ["JobPos", "job", equalityField],
      ["Suitable Jobs", "suitable_jobs"],
      ["Score", "score", numberField],
    ]),
    { id: "Hire", title: "hr_stf.user.iv.final_decision", ...yesNoField },
    { id: "WfID", title: "hr_stf.user.iv.wfid", ...equalityField },
  ].map((field) => ({ ...field, id: `Ext~~${interviewPath}\\Interview~~${field.id}` })),
);

const exams = makeFolder(
  `${interviewPath}\\Exam`,
  `${moduleTitles}ex.folder`,
  makePrefixedFields(`${moduleTitles}ex.`, [
    ["Date", "date", dayField],
    ["Subject", "subject"],
    ["Score", "score", numberField],
    ["Perfect", "perfect_score", numberField],
    ["Url", "url"],
    ["Provider", "provider", equalityField],
    ["Remarks", "remarks"],
  ]),
);

const listFields: QueryField[] = [
  { id: 0, title: 0, ...equalityField },
  { id: 8, title: 1 },
  { id: 3, title: 2, ...departmentField },
  { id: 4, title: 3, ...siteField },
  { id: 6, title: 4, ...jobPositionField },
  { id: 7, title: 5, ...numberField },
  { id: 2, title: 6, ...dateTimeField },
];

export function talentFields(managers: CStaffingModelMgr) {
  const providers = choiceEditor(() => managers.GetTalProMgr().GetCmbInfo({ bAddNone: true }));
  const interview = makeFolder(`${interviewPath}\\Interview`, "hr_stf.wfiv.Interview Info", [
    ...makePrefixedFields(moduleTitles, [
      ["Talent Provider", "talent_provider", { ...equalityField, editor: providers }],
      ["Recommender", "recommender", { ...equalityField, editor: userTableEditor }],
      ["Never hire", "never_hire", yesNoField],
      ["Reason", "reason"],
      ["Remarks", "remarks"],
    ]),
    interviews,
  ]);
  return {
    basic: queryFields("hr_stf.qtal.fields", listFields),
    advanced: queryFields("hr_stf.qtal.fields", [
      { id: "Ext~~~~Portrait", title: `${userTitles}100800`, operators: "presence", editor: hasOrNot },
      { id: "Ext~~~~Desc", title: `${userTitles}300500` },
      contact,
      resume(),
      makeFolder("Interview", "#hr.stf.talent.interview.", [interview, exams]),
    ]),
  };
}
