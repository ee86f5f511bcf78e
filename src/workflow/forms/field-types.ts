/** The field types with which request types declare their forms. */
import { lpk } from "../../app/lpk.ts";
import { type Models, models } from "../../app/models.ts";
import { FormatTimeByOffsetMinutes } from "../../core/date-time.ts";
import { ToFixedStr } from "../../core/numbers.ts";
import { jobPositionMgr } from "../../model/job-positions.ts";
import { userNameOf } from "../../model/user-names.ts";
import { codecs, dayCodec, type NumberOrNone, type ValueTypeByCodec } from "./codecs.ts";
import type {
  Choice,
  Field,
  FieldContext,
  FieldOptions,
  FieldSet,
  FieldType,
  FieldTypes,
  Label,
  Picker,
  PrecursorQuery,
} from "./field.ts";
import { makeFieldType, type ValueCodec } from "./form-field.ts";
import { makeRequestPickerType } from "./request-picker.ts";
import { isEmptyValue } from "./stored-value.ts";

export { rowList } from "./rows.ts";

type KeysAndFieldTypes = readonly (readonly [key: string, type: FieldTypes[string]])[];

/** Declares a section. Give fields that a scheme defines as a list: in an object, names such as "10" would lose their order. */
export function fieldSet<F extends FieldTypes>(title: Label, fields: F): FieldSet<F>;
export function fieldSet(title: Label, fields: KeysAndFieldTypes): FieldSet;
export function fieldSet(title: Label, fields: FieldTypes | KeysAndFieldTypes): FieldSet {
  const fieldList = Array.isArray(fields) ? (fields as KeysAndFieldTypes) : Object.entries(fields);
  return { title, fields: Object.fromEntries(fieldList) as FieldTypes, order: fieldList.map(([key]) => key) };
}

/** A section that never shows and is saved unchanged. */
export const hiddenSection = <F extends FieldTypes>(fields: F): FieldSet<F> => ({
  ...fieldSet("", fields),
  isHidden: true,
});

/** A section with values from another place, for example data that the server adds to a request. It isn't saved. */
export const readOnlySection = <F extends FieldTypes>(
  title: Label,
  from: FieldSet["from"],
  fields: F,
): FieldSet<F> => ({
  ...fieldSet(title, fields),
  from,
  isNeverSent: true,
});

/** Returns the field type with a function that runs for each new field, for example to set further properties. */
export const withSetup = <F extends Field>(
  type: FieldType<F>,
  prepare: (field: F, context: FieldContext) => unknown,
): FieldType<F> => ({
  ...type,
  create(context) {
    const field = type.create(context);
    prepare(field, context);
    return field;
  },
});

export const alwaysPresent = <F extends Field>(type: FieldType<F>): FieldType<F> => ({
  // a field type whose fields are in the form even if the scheme lacks their column
  ...type,
  create: (context) => type.create({ ...context, ignoresColumns: true }),
});

/** A field type whose fields are saved even if they aren't present, because the section lacks the column in `with`. */
export const alwaysSaved = <F extends Field>(type: FieldType<F>): FieldType<F> => ({
  ...type,
  write: (field, section, context) => type.write(field, section, field.present ? context : { ...context, tree: null }),
});

type FieldTypeFactory<V> = (label: Label, options?: FieldOptions<V>) => FieldType<Field<V>>;

const makeFieldTypeFactory =
  <V>(codec: ValueCodec<V>): FieldTypeFactory<V> =>
  (label, options) =>
    makeFieldType(codec, label, options);

export const textBox: FieldTypeFactory<string> = makeFieldTypeFactory({ control: "text", ...codecs.text });
export const textArea: FieldTypeFactory<string> = makeFieldTypeFactory({ control: "area", ...codecs.text });
/** A text without line breaks. A long one takes several lines on the screen. */
export const wrappedText: FieldTypeFactory<string> = makeFieldTypeFactory({ control: "line", ...codecs.text });
/** A text that rules set, and that users can't edit. */
export const readOnlyText: FieldTypeFactory<string> = (label, options) =>
  makeFieldType({ control: "text", ...codecs.text }, label, { ...options, readOnly: true });
