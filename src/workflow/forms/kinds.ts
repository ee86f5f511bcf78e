/** The words of which request forms are made: one gives a value's control and its form on the wire. */
import { lpk } from "../../app/lpk.ts";
import { type Models, models } from "../../app/models.ts";
import { FormatTimeByOffsetMinutes } from "../../core/date-time.ts";
import { ToFixedStr } from "../../core/numbers.ts";
import { jobPositions } from "../../model/job-positions.ts";
import { userName } from "../../model/user-names.ts";
import type { Choice, Field, FieldSet, Kind, Kinds, Label, Options, Picker, Place, PrecursorQuery } from "./field.ts";
import { fieldKind, type Wire } from "./form-field.ts";
import { pickerKind } from "./request-picker.ts";
import { isEmptyValue } from "./stored-value.ts";
import { dayWire, type NumberOrNone, type Wires, wires } from "./wires.ts";

export { rows as lines } from "./rows.ts";

type FieldList = readonly (readonly [key: string, kind: Kinds[string]])[];

/** One section of a request; where a scheme says which fields there are, they come as a list. */
export function fieldSet<F extends Kinds>(title: Label, fields: F): FieldSet<F>;
export function fieldSet(title: Label, fields: FieldList): FieldSet;
export function fieldSet(title: Label, fields: Kinds | FieldList): FieldSet {
  const list = Array.isArray(fields) ? (fields as FieldList) : Object.entries(fields);
  return { title, fields: Object.fromEntries(list) as Kinds, order: list.map(([key]) => key) };
}

/** A section that is read, and goes back as it came, but never shows. */
export const kept = <F extends Kinds>(fields: F): FieldSet<F> => ({ ...fieldSet("", fields), isKept: true });

/** What stands elsewhere, such as what the server adds to a request: every form shows it, and none sends it. */
export const shownFrom = <F extends Kinds>(title: Label, from: FieldSet["from"], fields: F): FieldSet<F> => ({
  ...fieldSet(title, fields),
  from,
  isShownOnly: true,
});

/** Whatever else its fields begin with. */
export const prepared = <F extends Field>(kind: Kind<F>, prepare: (field: F, place: Place) => unknown): Kind<F> => ({
  ...kind,
  create(place) {
    const field = kind.create(place);
    prepare(field, place);
    return field;
  },
});

/** On every form that has the section, whatever its columns. */
export const always = <F extends Field>(kind: Kind<F>): Kind<F> => ({
  ...kind,
  create: (place) => kind.create({ ...place, hasAll: true }),
});

/** What shows with another value of its section, but is saved in any case. */
export const alwaysSaved = <F extends Field>(kind: Kind<F>): Kind<F> => ({
  ...kind,
  write: (field, section, place) => kind.write(field, section, field.present ? place : { ...place, tree: null }),
});

type Make<V> = (label: Label, o?: Options<V>) => Kind<Field<V>>;

const make =
  <V>(wire: Wire<V>): Make<V> =>
  (label, o) =>
    fieldKind(wire, label, o);

export const textBox: Make<string> = make({ control: "text", ...wires.text });
export const textArea: Make<string> = make({ control: "area", ...wires.text });
/** A text that the form works out, and people only read. */
export const info: Make<string> = (label, o) =>
  fieldKind({ control: "text", ...wires.text }, label, { ...o, readOnly: true });
/** Offers texts, and takes others. */
export const comboBox: Make<string> = make({ control: "combo", ...wires.text });

export const checkBox: Make<boolean> = make({
  control: "check",
  read: (tree, name) => wires.bool.read(tree, name) ?? false,
  write: (tree, name, value) => tree.WriteBool("", name, value),
  show: (value) => lpk(value ? "Yes" : "No"),
});

/** A day, "yyyy-mm-dd". */
export const date: Make<string> = make({
  control: "day",
  ...dayWire,
});

