/** Where a field's value lies in a request: under its own name or an older one, or nowhere yet. */
import { lpk } from "../../app/lpk.ts";
import { CConfig } from "../../core/config.ts";
import { copyValue } from "../../core/config-values.ts";
import { NOT_VALID_Number } from "../../core/date-time.ts";
import type { Options, Place } from "./field.ts";
import type { FormField, Wire } from "./form-field.ts";

export const isEmptyValue = (value: unknown): boolean => value === null || value === undefined || value === "";

export interface Stored {
  /** The name that the form uses, or null when it lacks the value. */
  found: string | null;
  isPresent: boolean;
  /** Its saved text, or "". */
  text: string;
}

/**
 * "Vars\Rate" lies in the subkey "Vars", unless the section has a value of that very name. Behind the first backslash
 * stands a name that a company may have given.
 */
export function splitPath(section: CConfig | null, name: string): [path: string, name: string] {
  const end = section?.IsValueExist("", name) ? -1 : name.indexOf("\\");
  return [name.slice(0, Math.max(end, 0)), name.slice(end + 1)];
}
const has = (tree: CConfig | null, name: string): boolean => tree?.IsValueExist(...splitPath(tree, name)) ?? false;
/** Columns are the section's own values: what lies deeper, is only shown, or saved for those who read, has none. */
const hasNoColumn = <V>(key: string, o: Options<V>): boolean => o.saved === false || /^!|\\/.test(key);
const listOf = (names: string | readonly string[] = []): readonly string[] =>
  typeof names === "string" ? [names] : names;

const isWith = (tree: CConfig, name: string): boolean => has(tree, name) || tree.IsSubkeyExist(name);

function textNames<V>({ savedText }: Options<V>, { section, key }: Place): readonly string[] {
  if (!savedText) return [];
  return savedText === true ? [`!${key}`, `~${section}_${key}SaveRawValue`] : listOf(savedText);
}

export function findColumn<V>(o: Options<V>, place: Place): Stored {
  const { key, tree, isBlank } = place;
  const names = o.saved === false ? [] : [key, ...listOf(o.older)];
  const found = names.find((name) => has(tree, name)) ?? null;
  const isPresent =
    tree !== null && (place.hasAll || (o.with ? isWith(tree, o.with) : found !== null || hasNoColumn(key, o)));
  const text = isBlank ? undefined : textNames(o, place).find((name) => has(tree, name));
  return { found, isPresent, text: text === undefined ? "" : tree!.ReadString(...splitPath(tree, text)) };
}

/** A scheme's column may hold the value with which new requests begin; lists and formulas are none. */
function isStart(tree: CConfig, path: string, name: string): boolean {
  const type = tree.GetValueType(path, name);
  if (type === CConfig.TYPE_STRING_SET || type === CConfig.TYPE_STRING_EXP) return false;
  return !["", "0", "false", String(NOT_VALID_Number)].includes(String(tree.ReadRawValue(path, name)));
}

/**
 * A number can only say 0, which is an answer. So what is still missing in a draft has an empty text beside it,
 * where others expect the text of the answer.
 */
export const openMark = (key: string): string => `!${key.replaceAll("\\", " ")}`;

export function isOpenStill(
  { tree, key, readOnly }: Pick<Place, "tree" | "key" | "readOnly">,
  path: string,
  name: string,
): boolean {
  // another value may have the mark's name, and be a number
  if (readOnly || tree!.ReadRawValue("", openMark(key)) !== "") return false;
  return ["0", "false"].includes(String(tree!.ReadRawValue(path, name)));
}

export function storedValue<V>(wire: Wire<V>, o: Options<V>, place: Place, { found }: Stored): V {
  const { tree, at, isBlank } = place;
  const [path, name] = splitPath(tree, found ?? "");
  if (tree && found && (!isBlank || isStart(tree, path, name))) {
    const value = wire.read(tree.ObtainSubkeyIfExist(path), name);
    if (isBlank) return value;
    const isNone = o.none === true && isEmptyValue(value);
    const answer = isNone ? (wire.none as V) : value;
    // others may save an empty text beside "<None>"
    const mayBeOpen = !isEmptyValue(answer) && !(isNone && o.savedText);
    return mayBeOpen && isOpenStill(place, path, name) ? wire.read(new CConfig(), name) : answer;
  }
  return tree && o.start ? o.start(at) : wire.read(new CConfig(), name);
}

/** What people see of a record that nobody knows is no name: it is never stored as one. */
const known = <V>(value: V): V => (value === lpk("<Invalid>") ? ("" as V) : value);

export function writeStored<V>(
  wire: Wire<V>,
  o: Options<V>,
  place: Place,
  field: FormField<V>,
  section: CConfig,
): void {
  const { key, tree, isBlank } = place;
  if (o.saved === false || (tree && o.with && !isWith(tree, o.with))) return;
  if (o.optionalColumn && findColumn(o, place).found === null) return;
  const [path, name] = splitPath(tree, key);
  const target = section.GainSubkey(path);
  // what nobody touched keeps all that it holds
  if (field.isAsRead && !isBlank && has(tree, key)) copyValue(tree!.ObtainSubkeyIfExist(path), target, name);
  else wire.write(target, name, known(field.value));
  // 0 is midnight, so a time that people may leave open has to say that it is
  const isOpenTime = wire.control === "time" && !key.startsWith("!") && isEmptyValue(field.value);
  const isAsked = !place.readOnly && !place.isCell && field.present && !field.hidden;
  const isOpen = isAsked && (field.isMissing || isOpenTime);
  const mark = openMark(key);
  const readsAsAnswer = o.none === true || !isEmptyValue(wire.read(target, name));
  // a field of the form may have that name
  if (isOpen && readsAsAnswer && !has(section, mark)) section.WriteString("", mark, "");
  const text = textNames(o, place)[0];
  if (text) section.WriteString(...splitPath(section, text), known(field.text));
}
