/** Query fields of a talent's resume. */
import { models } from "#client";
import { choiceEditor, numberEditor, type QueryField } from "#forms";
import {
  cityField,
  comparisonField,
  countryField,
  dateTimeField,
  dayField,
  equalityField,
  makeFolder,
  makeIndexedTitlesEditor,
  makePrefixedFields,
} from "./field-types.ts";

const userTitles = "usr.field.";
const commonTitles = "hr_cmn.user.field.";
const background = "Resume\\Ext.\\#user.hr.edubak.\\";
const months = { ...comparisonField, editor: numberEditor("Months") };

const certificates = makeFolder(
  `${background}Vocational Certificate`,
  `${commonTitles}crt.folder`,
  makePrefixedFields(`${commonTitles}crt.`, [
    ["Category", "category"],
    ["Name", "name"],
    ["Number", "number"],
    ["Issuer", "issuer"],
    ["Begin date", "begin_date", dayField],
    ["End date", "end_date", dayField],
    ["Remarks", "remarks"],
  ]),
);

const workExperience = makeFolder("Resume\\Ext.\\#user.hr.workexp.", `${commonTitles}we.folder`, [
  ...makePrefixedFields(`${commonTitles}we.`, [
    ["Begin date", "begin_date", dayField],
    ["End date", "end_date", dayField],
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
  const diploma = { ...comparisonField, editor: choiceEditor(() => []) };
  return makeFolder("Resume", "hr_stf.tal.Resume", [
    ...makePrefixedFields(userTitles, [
      ["Nationality", "200100", countryField],
      ["Race", "200200", { ...equalityField, editor: choiceEditor(() => races.GetRaceForComboInfo()) }],
      ["Gender", "200300", { ...equalityField, editor: makeIndexedTitlesEditor("list.basic.user.gender", 3) }],
      ["Birthday", "200400", dayField],
      ["Birthplace", "200500", cityField],
      ["Marital Status", "200600", { ...equalityField, editor: makeIndexedTitlesEditor("list.basic.user.marital", 4) }],
    ]),
    makeFolder(
      "Resume\\Political",
      `${userTitles}230100.folder`,
      makePrefixedFields(userTitles, [
        ["Affiliations", "230100", { ...equalityField, editor: choiceEditor(() => races.GetPartyForComboInfo()) }],
        ["Day join the Party", "230200", dateTimeField],
      ]),
    ),
    makeFolder(
      "Resume\\Education",
      `${userTitles}240100.folder`,
      makePrefixedFields(userTitles, [
        ["Highest Diploma", "240100", diploma],
        ["Highest Degree", "240200", diploma],
      ]),
    ),
    makeFolder(
      "Resume\\Credential",
      `${userTitles}300000.folder`,
      makePrefixedFields(userTitles, [
        ["Type", "300100", { ...equalityField, editor: makeIndexedTitlesEditor("list.basic.user.cred_type", 7) }],
        ["ID", "300200"],
        ["Issue Place", "300300", cityField],
        ["Expired Date", "300400", dayField],
        ["Remarks", "300500"],
      ]),
    ),
    makeFolder(
      `${background}Educational Background`,
      `${commonTitles}eb.folder`,
      makePrefixedFields(`${commonTitles}eb.`, [
        ["School", "school"],
        ["Major", "major"],
        ["Begin date", "begin_date", dayField],
        ["End date", "end_date", dayField],
        ["Diploma", "diploma", diploma],
        ["Degree", "degree", diploma],
        ["Remarks", "remarks"],
      ]),
    ),
    makeFolder(
      `${background}Language Skill`,
      `${commonTitles}ls.folder`,
      makePrefixedFields(`${commonTitles}ls.`, [
        [
          "Language",
          "language",
          { ...equalityField, editor: choiceEditor(() => userSections?.GetHRCMNLanguage() ?? []) },
        ],
        ["Skill", "skill", { ...comparisonField, editor: choiceEditor(() => userSections?.GetHRCMNSkill() ?? []) }],
        ["Cert&Remarks", "cert_and_remarks"],
      ]),
    ),
    certificates,
    workExperience,
  ]);
}
