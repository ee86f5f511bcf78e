/** Fields of the advanced query for talents: basic fields for the values of list rows, advanced ones for full records. */
import { choiceEditor, hasOrNot, type QueryField, queryFields } from "#forms";
import type { CStaffingModelMgr } from "../model-mgr.ts";
import { interviewSection } from "../sections.ts";
import {
  city,
  dateTime,
  day,
  department,
  equality,
  fieldsWithPrefix,
  folder,
  jobPosition,
  number,
  site,
  yesNo,
} from "./field-types.ts";
import { resume } from "./resume.ts";
import { userTableEditor } from "./user-table-editor.ts";

const userTitles = "usr.field.";
const moduleTitles = "hr_stf.user.field.se.";
const interviewPath = `Interview\\Ext.\\${interviewSection}`;

const contact = folder("Contact", "#hr.stf.talent.contact.", [
  ...fieldsWithPrefix(userTitles, [
    ["EMail", "120400"],
    ["Mobile", "400400"],
  ]),
  folder(
    "Contact\\Actual Residence",
    `${userTitles}210100.folder`,
    fieldsWithPrefix(userTitles, [
      ["City", "210100", city],
      ["Address", "210200"],
      ["ZIP", "210300"],
      ["TEL", "210400"],
    ]),
  ),
  folder(
    "Contact\\Hukou",
    `${userTitles}220100.folder`,
    fieldsWithPrefix(userTitles, [
      ["City", "220100", city],
      ["Address", "210200"],
      ["Rural Residence", "220200", yesNo],
    ]),
  ),
]);

/** Fields of interview records. They have a folder of their own, but their ids contain the path of the interview. */
const interviews = folder(
  `${interviewPath}\\Interview\\Record`,
  `${moduleTitles}iv.folder`,
  [
    ...fieldsWithPrefix(`${moduleTitles}iv.`, [
      ["Date", "date"],
      ["JobPosting", "job_posting", equality],
      ["Department", "department", department],
      ["Site", "site", site],
      ["JobPos", "job", equality],
      ["Suitable Jobs", "suitable_jobs"],
      ["Score", "score", number],
    ]),
    { id: "Hire", title: "hr_stf.user.iv.final_decision", ...yesNo },
    { id: "WfID", title: "hr_stf.user.iv.wfid", ...equality },
  ].map((field) => ({ ...field, id: `Ext~~${interviewPath}\\Interview~~${field.id}` })),
);

const exams = folder(
  `${interviewPath}\\Exam`,
  `${moduleTitles}ex.folder`,
  fieldsWithPrefix(`${moduleTitles}ex.`, [
    ["Date", "date", day],
    ["Subject", "subject"],
    ["Score", "score", number],
    ["Perfect", "perfect_score", number],
    ["Url", "url"],
    ["Provider", "provider", equality],
    ["Remarks", "remarks"],
  ]),
);

const listFields: QueryField[] = [
  { id: 0, title: 0, ...equality },
  { id: 8, title: 1 },
  { id: 3, title: 2, ...department },
  { id: 4, title: 3, ...site },
  { id: 6, title: 4, ...jobPosition },
  { id: 7, title: 5, ...number },
  { id: 2, title: 6, ...dateTime },
];

export function talentFields(managers: CStaffingModelMgr) {
  const providers = choiceEditor(() => managers.GetTalProMgr().GetCmbInfo({ bAddNone: true }));
  const interview = folder(`${interviewPath}\\Interview`, "hr_stf.wfiv.Interview Info", [
    ...fieldsWithPrefix(moduleTitles, [
      ["Talent Provider", "talent_provider", { ...equality, editor: providers }],
      ["Recommender", "recommender", { ...equality, editor: userTableEditor }],
      ["Never hire", "never_hire", yesNo],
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
      folder("Interview", "#hr.stf.talent.interview.", [interview, exams]),
    ]),
  };
}
