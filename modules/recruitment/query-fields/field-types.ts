/** Operators and editors of the usual types of query fields, and short ways to declare many fields. */
import { models } from "#client";
import {
  cityEditor,
  dateEditor,
  dateTimeEditor,
  departmentEditor,
  jobPositionEditor,
  numberEditor,
  type QueryField,
  siteEditor,
  titlesEditor,
  treeEditor,
  yesOrNo,
} from "#forms";

export const equality = { operators: "equality" } as const;
export const comparison = { operators: "comparison" } as const;
export const day = { ...comparison, editor: dateEditor };
export const dateTime = { ...comparison, editor: dateTimeEditor };
export const number = { ...comparison, editor: numberEditor() };
export const yesNo = { ...equality, editor: yesOrNo };
export const department = { operators: "membership", editor: departmentEditor } as const;
export const city = { operators: "membership", editor: cityEditor } as const;
/** Countries are the sites without a parent. */
const countries = () =>
  models()
    .GetSiteGeoMgr()
    .GetMobileSiteGeoComboInfo()
    .filter(([, , , , parent]) => parent === "");
export const country = { operators: "membership", editor: treeEditor(countries, true) } as const;
export const site = { ...equality, editor: siteEditor };
export const jobPosition = { ...equality, editor: jobPositionEditor };

/** Choices from a list of titles in the language pack. The values are the indexes. */
export const indexedTitles = (key: string, count: number) =>
  titlesEditor(
    key,
    Array.from({ length: count }, (_, value) => value),
  );

type FieldType = Omit<QueryField, "id" | "title">;
type FieldRow = readonly [name: string, title: string, type?: FieldType];

/** Declares fields whose title keys begin with the same text. */
export const fieldsWithPrefix = (titlePrefix: string, rows: readonly FieldRow[]): QueryField[] =>
  rows.map(([id, title, type]) => ({ id, title: `${titlePrefix}${title}`, ...type }));

export const folder = (path: string, title: string, fields: readonly QueryField[]): QueryField => ({
  id: `Ext~~${path}~~`,
  title,
  fields,
});
