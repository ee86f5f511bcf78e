/** Fields of the advanced query for talents: basic fields for the values of list rows, advanced ones for full records. */
import { choiceEditor, defineQueryFields, hasOrNotEditor, type QueryField } from "#forms";
import type { CStaffingModelMgr } from "../model-mgr.ts";
import { interviewSectionPath } from "../sections.ts";
import {
  cityQueryField,
  dateTimeQueryField,
  dayQueryField,
  departmentQueryField,
  equalityFieldOptions,
  jobPositionQueryField,
  makePrefixedFields,
  makeQueryFieldGroup,
  numberQueryField,
  siteQueryField,
  yesNoQueryField,
} from "./field-types.ts";
import { makeResumeFieldGroup } from "./resume.ts";
import { userChoiceEditor } from "./user-table-editor.ts";

const userFieldTextKeyPrefix = "usr.field.";
/**
 * Subgroups add their own part, `iv.` for interview records and `ex.` for exams, before the name
 * of the field.
 */
const recruitmentTextKeyPrefix = "hr_stf.user.field.se.";
/**
 * Common stem of the interview, record and exam paths. It has no trailing backslash, so each use
 * adds its own before the next name.
 */
const interviewPath = `Interview\\Ext.\\${interviewSectionPath}`;

/**
 * Both residences have a "City" and an "Address", told apart by the path in the group id. The two
 * addresses even share the title key `usr.field.210200`, while the cities have separate ones. The
 * group depends on no manager and is built once at import.
 */
const contactFieldGroup = makeQueryFieldGroup("Contact", "#hr.stf.talent.contact.", [
  ...makePrefixedFields(userFieldTextKeyPrefix, [
    ["EMail", "120400"],
    ["Mobile", "400400"],
  ]),
  makeQueryFieldGroup(
    "Contact\\Actual Residence",
    `${userFieldTextKeyPrefix}210100.folder`,
    makePrefixedFields(userFieldTextKeyPrefix, [
      ["City", "210100", cityQueryField],
      ["Address", "210200"],
      ["ZIP", "210300"],
      ["TEL", "210400"],
    ]),
  ),
  makeQueryFieldGroup(
    "Contact\\Hukou",
    `${userFieldTextKeyPrefix}220100.folder`,
    makePrefixedFields(userFieldTextKeyPrefix, [
      ["City", "220100", cityQueryField],
      ["Address", "210200"],
      ["Rural Residence", "220200", yesNoQueryField],
    ]),
  ),
]);

/** Fields of interview records. They have a group of their own, but their ids contain the path of the interview. */
const interviewRecordFieldGroup = makeQueryFieldGroup(
  `${interviewPath}\\Interview\\Record`,
  `${recruitmentTextKeyPrefix}iv.folder`,
  [
    ...makePrefixedFields(`${recruitmentTextKeyPrefix}iv.`, [
      ["Date", "date"],
      ["JobPosting", "job_posting", equalityFieldOptions],
      ["Department", "department", departmentQueryField],
      ["Site", "site", siteQueryField],
      ["JobPos", "job", equalityFieldOptions],
      ["Suitable Jobs", "suitable_jobs"],
      ["Score", "score", numberQueryField],
    ]),
    { id: "Hire", title: "hr_stf.user.iv.final_decision", ...yesNoQueryField },
    { id: "WfID", title: "hr_stf.user.iv.wfid", ...equalityFieldOptions },
  ].map((field) => ({ ...field, id: `Ext~~${interviewPath}\\Interview~~${field.id}` })),
);

/**
 * Field ids stay short here, unlike those of the interview records, which are rewritten to full
 * ids because their group has a different path.
 */
const examFieldGroup = makeQueryFieldGroup(
  `${interviewPath}\\Exam`,
  `${recruitmentTextKeyPrefix}ex.folder`,
  makePrefixedFields(`${recruitmentTextKeyPrefix}ex.`, [
    ["Date", "date", dayQueryField],
    ["Subject", "subject"],
    ["Score", "score", numberQueryField],
    ["Perfect", "perfect_score", numberQueryField],
    ["Url", "url"],
    ["Provider", "provider", equalityFieldOptions],
    ["Remarks", "remarks"],
  ]),
);

/**
 * Order follows `title`, which runs from 0 to 6 as an index into the text list; `id` is a separate
 * number, so the second field has title 1 but id 8. Keep an id with its field when reordering.
 */
const basicTalentFields: QueryField[] = [
  { id: 0, title: 0, ...equalityFieldOptions },
  { id: 8, title: 1 },
  { id: 3, title: 2, ...departmentQueryField },
  { id: 4, title: 3, ...siteQueryField },
  { id: 6, title: 4, ...jobPositionQueryField },
  { id: 7, title: 5, ...numberQueryField },
  { id: 2, title: 6, ...dateTimeQueryField },
];

/**
 * Makes both field lists for one staffing model. The provider and interview groups are built anew
 * because their editor needs that model; contact, record and exam groups are module constants and
 * are shared between calls.
 */
export function makeTalentFields(recruitmentModel: CStaffingModelMgr) {
  // The provider manager is looked up inside the arrow function, so neither it nor its list is
  // touched until the editor asks for choices.
  const talentProviderEditor = choiceEditor(() =>
    recruitmentModel.getTalentProviderMgr().listProviderChoices({ bAddNone: true }),
  );
  // The id of this group, `Ext~~` plus the path plus `\Interview~~`, is exactly the prefix that
  // the record fields carry in their own ids. Change the path in both places, or the record fields
  // will point elsewhere than the fields beside them.
  const interviewFieldGroup = makeQueryFieldGroup(`${interviewPath}\\Interview`, "hr_stf.wfiv.Interview Info", [
    ...makePrefixedFields(recruitmentTextKeyPrefix, [
      ["Talent Provider", "talent_provider", { ...equalityFieldOptions, editor: talentProviderEditor }],
      ["Recommender", "recommender", { ...equalityFieldOptions, editor: userChoiceEditor }],
      ["Never hire", "never_hire", yesNoQueryField],
      ["Reason", "reason"],
      ["Remarks", "remarks"],
    ]),
    interviewRecordFieldGroup,
  ]);
  // Both lists pass the same text key, but basic titles are indexes and advanced ones are complete
  // keys. The first two advanced ids have nothing between the pairs of tildes, so their path is
  // empty. Building the resume group calls `models()`, so this must not run before the client's
  // models are available.
  return {
    basic: defineQueryFields("hr_stf.qtal.fields", basicTalentFields),
    advanced: defineQueryFields("hr_stf.qtal.fields", [
      {
        id: "Ext~~~~Portrait",
        title: `${userFieldTextKeyPrefix}100800`,
        operators: "presence",
        editor: hasOrNotEditor,
      },
      { id: "Ext~~~~Desc", title: `${userFieldTextKeyPrefix}300500` },
      contactFieldGroup,
      makeResumeFieldGroup(),
      makeQueryFieldGroup("Interview", "#hr.stf.talent.interview.", [interviewFieldGroup, examFieldGroup]),
    ]),
  };
}
