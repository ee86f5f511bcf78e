/** Fields of the advanced query for talents: basic fields for the values of list rows, advanced ones for full records. */
import { choiceEditor, hasOrNot, type QueryField, queryFields } from "#forms";
import type { CStaffingModelMgr } from "../model-mgr.ts";
import { interviewSectionPath } from "../sections.ts";
import {
  cityField,
  dateTimeField,
  dayField,
  departmentField,
  equalityField,
  jobPositionField,
  makeFieldFolder,
  makePrefixedFields,
  numberField,
  siteField,
  yesNoField,
} from "./field-types.ts";
import { makeResumeFolder } from "./resume.ts";
import { userTableEditor } from "./user-table-editor.ts";

const userTitlePrefix = "usr.field.";
const moduleTitlePrefix = "hr_stf.user.field.se.";
const interviewPath = `Interview\\Ext.\\${interviewSectionPath}`;

const contactFolder = makeFieldFolder("Contact", "#hr.stf.talent.contact.", [
  ...makePrefixedFields(userTitlePrefix, [
    ["EMail", "120400"],
    ["Mobile", "400400"],
  ]),
  makeFieldFolder(
    "Contact\\Actual Residence",
    `${userTitlePrefix}210100.folder`,
    makePrefixedFields(userTitlePrefix, [
      ["City", "210100", cityField],
      ["Address", "210200"],
      ["ZIP", "210300"],
      ["TEL", "210400"],
    ]),
  ),
  makeFieldFolder(
    "Contact\\Hukou",
    `${userTitlePrefix}220100.folder`,
    makePrefixedFields(userTitlePrefix, [
      ["City", "220100", cityField],
      ["Address", "210200"],
      ["Rural Residence", "220200", yesNoField],
    ]),
  ),
]);

/** Fields of interview records. They have a folder of their own, but their ids contain the path of the interview. */
const interviewRecordsFolder = makeFieldFolder(
  `${interviewPath}\\Interview\\Record`,
  `${moduleTitlePrefix}iv.folder`,
  [
    ...makePrefixedFields(`${moduleTitlePrefix}iv.`, [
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

const examsFolder = makeFieldFolder(
  `${interviewPath}\\Exam`,
  `${moduleTitlePrefix}ex.folder`,
  makePrefixedFields(`${moduleTitlePrefix}ex.`, [
    ["Date", "date", dayField],
    ["Subject", "subject"],
    ["Score", "score", numberField],
    ["Perfect", "perfect_score", numberField],
    ["Url", "url"],
    ["Provider", "provider", equalityField],
    ["Remarks", "remarks"],
  ]),
);

const basicTalentFields: QueryField[] = [
  { id: 0, title: 0, ...equalityField },
  { id: 8, title: 1 },
  { id: 3, title: 2, ...departmentField },
  { id: 4, title: 3, ...siteField },
  { id: 6, title: 4, ...jobPositionField },
  { id: 7, title: 5, ...numberField },
  { id: 2, title: 6, ...dateTimeField },
];

export function makeTalentFields(recruitmentModel: CStaffingModelMgr) {
  const talentProviderEditor = choiceEditor(() => recruitmentModel.GetTalProMgr().GetCmbInfo({ bAddNone: true }));
  const interviewFolder = makeFieldFolder(`${interviewPath}\\Interview`, "hr_stf.wfiv.Interview Info", [
    ...makePrefixedFields(moduleTitlePrefix, [
      ["Talent Provider", "talent_provider", { ...equalityField, editor: talentProviderEditor }],
      ["Recommender", "recommender", { ...equalityField, editor: userTableEditor }],
      ["Never hire", "never_hire", yesNoField],
      ["Reason", "reason"],
      ["Remarks", "remarks"],
    ]),
    interviewRecordsFolder,
  ]);
  return {
    basic: queryFields("hr_stf.qtal.fields", basicTalentFields),
    advanced: queryFields("hr_stf.qtal.fields", [
      { id: "Ext~~~~Portrait", title: `${userTitlePrefix}100800`, operators: "presence", editor: hasOrNot },
      { id: "Ext~~~~Desc", title: `${userTitlePrefix}300500` },
      contactFolder,
      makeResumeFolder(),
      makeFieldFolder("Interview", "#hr.stf.talent.interview.", [interviewFolder, examsFolder]),
    ]),
  };
}