/** A text field with suggestions. */
export const comboBox: FieldTypeFactory<string> = makeFieldTypeFactory({ control: "combo", ...codecs.text });

export const checkBox: FieldTypeFactory<boolean> = makeFieldTypeFactory({
  control: "check",
  read: (tree, name) => codecs.bool.read(tree, name) ?? false,
  write: (tree, name, value) => tree.WriteBool("", name, value),
  show: (value) => lpk(value ? "Yes" : "No"),
});

export const date: FieldTypeFactory<string> = makeFieldTypeFactory({
  // a form field for a day, as "yyyy-mm-dd"
  control: "day",
  ...dayCodec,
});

export const timeOfDay: FieldTypeFactory<NumberOrNone> = makeFieldTypeFactory({
  // a form field for a time in minutes since midnight, picked in steps of half an hour
  control: "time",
  ...codecs.dword,
  show: (value) => FormatTimeByOffsetMinutes(value),
});
const makeEndTimeField: FieldTypeFactory<NumberOrNone> = makeFieldTypeFactory({
  control: "time",
  ...codecs.dword,
  read(tree, name) {
    const endMinutes = codecs.dword.read(tree, name);
    return endMinutes === 0 ? 1440 : endMinutes;
  },
  errorOf: (value) => (value > 0 ? "" : "mob.Not possible"),
  show: (value) => FormatTimeByOffsetMinutes(value),
});
/** The end time of a period. A saved 0 means the end of the day, so it becomes 24:00 and is saved as such. */
export const endTime: FieldTypeFactory<NumberOrNone> = (label, options) =>
  withSetup(makeEndTimeField(label, options), (field) => {
    // setting the value marks it as changed; otherwise a saved 0 would be copied unchanged
    if (field.value === 1440) field.value = 1440;
  });

interface NumberOptions {
  /** 60 shows minutes as hours. */
  unit?: number;
  /** Digits after the decimal point, if the unit is 1. By default as many as the user types. */
  decimals?: number;
}
/** The smallest numbers that are too large to be saved. */
const numberLimits = { dword: 2 ** 31, count: 2 ** 32, integer: 2 ** 32, double: Number.POSITIVE_INFINITY };
function numberErrorKeyOf(codec: keyof typeof numberLimits, value: number): string {
  if (codec !== "double" && !Number.isInteger(value)) return "mob.Not a whole number";
  if (codec === "count" && value < 0) return "mob.Below 0";
  return Math.abs(value) < numberLimits[codec] ? "" : "mob.Too large";
}

/** Declares a field for a number. */
export function number(
  codec: keyof typeof numberLimits,
  label: Label,
  {
    unit = 1,
    decimals = codec === "double" ? undefined : 0,
    ...options
  }: FieldOptions<NumberOrNone> & NumberOptions = {},
): FieldType<Field<NumberOrNone>> {
  const type = makeFieldType<NumberOrNone>(
    {
      control: "number",
      ...codecs[codec],
      errorOf: (value) => numberErrorKeyOf(codec, value),
      show: (value, field) =>
        field.unit !== 1 || field.decimals === undefined
          ? ToFixedStr(value / field.unit, { bAuto: true })
          : value.toFixed(field.decimals),
    },
    label,
    options,
  );
  return withSetup(type, (field) => Object.assign(field, { unit, decimals }));
}

export const makeYesNoChoices = (): Choice<boolean>[] =>
  [true, false].map((value) => ({ value, text: lpk(value ? "Yes" : "No") }));

/** Declares a field with a list of choices. By default a "bool" offers yes and no. */
export function choice<W extends keyof ValueTypeByCodec>(
  codec: W,
  label: Label,
  options?: FieldOptions<ValueTypeByCodec[W]>,
): FieldType<Field<ValueTypeByCodec[W]>> {
  const choices = codec === "bool" ? { choices: makeYesNoChoices } : {};
  return makeFieldType({ ...codecs[codec], control: "choice" } as ValueCodec<ValueTypeByCodec[W]>, label, {
    ...choices,
    ...options,
  } as typeof options);
}

