/** What a talent's resume can be searched by. */
import { models } from "#client";
import { choiceEditor, numberEditor, type QueryField } from "#forms";
import { city, compared, country, day, equal, fieldsOf, folder, moment, titled } from "./kinds.ts";

const user = "usr.field.";
/**
 * Followed by a section such as `eb.`, `ls.`, `crt.` or `we.`, then the name: the school's title
 * key is `hr_cmn.user.field.eb.school`.
 */
const common = "hr_cmn.user.field.";
/**
 * Ends in a single backslash once unescaped, so the name of a folder can be appended without a
 * separator.
 */
const background = "Resume\\Ext.\\#user.hr.edubak.\\";
/**
 * Used for the length of one job and for the total, which share the editor made here.
 */
const months = { ...compared, editor: numberEditor("Months") };

/**
 * Built at import, as nothing in it asks for a manager; every result of `resume` refers to this
 * one object, so treat it as read-only.
 */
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
 * `fieldsOf` covers the titles that begin alike. The total takes its title from another part of
 * the language pack, so it stands outside, and the remarks follow it to stay last.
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
 * Calls `models()` immediately, so it has to wait until the client's models can be had. The
 * editors get arrow functions, and their lists are read when choices are wanted.
 */
export function resume(): QueryField {
  const races = models().GetRacePartyMgr();
  // Undefined if `mdlHRCMNMgr` is missing; `?? []` below then leaves the language and skill lists
  // empty, while the rest of the resume is unaffected. `races` has no such fallback.
  const people = models().mdlHRCMNMgr?.GetExtUserMgr();
  // what diplomas and degrees there are, only the server knows
  const diploma = { ...compared, editor: choiceEditor(() => []) };
  // `folder` uses the path as given and adds no parent to it, so inner folders such as
  // `Resume\Credential` state theirs in full. Names like "Remarks" recur in several folders and
  // are distinct just through those paths.
  return folder("Resume", "hr_stf.tal.Resume", [
    ...fieldsOf(user, [
      ["Nationality", "200100", country],
      ["Race", "200200", { ...equal, editor: choiceEditor(() => races.GetRaceForComboInfo()) }],
      ["Gender", "200300", { ...equal, editor: titled("list.basic.user.gender", 3) }],
      ["Birthday", "200400", day],
      ["Birthplace", "200500", city],
      ["Marital Status", "200600", { ...equal, editor: titled("list.basic.user.marital", 4) }],
    ]),
    folder(
      "Resume\\Political",
      `${user}230100.folder`,
      fieldsOf(user, [
        ["Affiliations", "230100", { ...equal, editor: choiceEditor(() => races.GetPartyForComboInfo()) }],
        ["Day join the Party", "230200", moment],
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
        ["Type", "300100", { ...equal, editor: titled("list.basic.user.cred_type", 7) }],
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
