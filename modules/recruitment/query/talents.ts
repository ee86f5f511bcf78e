/** What talents can be searched by: values of the list, and all that a record holds. */
import { choiceEditor, hasOrNot, type QueryField, queryFields } from "#forms";
import type { CStaffingModelMgr } from "../model-mgr.ts";
import { interviewSection } from "../sections.ts";
import {
  city,
  day,
  decision,
  department,
  equal,
  fieldsOf,
  folder,
  jobPosition,
  moment,
  number,
  site,
} from "./kinds.ts";
import { personEditor } from "./people.ts";
import { resume } from "./resume.ts";

const user = "usr.field.";
const own = "hr_stf.user.field.se.";
/**
 * Stem for three folders, which append `\Interview`, `\Interview\Record` and `\Exam`.
 */
const history = `Interview\\Ext.\\${interviewSection}`;

/**
 * "City" and "Address" occur in both inner folders, and their paths keep them apart. The address
 * titles share one key, 210200, whereas each city has its own.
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

/** The records have a folder of their own, but the path of the interview's values. */
const interviews = folder(
  `${history}\\Interview\\Record`,
  `${own}iv.folder`,
  [
    ...fieldsOf(`${own}iv.`, [
      ["Date", "date"],
      ["JobPosting", "job_posting", equal],
      ["Department", "department", department],
      ["Site", "site", site],
      ["JobPos", "job", equal],
      ["Suitable Jobs", "suitable_jobs"],
      ["Score", "score", number],
    ]),
    { id: "Hire", title: "hr_stf.user.iv.final_decision", ...decision },
    { id: "WfID", title: "hr_stf.user.iv.wfid", ...equal },
  ].map((field) => ({ ...field, id: `Ext~~${history}\\Interview~~${field.id}` })),
);

/**
 * The fields keep their short ids, since `fieldsOf` leaves names as they are; no path is written
 * into them as is done for the interviews.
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
 * Listed by `title`, 0 to 6, with unrelated ids: the last field has title 6 and id 2. A new field
 * needs the next index in the text list and its own id.
 */
const listed: QueryField[] = [
  { id: 0, title: 0, ...equal },
  { id: 8, title: 1 },
  { id: 3, title: 2, ...department },
  { id: 4, title: 3, ...site },
  { id: 6, title: 4, ...jobPosition },
  { id: 7, title: 5, ...number },
  { id: 2, title: 6, ...moment },
];

/**
 * Returns the basic and advanced lists for one set of managers. What depends on managers is built
 * here on each call; `contact`, `interviews` and `exams` are made once at import and reused.
 */
export function talentFields(managers: CStaffingModelMgr) {
  // The chain of calls sits inside the arrow function, so the providers are fetched when the
  // editor wants them and not when the fields are declared.
  const providers = choiceEditor(() => managers.GetTalProMgr().GetCmbInfo({ bAddNone: true }));
  // The folder's id equals the prefix written into the ids of `interviews`: "Score" there is
  // `Ext~~`, the path, `\Interview~~` and then "Score". The two must change together.
  const interview = folder(`${history}\\Interview`, "hr_stf.wfiv.Interview Info", [
    ...fieldsOf(own, [
      ["Talent Provider", "talent_provider", { ...equal, editor: providers }],
      ["Recommender", "recommender", { ...equal, editor: personEditor }],
      ["Never hire", "never_hire", decision],
      ["Reason", "reason"],
      ["Remarks", "remarks"],
    ]),
    interviews,
  ]);
  // `listed` uses indexes for titles, the advanced fields use whole text keys, though both pass
  // the same first argument. `resume()` asks for the client's models at this point, so call this
  // after they exist.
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
