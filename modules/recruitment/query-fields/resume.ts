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
  makeFieldFolder,
  makeIndexedTitlesEditor,
  makePrefixedFields,
} from "./field-types.ts";

const userTitlePrefix = "usr.field.";
const commonTitlePrefix = "hr_cmn.user.field.";
const educationPath = "Resume\\Ext.\\#user.hr.edubak.\\";
const monthsField = { ...comparisonField, editor: numberEditor("Months") };

const certificatesFolder = makeFieldFolder(
  `${educationPath}Vocational Certificate`,
  `${commonTitlePrefix}crt.folder`,
  makePrefixedFields(`${commonTitlePrefix}crt.`, [
    ["Category", "category"],
    ["Name", "name"],
    ["Number", "number"],
    ["Issuer", "issuer"],
    ["Begin date", "begin_date", dayField],
    ["End date", "end_date", dayField],
    ["Remarks", "remarks"],
  ]),
);

const workExperienceFolder = makeFieldFolder("Resume\\Ext.\\#user.hr.workexp.", `${commonTitlePrefix}we.folder`, [
  ...makePrefixedFields(`${commonTitlePrefix}we.`, [
    ["Begin date", "begin_date", dayField],
    ["End date", "end_date", dayField],
    ["Company", "organization"],
    ["Department", "dpt"],
    ["Position", "position"],
    ["Title", "title"],
    ["_LoS", "los", monthsField],
  ]),
  { id: "_Total LoS", title: "hr_stf.qtal.Total LoS", ...monthsField },
  { id: "Remarks", title: `${commonTitlePrefix}we.remarks` },
]);

export function makeResumeFolder(): QueryField {
  const raceMgr = models().GetRacePartyMgr();
  const userExtensionMgr = models().mdlHRCMNMgr?.getUserHrDataMgr();
  // the client has no list of diplomas and degrees
  const diplomaField = { ...comparisonField, editor: choiceEditor(() => []) };
  return makeFieldFolder("Resume", "hr_stf.tal.Resume", [
    ...makePrefixedFields(userTitlePrefix, [
      ["Nationality", "200100", countryField],
      ["Race", "200200", { ...equalityField, editor: choiceEditor(() => raceMgr.GetRaceForComboInfo()) }],
      ["Gender", "200300", { ...equalityField, editor: makeIndexedTitlesEditor("list.basic.user.gender", 3) }],
      ["Birthday", "200400", dayField],
      ["Birthplace", "200500", cityField],
      ["Marital Status", "200600", { ...equalityField, editor: makeIndexedTitlesEditor("list.basic.user.marital", 4) }],
    ]),
    makeFieldFolder(
      "Resume\\Political",
      `${userTitlePrefix}230100.folder`,
      makePrefixedFields(userTitlePrefix, [
        ["Affiliations", "230100", { ...equalityField, editor: choiceEditor(() => raceMgr.GetPartyForComboInfo()) }],
        ["Day join the Party", "230200", dateTimeField],
      ]),
    ),
    makeFieldFolder(
      "Resume\\Education",
      `${userTitlePrefix}240100.folder`,
      makePrefixedFields(userTitlePrefix, [
        ["Highest Diploma", "240100", diplomaField],
        ["Highest Degree", "240200", diplomaField],
      ]),
    ),
    makeFieldFolder(
      "Resume\\Credential",
      `${userTitlePrefix}300000.folder`,
      makePrefixedFields(userTitlePrefix, [
        ["Type", "300100", { ...equalityField, editor: makeIndexedTitlesEditor("list.basic.user.cred_type", 7) }],
        ["ID", "300200"],
        ["Issue Place", "300300", cityField],
        ["Expired Date", "300400", dayField],
        ["Remarks", "300500"],
      ]),
    ),
    makeFieldFolder(
      `${educationPath}Educational Background`,
      `${commonTitlePrefix}eb.folder`,
      makePrefixedFields(`${commonTitlePrefix}eb.`, [
        ["School", "school"],
        ["Major", "major"],
        ["Begin date", "begin_date", dayField],
        ["End date", "end_date", dayField],
        ["Diploma", "diploma", diplomaField],
        ["Degree", "degree", diplomaField],
        ["Remarks", "remarks"],
      ]),
    ),
    makeFieldFolder(
      `${educationPath}Language Skill`,
      `${commonTitlePrefix}ls.folder`,
      makePrefixedFields(`${commonTitlePrefix}ls.`, [
        [
          "Language",
          "language",
          { ...equalityField, editor: choiceEditor(() => userExtensionMgr?.listLanguages() ?? []) },
        ],
        [
          "Skill",
          "skill",
          { ...comparisonField, editor: choiceEditor(() => userExtensionMgr?.listLanguageSkillLevels() ?? []) },
        ],
        ["Cert&Remarks", "cert_and_remarks"],
      ]),
    ),
    certificatesFolder,
    workExperienceFolder,
  ]);
}
