/** The words of which request forms are made: one gives a value's control and its form on the wire. */
import { lpk } from "../../app/lpk.ts";
import { type Models, models } from "../../app/models.ts";
import { FormatTimeByOffsetMinutes } from "../../core/date-time.ts";
import { ToFixedStr } from "../../core/numbers.ts";
import { jobPositions } from "../../model/job-positions.ts";
import { userName } from "../../model/user-names.ts";
import { type CodecValues, codecs, dayCodec, type NumberOrNone } from "./codecs.ts";
import type {
  Choice,
  Field,
  FieldContext,
  FieldSet,
  FieldType,
  FieldTypes,
  Label,
  Options,
  Picker,
  PrecursorQuery,
} from "./field.ts";
import { fieldType, type ValueCodec } from "./form-field.ts";
import { requestPickerType } from "./request-picker.ts";
import { isEmptyValue } from "./stored-value.ts";

export { rowList } from "./rows.ts";

type FieldList = readonly (readonly [key: string, kind: FieldTypes[string]])[];

/** One section of a request; where a scheme says which fields there are, they come as a list. */
export function fieldSet<F extends FieldTypes>(title: Label, fields: F): FieldSet<F>;
export function fieldSet(title: Label, fields: FieldList): FieldSet;
export function fieldSet(title: Label, fields: FieldTypes | FieldList): FieldSet {
  const list = Array.isArray(fields) ? (fields as FieldList) : Object.entries(fields);
  return { title, fields: Object.fromEntries(list) as FieldTypes, order: list.map(([key]) => key) };
}

/** A section that is read, and goes back as it came, but never shows. */
export const hiddenSection = <F extends FieldTypes>(fields: F): FieldSet<F> => ({
  ...fieldSet("", fields),
  isKept: true,
});

/** What stands elsewhere, such as what the server adds to a request: every form shows it, and none sends it. */
export const readOnlySection = <F extends FieldTypes>(
  title: Label,
  from: FieldSet["from"],
  fields: F,
): FieldSet<F> => ({
  ...fieldSet(title, fields),
  from,
  isShownOnly: true,
});

/** Whatever else its fields begin with. */
export const withSetup = <F extends Field>(
  kind: FieldType<F>,
  prepare: (field: F, place: FieldContext) => unknown,
): FieldType<F> => ({
  ...kind,
  create(place) {
    const field = kind.create(place);
    prepare(field, place);
    return field;
  },
});

/** On every form that has the section, whatever its columns. */
export const alwaysPresent = <F extends Field>(kind: FieldType<F>): FieldType<F> => ({
  ...kind,
  create: (place) => kind.create({ ...place, hasAll: true }),
});

/** What shows with another value of its section, but is saved in any case. */
export const alwaysSaved = <F extends Field>(kind: FieldType<F>): FieldType<F> => ({
  ...kind,
  write: (field, section, place) => kind.write(field, section, field.present ? place : { ...place, tree: null }),
});

type Make<V> = (label: Label, o?: Options<V>) => FieldType<Field<V>>;

const make =
  <V>(wire: ValueCodec<V>): Make<V> =>
  (label, o) =>
    fieldType(wire, label, o);

export const textBox: Make<string> = make({ control: "text", ...codecs.text });
export const textArea: Make<string> = make({ control: "area", ...codecs.text });
/** A text that the form works out, and people only read. */
export const readOnlyText: Make<string> = (label, o) =>
  fieldType({ control: "text", ...codecs.text }, label, { ...o, readOnly: true });
/** Offers texts, and takes others. */
export const comboBox: Make<string> = make({ control: "combo", ...codecs.text });

export const checkBox: Make<boolean> = make({
  control: "check",
  read: (tree, name) => codecs.bool.read(tree, name) ?? false,
  write: (tree, name, value) => tree.WriteBool("", name, value),
  show: (value) => lpk(value ? "Yes" : "No"),
});

/** A day, "yyyy-mm-dd". */
export const date: Make<string> = make({
  control: "day",
  ...dayCodec,
});

/** Minutes of the day, picked in half hours. */
export const timeOfDay: Make<NumberOrNone> = make({
  control: "time",
  ...codecs.dword,
  show: (value) => FormatTimeByOffsetMinutes(value),
});
const endMinute: Make<NumberOrNone> = make({
  control: "time",
  ...codecs.dword,
  read(tree, name) {
    const end = codecs.dword.read(tree, name);
    return end === 0 ? 1440 : end;
  },
  errorOf: (value) => (value > 0 ? "" : "mob.Not possible"),
  show: (value) => FormatTimeByOffsetMinutes(value),
});
/** The end of a span: it is never at 0, but at "24:00" of the day before, and is saved so. */
export const endTime: Make<NumberOrNone> = (label, o) =>
  withSetup(endMinute(label, o), (field) => {
    // a stored 0 would go back as it came
    if (field.value === 1440) field.value = 1440;
  });

