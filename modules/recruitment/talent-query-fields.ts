/** What talents can be searched by: values of the list, and all that a record holds. */
import { models } from "#client";
import {
  choiceEditor,
  cityEditor,
  dateEditor,
  dateTimeEditor,
  departmentEditor,
  hasOrNot,
  jobPositionEditor,
  numberEditor,
  type QueryField,
  queryFields,
  siteEditor,
  titlesEditor,
  userEditor,
  yesOrNo,
} from "#forms";
import type { CStaffingModelMgr } from "./model-mgr.ts";
import { interviewSection } from "./sections.ts";

/**
 * These fragments are spread into the rows below to say how a field is compared and edited. Where
 * a row adds an editor of its own, it comes after the spread, because later keys win.
 */
const equal = { operators: "equality" } as const;
const compared = { operators: "comparison" } as const;
const day = { ...compared, editor: dateEditor };
const number = { ...compared, editor: numberEditor() };
const months = { ...compared, editor: numberEditor("Months") };
const city = { operators: "membership", editor: cityEditor } as const;
const decision = { ...equal, editor: yesOrNo };

/**
 * The choices are the numbers from 0 to count - 1, so a count of 3 gives 0, 1 and 2. The count has
 * to match the number of titles under the key.
 */
const titled = (key: string, count: number) => {
  const values = Array.from({ length: count }, (_, value) => value);
  return { ...equal, editor: titlesEditor(key, values) };
};

type Kind = Omit<QueryField, "id" | "title">;
/**
 * A row without a kind yields a field with nothing but id and title. With the beginning
 * "usr.field.", the row for "EMail" becomes the title "usr.field.120400", while its id stays
 * "EMail".
 */
type Row = readonly [name: string, title: string, kind?: Kind];
/** Titles that begin alike are written without their beginning. */
const fieldsOf = (beginning: string, rows: readonly Row[]): QueryField[] =>
  rows.map(([id, title, kind]) => ({ id, title: `${beginning}${title}`, ...kind }));
/**
 * The id has the path between two pairs of tildes, and a field's name would follow the second
 * pair, as in "Ext~~~~Portrait", where the path is empty. The path is always given in full, also
 * for a folder within another one, since nothing here joins it to the outer folder's path.
 */
const folder = (path: string, title: string, fields: readonly QueryField[]): QueryField => ({
  id: `Ext~~${path}~~`,
  title,
  fields,
});

/**
 * Beginnings of titles. They only affect what is displayed; the ids that address stored values
 * come from the names and paths.
 */
const user = "usr.field.";
const common = "hr_cmn.user.field.";
const own = "hr_stf.user.field.se.";
/**
 * This path ends with a backslash, so the name of a list is appended directly. Where the path
 * below is extended, the backslash is written at that place.
 */
const background = "Resume\\Ext.\\#user.hr.edubak.\\";
const history = `Interview\\Ext.\\${interviewSection}`;

/**
 * City and Address occur in both subfolders with the same ids. Only the folder's path tells them
 * apart, so a field can't be moved to another folder without changing which value is searched.
 */
const contact = folder("Contact", "#hr.stf.talent.contact.", [
  ...fieldsOf(user, [
    ["EMail", "120400"],
    ["Mobile", "400400"],
  ]),
  folder(
    "Contact\\Actual Residence",
    `${user}210100.folder`,
    fieldsOf(user, [
      ["City", "210100", city],
      ["Address", "210200"],
      ["ZIP", "210300"],
      ["TEL", "210400"],
    ]),
  ),
  folder(
    "Contact\\Hukou",
    `${user}220100.folder`,
    fieldsOf(user, [
      ["City", "220100", city],
      ["Address", "210200"],
      ["Rural Residence", "220200", decision],
    ]),
  ),
]);

const certificates = folder(
  `${background}Vocational Certificate`,
  `${common}crt.folder`,
  fieldsOf(`${common}crt.`, [
    ["Category", "category"],
    ["Name", "name"],
    ["Number", "number"],
    ["Issuer", "issuer"],
    ["Begin date", "begin_date", day],
    ["End date", "end_date", day],
    ["Remarks", "remarks"],
  ]),
);

/**
 * The total is added outside the rows because its title has another beginning. It belongs to the
 * whole work experience, not to a single job, but is compared in months like the length of each
 * job.
 */
const workExperience = folder("Resume\\Ext.\\#user.hr.workexp.", `${common}we.folder`, [
  ...fieldsOf(`${common}we.`, [
    ["Begin date", "begin_date", day],
    ["End date", "end_date", day],
    ["Company", "organization"],
    ["Department", "dpt"],
    ["Position", "position"],
    ["Title", "title"],
    ["_LoS", "los", months],
  ]),
  { id: "_Total LoS", title: "hr_stf.qtal.Total LoS", ...months },
  { id: "Remarks", title: `${common}we.remarks` },
]);

/**
 * A function rather than a constant like the other folders, because it needs the models, which are
 * only asked for when the fields are built and not when the module is loaded.
 */