/** Minutes of the day, picked in half hours. */
export const timeOfDay: Make<NumberOrNone> = make({
  control: "time",
  ...wires.dword,
  show: (value) => FormatTimeByOffsetMinutes(value),
});
const lastMinute: Make<NumberOrNone> = make({
  control: "time",
  ...wires.dword,
  read(tree, name) {
    const end = wires.dword.read(tree, name);
    return end === 0 ? 1440 : end;
  },
  refusal: (value) => (value > 0 ? "" : "mob.Not possible"),
  show: (value) => FormatTimeByOffsetMinutes(value),
});
/** The end of a span: it is never at 0, but at "24:00" of the day before, and is saved so. */
export const endTime: Make<NumberOrNone> = (label, o) =>
  prepared(lastMinute(label, o), (field) => {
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
): Kind<Field<NumberOrNone>> {
  const kind = fieldKind<NumberOrNone>(
    {
      control: "number",
      ...wires[wire],
      refusal: (value) => refusalOf(wire, value),
      show: (value, field) =>
        field.unit !== 1 || field.decimals === undefined
          ? ToFixedStr(value / field.unit, { bAuto: true })
          : value.toFixed(field.decimals),
    },
    label,
    o,
  );
  return prepared(kind, (field) => Object.assign(field, { unit, decimals }));
}

const yesOrNo = () => [true, false].map((value) => ({ value, text: lpk(value ? "Yes" : "No") }));

/** A "bool" offers yes and no, if nothing else. */
export function choice<W extends keyof Wires>(wire: W, label: Label, o?: Options<Wires[W]>): Kind<Field<Wires[W]>> {
  const choices = wire === "bool" ? { choices: yesOrNo } : {};
  return fieldKind({ ...wires[wire], control: "choice" } as Wire<Wires[W]>, label, { ...choices, ...o } as typeof o);
}

/** A record of the company, by its id; its name is saved beside it. */
function record(control: string, nameOf: (root: Models, id: number) => string): Make<NumberOrNone> {
  const show = (value: number) => nameOf(models(), value) || lpk("<Invalid>");
  const wire: Wire<NumberOrNone> = { control, ...wires.id, show };
  return (label, o) => fieldKind(wire, label, { savedText: true, ...o });
}

export const user = record("user", (_, value) => userName(value));
export const site = record("site", (root, value) => root.GetSiteGeoMgr().GetPathById(value));
export const place = record("place", (root, value) => root.GetSiteGeoMgr().GetPathById(value));
export const costCenter = record("costCenter", (root, value) => root.GetCostCenterMgr().GetNameById(value));

export const jobPosition = record("jobPosition", (_, value) => jobPositions()?.GetNameById(value) ?? "");

/** Departments have texts as ids. */
export const department: Make<string> = (label, o) => {
  const show = (value: string) => models().GetUserMgr().GetGroupNameById(value) || lpk("<Invalid>");
  return fieldKind({ control: "department", ...wires.text, show, none: "0" }, label, { savedText: true, ...o });
};

/** A choice may have gone out of use since it was stored: it shows and stays, but nobody who can change it submits it. */
export const offeredOnly = <V>(kind: Kind<Field<V>>): Kind<Field<V>> =>
  prepared(kind, (field) => {
    const isOffered = () => isEmptyValue(field.value) || field.choices.some(({ value }) => value === field.value);
    field.valid = () => field.readOnly || isOffered() || lpk("mob.No longer offered");
  });

export const languageChoices = (key: string, count: number, from = 0): Choice<number>[] =>
  Array.from({ length: count }, (_, index) => ({ value: index + from, text: lpk(key, null, index + from) }));

/** Where there is no choice, nobody has to make it. */
export function chooseOnly(field: Field<string>): void {
  const [only, ...others] = field.choices;
  if (field.present && field.value === "" && only && others.length === 0) field.value = only.value as string;
}

/** What managers give for pickers: value, text, and another spelling by which it is found. */
export const rowChoices = <V>(rows: readonly (readonly [V, string, string?, ...unknown[]])[]): Choice<V>[] =>
  rows.map(([value, text, phrase = ""]) => ({ value, text, phrase }));

/** The type of an employee. 0 is one in some companies; in others it says that there is none yet. */
export const userType = (o?: Options<NumberOrNone>): Kind<Field<NumberOrNone>> => {
  const choices = () => rowChoices(models().GetUserMgr().GetUserType());
  return choice("dword", "usr.Type:", { choices, onlyListed: true, ...o });
};

export const request = (
  label: Label,
  query: Partial<PrecursorQuery>,
  o: Options<string> & { cite?: "always" | "never" } = {},
): Kind<Picker<PrecursorQuery>> => pickerKind(label, query, o);

/** The request that this one takes up: one of the same type that was rejected, or others. */
export const earlier = (label: Label, query: number | Partial<PrecursorQuery>): Kind<Picker<PrecursorQuery>> => {
  const wanted = typeof query === "number" ? { nState: 4, nWfType: query } : query;
  return request(label, wanted, { required: true, optionalColumn: true });
};
