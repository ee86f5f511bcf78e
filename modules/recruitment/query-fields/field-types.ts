/** Operators and editors of the usual types of query fields, and short ways to declare many fields. */
import { models } from "#client";
import {
  cityChoiceEditor,
  dateEditor,
  dateTimeEditor,
  departmentChoiceEditor,
  jobPositionChoiceEditor,
  numberEditor,
  type QueryField,
  siteChoiceEditor,
  titleChoiceEditor,
  treeChoiceEditor,
  yesOrNoEditor,
} from "#forms";

export const equalityFieldOptions = { operators: "equality" } as const;
export const comparisonFieldOptions = { operators: "comparison" } as const;
export const dayQueryField = { ...comparisonFieldOptions, editor: dateEditor };
export const dateTimeQueryField = { ...comparisonFieldOptions, editor: dateTimeEditor };
export const numberQueryField = { ...comparisonFieldOptions, editor: numberEditor() };
export const yesNoQueryField = { ...equalityFieldOptions, editor: yesOrNoEditor };
export const departmentQueryField = { operators: "membership", editor: departmentChoiceEditor } as const;
export const cityQueryField = { operators: "membership", editor: cityChoiceEditor } as const;
/** Countries are the sites without a parent. */
const listCountries = () =>
  models()
    .getSiteAndPlaceMgr()
    .listPlaceChoices()
    .filter(([, , , , parent]) => parent === "");
export const countryQueryField = { operators: "membership", editor: treeChoiceEditor(listCountries, true) } as const;
export const siteQueryField = { ...equalityFieldOptions, editor: siteChoiceEditor };
export const jobPositionQueryField = { ...equalityFieldOptions, editor: jobPositionChoiceEditor };

/** Choices from a list of titles in the language pack. The values are the indexes. */
export const makeNumberedChoicesEditor = (titleListKey: string, count: number) =>
  titleChoiceEditor(
    titleListKey,
    Array.from({ length: count }, (_, index) => index),
  );

type QueryFieldType = Omit<QueryField, "id" | "title">;
type QueryFieldRow = readonly [name: string, title: string, type?: QueryFieldType];

/** Declares fields whose title keys begin with the same text. */
export const makePrefixedFields = (titlePrefix: string, rows: readonly QueryFieldRow[]): QueryField[] =>
  rows.map(([id, title, type]) => ({ id, title: `${titlePrefix}${title}`, ...type }));

export const makeQueryFieldGroup = (path: string, title: string, fields: readonly QueryField[]): QueryField => ({
  id: `Ext~~${path}~~`,
  title,
  fields,
});
