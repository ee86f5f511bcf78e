/** How fields of these kinds are compared and typed, and short ways to write many of them. */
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

export const equal = { operators: "equality" } as const;
export const compared = { operators: "comparison" } as const;
export const day = { ...compared, editor: dateEditor };
export const moment = { ...compared, editor: dateTimeEditor };
export const number = { ...compared, editor: numberEditor() };
export const decision = { ...equal, editor: yesOrNo };
export const department = { operators: "membership", editor: departmentEditor } as const;
export const city = { operators: "membership", editor: cityEditor } as const;
/** The places that lie in no other one. */
const countries = () =>
  models()
    .GetSiteGeoMgr()
    .GetMobileSiteGeoComboInfo()
    .filter(([, , , , above]) => above === "");
export const country = { operators: "membership", editor: treeEditor(countries, true) } as const;
export const site = { ...equal, editor: siteEditor };
export const jobPosition = { ...equal, editor: jobPositionEditor };

/** A list of the language pack, whose places are the values. */
export const titled = (key: string, count: number) =>
  titlesEditor(
    key,
    Array.from({ length: count }, (_, value) => value),
  );

type Kind = Omit<QueryField, "id" | "title">;
type Row = readonly [name: string, title: string, kind?: Kind];

/** Their titles begin alike. */
export const fieldsOf = (beginning: string, rows: readonly Row[]): QueryField[] =>
  rows.map(([id, title, kind]) => ({ id, title: `${beginning}${title}`, ...kind }));

export const folder = (path: string, title: string, fields: readonly QueryField[]): QueryField => ({
  id: `Ext~~${path}~~`,
  title,
  fields,
});