interface NumberOptions {
  /** 60 shows minutes as hours. */
  unit?: number;
  /** So many digits behind the point, while the unit is 1; without it, as they are typed. */
  decimals?: number;
}
/** From here on a whole number doesn't travel as it is; neither does a count below 0. */
const tooLarge = { dword: 2 ** 31, count: 2 ** 32, double: Number.POSITIVE_INFINITY };
function refusalOf(wire: keyof typeof tooLarge, value: number): string {
  if (wire !== "double" && !Number.isInteger(value)) return "mob.Not a whole number";
  if (wire === "count" && value < 0) return "mob.Below 0";
  return Math.abs(value) < tooLarge[wire] ? "" : "mob.Too large";
}

export function number(
  wire: "dword" | "count" | "double",
  label: Label,
  { unit = 1, decimals = wire === "double" ? undefined : 0, ...o }: Options<NumberOrNone> & NumberOptions = {},
): FieldType<Field<NumberOrNone>> {
  const kind = fieldType<NumberOrNone>(
    {
      control: "number",
      ...codecs[wire],
      errorOf: (value) => refusalOf(wire, value),
      show: (value, field) =>
        field.unit !== 1 || field.decimals === undefined
          ? ToFixedStr(value / field.unit, { bAuto: true })
          : value.toFixed(field.decimals),
    },
    label,
    o,
  );
  return withSetup(kind, (field) => Object.assign(field, { unit, decimals }));
}

const yesOrNo = () => [true, false].map((value) => ({ value, text: lpk(value ? "Yes" : "No") }));

/** A "bool" offers yes and no, if nothing else. */
export function choice<W extends keyof CodecValues>(
  wire: W,
  label: Label,
  o?: Options<CodecValues[W]>,
): FieldType<Field<CodecValues[W]>> {
  const choices = wire === "bool" ? { choices: yesOrNo } : {};
  return fieldType({ ...codecs[wire], control: "choice" } as ValueCodec<CodecValues[W]>, label, {
    ...choices,
    ...o,
  } as typeof o);
}

/** A record of the company, by its id; its name is saved beside it. */
function record(control: string, nameOf: (root: Models, id: number) => string): Make<NumberOrNone> {
  const show = (value: number) => nameOf(models(), value) || lpk("<Invalid>");
  const wire: ValueCodec<NumberOrNone> = { control, ...codecs.id, show };
  return (label, o) => fieldType(wire, label, { savedText: true, ...o });
}

export const user = record("user", (_, value) => userName(value));
export const site = record("site", (root, value) => root.GetSiteGeoMgr().GetPathById(value));
export const place = record("place", (root, value) => root.GetSiteGeoMgr().GetPathById(value));
export const costCenter = record("costCenter", (root, value) => root.GetCostCenterMgr().GetNameById(value));

export const jobPosition = record("jobPosition", (_, value) => jobPositions()?.GetNameById(value) ?? "");

/** Departments have texts as ids. */
export const department: Make<string> = (label, o) => {
  const show = (value: string) => models().GetUserMgr().GetGroupNameById(value) || lpk("<Invalid>");
  return fieldType({ control: "department", ...codecs.text, show, none: "0" }, label, { savedText: true, ...o });
};

/** A choice may have gone out of use since it was stored: it shows and stays, but nobody who can change it submits it. */
export const mustBeOffered = <V>(kind: FieldType<Field<V>>): FieldType<Field<V>> =>
  withSetup(kind, (field) => {
    const isOffered = () => isEmptyValue(field.value) || field.choices.some(({ value }) => value === field.value);
    field.valid = () => field.readOnly || isOffered() || lpk("mob.No longer offered");
  });

export const languageChoices = (key: string, count: number, from = 0): Choice<number>[] =>
  Array.from({ length: count }, (_, index) => ({ value: index + from, text: lpk(key, null, index + from) }));

/** Where there is no choice, nobody has to make it. */
export function selectOnlyChoice(field: Field<string>): void {
  const [only, ...others] = field.choices;
  if (field.present && field.value === "" && only && others.length === 0) field.value = only.value as string;
}

/** What managers give for pickers: value, text, and another spelling by which it is found. */
export const rowChoices = <V>(rows: readonly (readonly [V, string, string?, ...unknown[]])[]): Choice<V>[] =>
  rows.map(([value, text, phrase = ""]) => ({ value, text, phrase }));

/** The type of an employee. 0 is one in some companies; in others it says that there is none yet. */
export const userType = (o?: Options<NumberOrNone>): FieldType<Field<NumberOrNone>> => {
  const choices = () => rowChoices(models().GetUserMgr().GetUserType());
  return choice("dword", "usr.Type:", { choices, unlistedIsEmpty: true, ...o });
};

export const request = (
  label: Label,
  query: Partial<PrecursorQuery>,
  o: Options<string> & { link?: "always" | "never" } = {},
): FieldType<Picker<PrecursorQuery>> => requestPickerType(label, query, o);

/** The request that this one takes up: one of the same type that was rejected, or others. */
export const precursorRequest = (
  label: Label,
  query: number | Partial<PrecursorQuery>,
): FieldType<Picker<PrecursorQuery>> => {
  const wanted = typeof query === "number" ? { nState: 4, nWfType: query } : query;
  return request(label, wanted, { required: true, optionalColumn: true });
};
