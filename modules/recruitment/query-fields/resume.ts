/** Query fields of a talent's resume. */
import { models } from "#client";
import { choiceEditor, numberEditor, type QueryField } from "#forms";
import {
  city,
  comparison,
  country,
  dateTime,
  day,
  equality,
  fieldsWithPrefix,
  folder,
  indexedTitles,
} from "./field-types.ts";

const userTitles = "usr.field.";
const commonTitles = "hr_cmn.user.field.";
const background = "Resume\\Ext.\\#user.hr.edubak.\\";
const months = { ...comparison, editor: numberEditor("Months") };

const certificates = folder(
  `${background}Vocational Certificate`,
  `${commonTitles}crt.folder`,
  fieldsWithPrefix(`${commonTitles}crt.`, [
    ["Category", "category"],
    ["Name", "name"],
    ["Number", "number"],
    ["Issuer", "issuer"],
    ["Begin date", "begin_date", day],
    ["End date", "end_date", day],
    ["Remarks", "remarks"],
  ]),
);

const workExperience = folder("Resume\\Ext.\\#user.hr.workexp.", `${commonTitles}we.folder`, [
  ...fieldsWithPrefix(`${commonTitles}we.`, [
    ["Begin date", "begin_date", day],
    ["End date", "end_date", day],
    ["Company", "organization"],
    ["Department", "dpt"],
    ["Position", "position"],
    ["Title", "title"],
    ["_LoS", "los", months],
  ]),
  { id: "_Total LoS", title: "hr_stf.qtal.Total LoS", ...months },
  { id: "Remarks", title: `${commonTitles}we.remarks` },
]);

export function resume(): QueryField {
  const races = models().GetRacePartyMgr();
  const userSections = models().mdlHRCMNMgr?.GetExtUserMgr();
  // the client has no list of diplomas and degrees
  const diploma = { ...comparison, editor: choiceEditor(() => []) };
  return folder("Resume", "hr_stf.tal.Resume", [
    ...fieldsWithPrefix(userTitles, [
      ["Nationality", "200100", country],
      ["Race", "200200", { ...equality, editor: choiceEditor(() => races.GetRaceForComboInfo()) }],
      ["Gender", "200300", { ...equality, editor: indexedTitles("list.basic.user.gender", 3) }],
      ["Birthday", "200400", day],
      ["Birthplace", "200500", city],
      ["Marital Status", "200600", { ...equality, editor: indexedTitles("list.basic.user.marital", 4) }],
    ]),
    folder(
      "Resume\\Political",
      `${userTitles}230100.folder`,
      fieldsWithPrefix(userTitles, [
        ["Affiliations", "230100", { ...equality, editor: choiceEditor(() => races.GetPartyForComboInfo()) }],
        ["Day join the Party", "230200", dateTime],
      ]),
    ),
    folder(
      "Resume\\Education",
      `${userTitles}240100.folder`,
      fieldsWithPrefix(userTitles, [
        ["Highest Diploma", "240100", diploma],
        ["Highest Degree", "240200", diploma],
      ]),
    ),
    folder(
      "Resume\\Credential",
      `${userTitles}300000.folder`,
      fieldsWithPrefix(userTitles, [
        ["Type", "300100", { ...equality, editor: indexedTitles("list.basic.user.cred_type", 7) }],
        ["ID", "300200"],
        ["Issue Place", "300300", city],
        ["Expired Date", "300400", day],
        ["Remarks", "300500"],
      ]),
    ),
    folder(
      `${background}Educational Background`,
      `${commonTitles}eb.folder`,
      fieldsWithPrefix(`${commonTitles}eb.`, [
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
      `${commonTitles}ls.folder`,
      fieldsWithPrefix(`${commonTitles}ls.`, [
        ["Language", "language", { ...equality, editor: choiceEditor(() => userSections?.GetHRCMNLanguage() ?? []) }],
        ["Skill", "skill", { ...comparison, editor: choiceEditor(() => userSections?.GetHRCMNSkill() ?? []) }],
        ["Cert&Remarks", "cert_and_remarks"],
      ]),
    ),
    certificates,
    workExperience,
  ]);
}
