/** Query fields of a talent's resume. */
import { models } from "#client";
import { choiceEditor, numberEditor, type QueryField } from "#forms";
import {
  cityQueryField,
  comparisonFieldOptions,
  countryQueryField,
  dateTimeQueryField,
  dayQueryField,
  equalityFieldOptions,
  makeNumberedChoicesEditor,
  makePrefixedFields,
  makeQueryFieldGroup,
} from "./field-types.ts";

/**
 * Completed by numeric names: the row for "Birthday" has "200400" and so the title key
 * `usr.field.200400`.
 */
const userFieldTextKeyPrefix = "usr.field.";
const hrCommonTextKeyPrefix = "hr_cmn.user.field.";
/**
 * Each doubled backslash stands for one. The trailing one lets a group name follow directly, so
 * "Language Skill" gives the group id `Ext~~Resume\Ext.\#user.hr.edubak.\Language Skill~~`.
 */
const educationPath = "Resume\\Ext.\\#user.hr.edubak.\\";
/**
 * One editor, made at import, serves both the length of a single job and the total below.
 */
const monthsQueryField = { ...comparisonFieldOptions, editor: numberEditor("Months") };

/**
 * Needs no model manager, so it can be built once at import. Each resume group then holds this
 * same object, and changing it in place would show in all of them.
 */
const certificateFieldGroup = makeQueryFieldGroup(
  `${educationPath}Vocational Certificate`,
  `${hrCommonTextKeyPrefix}crt.folder`,
  makePrefixedFields(`${hrCommonTextKeyPrefix}crt.`, [
    ["Category", "category"],
    ["Name", "name"],
    ["Number", "number"],
    ["Issuer", "issuer"],
    ["Begin date", "begin_date", dayQueryField],
    ["End date", "end_date", dayQueryField],
    ["Remarks", "remarks"],
  ]),
);

/**
 * The path ends in a dot with no group name after it, unlike the education paths. The total has a
 * title key outside the `we.` prefix, so it is written out in full; the remarks are written out
 * too, which keeps them after the total.
 */
const workExperienceFieldGroup = makeQueryFieldGroup(
  "Resume\\Ext.\\#user.hr.workexp.",
  `${hrCommonTextKeyPrefix}we.folder`,
  [
    ...makePrefixedFields(`${hrCommonTextKeyPrefix}we.`, [
      ["Begin date", "begin_date", dayQueryField],
      ["End date", "end_date", dayQueryField],
      ["Company", "organization"],
      ["Department", "dpt"],
      ["Position", "position"],
      ["Title", "title"],
      ["_LoS", "los", monthsQueryField],
    ]),
    { id: "_Total LoS", title: "hr_stf.qtal.Total LoS", ...monthsQueryField },
    { id: "Remarks", title: `${hrCommonTextKeyPrefix}we.remarks` },
  ],
);

/**
 * A function and not a constant, because it asks `models()` for managers as soon as it runs; at
 * module level that would happen during import. The choice lists themselves are fetched later,
 * inside the arrow functions given to the editors.
 */
export function makeResumeFieldGroup(): QueryField {
  // Shared by the "Race" and "Affiliations" editors, each of which calls its own list method when
  // it needs choices.
  const ethnicGroupAndPoliticalPartyMgr = models().getEthnicGroupAndPartyMgr();
  // May be undefined, as `mdlHRCMNMgr` is optional. The language and skill editors then offer an
  // empty list instead of throwing. The value is captured here, so a manager that appears later is
  // not noticed until the group is built again.
  const userHrDataMgr = models().mdlHRCMNMgr?.getUserHrDataMgr();
  // the client has no list of diplomas and degrees
  const diplomaQueryField = { ...comparisonFieldOptions, editor: choiceEditor(() => []) };
  // Nested groups repeat the whole path, as in `Resume\Political`, because `makeQueryFieldGroup`
  // does not prepend the path of the parent. Renaming the outer path therefore means changing the
  // inner ones too. Counts passed to the numbered editors are sizes, not highest values: 7
  // credential types give 0 to 6.
  return makeQueryFieldGroup("Resume", "hr_stf.tal.Resume", [
    ...makePrefixedFields(userFieldTextKeyPrefix, [
      ["Nationality", "200100", countryQueryField],
      [
        "Race",
        "200200",
        {
          ...equalityFieldOptions,
          editor: choiceEditor(() => ethnicGroupAndPoliticalPartyMgr.listEthnicGroupChoices()),
        },
      ],
      ["Gender", "200300", { ...equalityFieldOptions, editor: makeNumberedChoicesEditor("list.basic.user.gender", 3) }],
      ["Birthday", "200400", dayQueryField],
      ["Birthplace", "200500", cityQueryField],
      [
        "Marital Status",
        "200600",
        { ...equalityFieldOptions, editor: makeNumberedChoicesEditor("list.basic.user.marital", 4) },
      ],
    ]),
    makeQueryFieldGroup(
      "Resume\\Political",
      `${userFieldTextKeyPrefix}230100.folder`,
      makePrefixedFields(userFieldTextKeyPrefix, [
        [
          "Affiliations",
          "230100",
          {
            ...equalityFieldOptions,
            editor: choiceEditor(() => ethnicGroupAndPoliticalPartyMgr.listPoliticalPartyChoices()),
          },
        ],
        ["Day join the Party", "230200", dateTimeQueryField],
      ]),
    ),
    makeQueryFieldGroup(
      "Resume\\Education",
      `${userFieldTextKeyPrefix}240100.folder`,
      makePrefixedFields(userFieldTextKeyPrefix, [
        ["Highest Diploma", "240100", diplomaQueryField],
        ["Highest Degree", "240200", diplomaQueryField],
      ]),
    ),
    makeQueryFieldGroup(
      "Resume\\Credential",
      `${userFieldTextKeyPrefix}300000.folder`,
      makePrefixedFields(userFieldTextKeyPrefix, [
        [
          "Type",
          "300100",
          { ...equalityFieldOptions, editor: makeNumberedChoicesEditor("list.basic.user.cred_type", 7) },
        ],
        ["ID", "300200"],
        ["Issue Place", "300300", cityQueryField],
        ["Expired Date", "300400", dayQueryField],
        ["Remarks", "300500"],
      ]),
    ),
    makeQueryFieldGroup(
      `${educationPath}Educational Background`,
      `${hrCommonTextKeyPrefix}eb.folder`,
      makePrefixedFields(`${hrCommonTextKeyPrefix}eb.`, [
        ["School", "school"],
        ["Major", "major"],
        ["Begin date", "begin_date", dayQueryField],
        ["End date", "end_date", dayQueryField],
        ["Diploma", "diploma", diplomaQueryField],
        ["Degree", "degree", diplomaQueryField],
        ["Remarks", "remarks"],
      ]),
    ),
    makeQueryFieldGroup(
      `${educationPath}Language Skill`,
      `${hrCommonTextKeyPrefix}ls.folder`,
      makePrefixedFields(`${hrCommonTextKeyPrefix}ls.`, [
        [
          "Language",
          "language",
          { ...equalityFieldOptions, editor: choiceEditor(() => userHrDataMgr?.listLanguages() ?? []) },
        ],
        [
          "Skill",
          "skill",
          { ...comparisonFieldOptions, editor: choiceEditor(() => userHrDataMgr?.listLanguageSkillLevels() ?? []) },
        ],
        ["Cert&Remarks", "cert_and_remarks"],
      ]),
    ),
    certificateFieldGroup,
    workExperienceFieldGroup,
  ]);
}
