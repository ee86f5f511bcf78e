/** The words of which request forms are made: one gives a value's control and its form on the wire. */
import { lpk } from "../../app/lpk.ts";
import { type Models, models } from "../../app/models.ts";
import { CConfig } from "../../core/config.ts";
import { FormatTimeByOffsetMinutes, GetUTCSecond, NOT_VALID_Number, ReadDate } from "../../core/date-time.ts";
import { ToFixedStr } from "../../core/numbers.ts";
import type { Choice, Field, Fields, Kind, Options, Picker, PrecursorQuery, Section } from "./field.ts";
import { type FormField, fieldKind, type Wire } from "./form-field.ts";
import { pickerKind } from "./request-picker.ts";

export { rows } from "./rows.ts";

export const section = <F extends Fields>(title: string, fields: F): Section<F> => ({ title, fields });

type Make<V> = (label: string, o?: Options<V>) => Kind<Field<V>>;

const make =
  <V>(wire: Wire<V>): Make<V> =>
  (label, o) =>
    fieldKind(wire, label, o);

/** Stored under any type, shown as text: older forms have numbers where newer ones have texts. */
function readText(tree: CConfig, name: string): string {
  const value = tree.ReadRawValue("", name);
  return value === undefined ? "" : String(value);
}
const string = {
  read: readText,
  write: (tree: CConfig, name: string, value: string) => tree.WriteString("", name, value),
};

export const text: Make<string> = make({ control: "text", ...string });
export const area: Make<string> = make({ control: "area", ...string });
/** Only to read; mostly a display copy, named by `saved`. */
export const shown: Make<string> = (label, o) =>
  fieldKind({ control: "text", ...string }, label, { ...o, readOnly: true });

export const check: Make<boolean> = make({
  control: "check",
  read: (tree, name) => tree.ReadBool("", name),
  write: (tree, name, value) => tree.WriteBool("", name, value),
  show: (value) => lpk(value ? "Yes" : "No"),
});

const readDay = (tree: CConfig, name: string): string => {
  const time = String(tree.ReadRawValue("", name) ?? "0");
  return time === "0" ? "" : /^\d{4}-/.test(time) ? time : ReadDate(time);
};
export const day: Make<string> = make({
  control: "day",
  read: readDay,
  write: (tree, name, value) => tree.WriteQWord("", name, GetUTCSecond(value) || NOT_VALID_Number),
});

type NumberOrNone = number | null;
const readNumber = (tree: CConfig, name: string): NumberOrNone => {
  const value = tree.ReadRawValue("", name);
  return value === undefined || value === "" ? null : CConfig.DWordToSigned(Number(value));
};
const writeDWord = (tree: CConfig, name: string, value: NumberOrNone): void => tree.WriteDWord("", name, value ?? 0);

/** Minutes of the day. */
export const time: Make<NumberOrNone> = make({
  control: "time",
  read: readNumber,
  write: writeDWord,
  show: (value) => FormatTimeByOffsetMinutes(value),
});

export function number(wire: "dword" | "double", label: string, o?: Options<NumberOrNone>): Kind<Field<NumberOrNone>> {
  const write =
    wire === "dword"
      ? writeDWord
      : (tree: CConfig, name: string, value: NumberOrNone) => tree.WriteDouble("", name, value ?? 0);
  const show = (value: number, field: FormField<NumberOrNone>) => ToFixedStr(value / field.unit, { bAuto: true });
  const accepts = (value: number) => wire === "double" || (Number.isInteger(value) && Math.abs(value) < 2 ** 32);
  return fieldKind({ control: "number", read: readNumber, write, accepts, show }, label, o);
}

/** A length and the length of a day, both in minutes. */
export interface Span {
  minutes: number;
  day: number;
}
export const span: Make<Span | null> = make<Span | null>({
  control: "text",
  read(tree, name) {
    const parts = readText(tree, name).split(",");
    const [minutes = Number.NaN, length = 0] = parts.map(Number);
    return readText(tree, name) === "" || Number.isNaN(minutes) ? null : { minutes, day: length };
  },
  write: (tree, name, value) => tree.WriteString("", name, value ? `${value.minutes},${value.day}` : ""),
  show: ({ minutes }) => lpk("wfe.{HOURS} hours", { HOURS: ToFixedStr(minutes / 60, { bAuto: true }) }),
});

export interface Wires {
  string: string;
  bool: boolean | null;
  dword: number | null;
  double: number | null;
  id: number | null;
}

const idWire = {
  read: (tree: CConfig, name: string): NumberOrNone => readNumber(tree, name) || null,
  write: writeDWord,
};

const choiceWires: { [W in keyof Wires]: Omit<Wire<Wires[W]>, "control"> } = {
  string,
  bool: {
    read: (tree, name) => (tree.IsValueExist("", name) ? tree.ReadBool("", name) : null),
    write: (tree, name, value) => tree.WriteBool("", name, value ?? false),
  },
  dword: { read: readNumber, write: writeDWord },
  double: { read: readNumber, write: (tree, name, value) => tree.WriteDouble("", name, value ?? 0) },
  id: idWire,
};

export function choice<W extends keyof Wires>(wire: W, label: string, o?: Options<Wires[W]>): Kind<Field<Wires[W]>> {
  return fieldKind({ ...choiceWires[wire], control: "choice" } as Wire<Wires[W]>, label, o);
}

/** A record of the company, by its id; its name is saved beside it. */
function record(control: string, nameOf: (root: Models, id: number) => string): Make<NumberOrNone> {
  const wire: Wire<NumberOrNone> = { control, ...idWire, show: (id) => nameOf(models(), id) };
  return (label, o) => fieldKind(wire, label, { copy: true, ...o });
}

export const user = record("user", (root, id) => root.GetUserMgr().GetUserNameById(id));
export const site = record("site", (root, id) => root.GetSiteGeoMgr().GetCityNameById(id));
export const place = record("place", (root, id) => root.GetSiteGeoMgr().GetCityNameById(id));
export const costCenter = record("costCenter", (root, id) => root.GetCostCenterMgr().GetNameById(id));

interface JobPositions {
  GetJobPositionMgr(): { GetNameById(id: number): string };
}
export const jobPosition = record("jobPosition", (root, id) => {
  const module = (root as Models & { mdlHRCMNMgr?: JobPositions }).mdlHRCMNMgr;
  return module?.GetJobPositionMgr().GetNameById(id) ?? lpk("<Invalid>");
});

/** Departments have texts as ids. */
export const department: Make<string> = (label, o) => {
  const show = (id: string) => models().GetUserMgr().GetGroupNameById(id);
  return fieldKind({ control: "department", ...string, show }, label, { copy: true, ...o });
};

export const languageChoices = (key: string, count: number, from = 0): Choice<number>[] =>
  Array.from({ length: count }, (_, index) => ({ value: index + from, text: lpk(key, null, index + from) }));

export const request = (
  label: string,
  query: Partial<PrecursorQuery>,
  o: Options<string> & { cite?: "always" | "never" } = {},
): Kind<Picker<PrecursorQuery>> => pickerKind(label, query, o);