/** Declares fields that refer to a record of the company, such as a person. They save its id, and its name for readers. */
function makeRecordIdFieldFactory(
  control: string,
  nameOf: (root: Models, id: number) => string,
): FieldTypeFactory<NumberOrNone> {
  const formatRecordName = (value: number) => nameOf(models(), value) || lpk("<Invalid>");
  const codec: ValueCodec<NumberOrNone> = { control, ...codecs.id, show: formatRecordName };
  return (label, options) => makeFieldType(codec, label, { savedText: true, ...options });
}

export const userField = makeRecordIdFieldFactory("user", (_, value) => userNameOf(value));
export const siteField = makeRecordIdFieldFactory("site", (root, value) =>
  root.getSiteAndPlaceMgr().getSiteOrPlacePath(value),
);
export const placeField = makeRecordIdFieldFactory("place", (root, value) =>
  root.getSiteAndPlaceMgr().getSiteOrPlacePath(value),
);
export const costCenterField = makeRecordIdFieldFactory("costCenter", (root, value) =>
  root.GetCostCenterMgr().GetNameById(value),
);

export const jobPositionField = makeRecordIdFieldFactory(
  "jobPosition",
  (_, value) => jobPositionMgr()?.GetNameById(value) ?? "",
);

export const departmentField: FieldTypeFactory<string> = (label, options) => {
  // the ids of departments are texts
  const departmentPathOf = (id: string) => models().GetUserMgr().GetGroupNameById(id) || lpk("<Invalid>");
  return makeFieldType({ control: "department", ...codecs.text, show: departmentPathOf, none: "0" }, label, {
    savedText: true,
    ...options,
  });
};

/** Accepts only values among the current choices. An outdated value still shows, but must be changed before submitting. */
export function requireOfferedValue(field: Field): void {
  const isValueOffered = () => isEmptyValue(field.value) || field.choices.some(({ value }) => value === field.value);
  field.valid = () => field.readOnly || isValueOffered() || lpk("mob.No longer offered");
}
export const valueMustBeAmongChoices = <V>(type: FieldType<Field<V>>): FieldType<Field<V>> =>
  withSetup(type, (field) => requireOfferedValue(field as Field));

export const makeChoicesFromTexts = (key: string, count: number, from = 0): Choice<number>[] =>
  Array.from({ length: count }, (_, index) => ({ value: index + from, text: lpk(key, null, index + from) }));

/** Selects the choice if there is exactly one. */
export function selectOnlyChoice(field: Field<string>): void {
  const [only, ...others] = field.choices;
  if (field.present && field.value === "" && only && others.length === 0) field.value = only.value as string;
}

/** Converts rows of value, text and another spelling for the search into choices. */
export const makeChoicesFromRows = <V>(rows: readonly (readonly [V, string, string?, ...unknown[]])[]): Choice<V>[] =>
  rows.map(([value, text, phrase = ""]) => ({ value, text, phrase }));

export const userTypeField = (options?: FieldOptions<NumberOrNone>): FieldType<Field<NumberOrNone>> => {
  // in some companies 0 is a type; in others it means that there is none yet
  const choices = () => makeChoicesFromRows(models().GetUserMgr().listEmployeeTypes());
  return choice("dword", "usr.Type:", { choices, unlistedIsEmpty: true, ...options });
};

export const requestPicker = (
  label: Label,
  query: Partial<PrecursorQuery>,
  options: FieldOptions<string> & { link?: "always" | "never" } = {},
): FieldType<Picker<PrecursorQuery>> => makeRequestPickerType(label, query, options);

/** The earlier request to which this one refers. A number as `query` offers the rejected requests of that type. */
export const precursorPicker = (
  label: Label,
  query: number | Partial<PrecursorQuery>,
): FieldType<Picker<PrecursorQuery>> => {
  const queryConditions = typeof query === "number" ? { nState: 4, nWfType: query } : query;
  return requestPicker(label, queryConditions, { required: true, optionalColumn: true });
};