function resume(): QueryField {
  const races = models().GetRacePartyMgr();
  // This manager may be missing. The lists of languages and skills are then empty, but their
  // fields still exist.
  const people = models().mdlHRCMNMgr?.GetExtUserMgr();
  // what diplomas and degrees there are, only the server knows
  const diploma = { ...compared, editor: choiceEditor(() => []) };
  // The choices are passed as functions, so races, parties, languages and skills are read when an
  // editor asks for them instead of being fixed here.
  return folder("Resume", "hr_stf.tal.Resume", [
    ...fieldsOf(user, [
      ["Nationality", "200100", city],
      ["Race", "200200", { ...equal, editor: choiceEditor(() => races.GetRaceForComboInfo()) }],
      ["Gender", "200300", titled("list.basic.user.gender", 3)],
      ["Birthday", "200400", day],
      ["Birthplace", "200500", city],
      ["Marital Status", "200600", titled("list.basic.user.marital", 4)],
    ]),
    folder(
      "Resume\\Political",
      `${user}230100.folder`,
      fieldsOf(user, [
        ["Affiliations", "230100", { ...equal, editor: choiceEditor(() => races.GetPartyForComboInfo()) }],
        ["Day join the Party", "230200", { ...compared, editor: dateTimeEditor }],
      ]),
    ),
    folder(
      "Resume\\Education",
      `${user}240100.folder`,
      fieldsOf(user, [
        ["Highest Diploma", "240100", diploma],
        ["Highest Degree", "240200", diploma],
      ]),
    ),
    folder(
      "Resume\\Credential",
      `${user}300000.folder`,
      fieldsOf(user, [
        ["Type", "300100", titled("list.basic.user.cred_type", 7)],
        ["ID", "300200"],
        ["Issue Place", "300300", city],
        ["Expired Date", "300400", day],
        ["Remarks", "300500"],
      ]),
    ),
    folder(
      `${background}Educational Background`,
      `${common}eb.folder`,
      fieldsOf(`${common}eb.`, [
        ["School", "school"],
        ["Major", "major"],
        ["Begin date", "begin_date", day],
        ["End date", "end_date", day],
        ["Diploma", "diploma", diploma],
        ["Degree", "degree", diploma],
        ["Remarks", "remarks"],
      ]),
    ),
    folder(
      `${background}Language Skill`,
      `${common}ls.folder`,
      fieldsOf(`${common}ls.`, [
        ["Language", "language", { ...equal, editor: choiceEditor(() => people?.GetHRCMNLanguage() ?? []) }],
        ["Skill", "skill", { ...compared, editor: choiceEditor(() => people?.GetHRCMNSkill() ?? []) }],
        ["Cert&Remarks", "cert_and_remarks"],
      ]),
    ),
    certificates,
    workExperience,
  ]);
}

/** The records have a folder of their own, but the path of the interview's values. */
const interviews = folder(
  `${history}\\Interview\\Record`,
  `${own}iv.folder`,
  [
    ...fieldsOf(`${own}iv.`, [
      ["Date", "date"],
      ["JobPosting", "job_posting", equal],
      ["Department", "department", { operators: "membership", editor: departmentEditor }],
      ["Site", "site", { ...equal, editor: siteEditor }],
      ["JobPos", "job", equal],
      ["Suitable Jobs", "suitable_jobs"],
      ["Score", "score", number],
    ]),
    { id: "Hire", title: "hr_stf.user.iv.final_decision", ...decision },
    { id: "WfID", title: "hr_stf.user.iv.wfid", ...equal },
  ].map((field) => ({ ...field, id: `Ext~~${history}\\Interview~~${field.id}` })),
);

/**
 * Unlike the interview records above, the exams lie under the same path as their folder, so their
 * ids can stay plain names.
 */
const exams = folder(
  `${history}\\Exam`,
  `${own}ex.folder`,
  fieldsOf(`${own}ex.`, [
    ["Date", "date", day],
    ["Subject", "subject"],
    ["Score", "score", number],
    ["Perfect", "perfect_score", number],
    ["Url", "url"],
    ["Provider", "provider", equal],
    ["Remarks", "remarks"],
  ]),
);

/**
 * Values of the list have numbers as ids, and their titles are numbers as well. The titles run
 * from 0 to 6 in the order of display while the ids jump, so the two mustn't be mixed up when a
 * row is added.
 */
const listed: QueryField[] = [
  { id: 0, title: 0, ...equal },
  { id: 8, title: 1 },
  { id: 3, title: 2, operators: "membership", editor: departmentEditor },
  { id: 4, title: 3, ...equal, editor: siteEditor },
  { id: 6, title: 4, ...equal, editor: jobPositionEditor },
  { id: 7, title: 5, ...number },
  { id: 2, title: 6, ...compared, editor: dateTimeEditor },
];

export function talentFields(managers: CStaffingModelMgr) {
  // The provider choices include an entry for none, so one can also search for talents without a
  // provider.
  const providers = choiceEditor(() => managers.GetTalProMgr().GetCmbInfo({ bAddNone: true }));
  // The values that exist once per talent come first; the folder with the single interview records
  // is placed inside this one.
  const interview = folder(`${history}\\Interview`, "hr_stf.wfiv.Interview Info", [
    ...fieldsOf(own, [
      ["Talent Provider", "talent_provider", { ...equal, editor: providers }],
      ["Recommender", "recommender", { ...equal, editor: userEditor }],
      ["Never hire", "never_hire", decision],
      ["Reason", "reason"],
      ["Remarks", "remarks"],
    ]),
    interviews,
  ]);
  // Both lists share one beginning for their titles. Portrait and Desc have an empty path because
  // they lie at the top level of a talent, and a portrait can only be searched by whether there is
  // one. The outer interview folder just groups interview and exams, which bring their own full
  // paths.
  return {
    basic: queryFields("hr_stf.qtal.fields", listed),
    advanced: queryFields("hr_stf.qtal.fields", [
      { id: "Ext~~~~Portrait", title: `${user}100800`, operators: "presence", editor: hasOrNot },
      { id: "Ext~~~~Desc", title: `${user}300500` },
      contact,
      resume(),
      folder("Interview", "#hr.stf.talent.interview.", [interview, exams]),
    ]),
  };
}
