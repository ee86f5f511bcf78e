/** Where a field's value lies in a request, and whether it is there, answered and written: only this file knows. */
import { lpk } from "../../app/lpk.ts";
import { CConfig } from "../../core/config.ts";
import { copyValue } from "../../core/config-values.ts";
import { NOT_VALID_Number } from "../../core/date-time.ts";
import type { FieldContext, Options } from "./field.ts";
import type { FormField, ValueCodec } from "./form-field.ts";

export const isEmptyValue = (value: unknown): boolean => value === null || value === undefined || value === "";

/**
 * "Vars\Rate" lies in the subkey "Vars", unless the section has a value of that very name. Behind the first backslash
 * stands a name that a company may have given.
 */
export function splitPath(section: CConfig | null, name: string): [path: string, name: string] {
  const end = section?.IsValueExist("", name) ? -1 : name.indexOf("\\");
  return [name.slice(0, Math.max(end, 0)), name.slice(end + 1)];
}
const has = (tree: CConfig | null, name: string): boolean => tree?.IsValueExist(...splitPath(tree, name)) ?? false;
const isWith = (tree: CConfig, name: string): boolean => has(tree, name) || tree.IsSubkeyExist(name);
const listOf = (names: string | readonly string[] = []): readonly string[] =>
  typeof names === "string" ? [names] : names;

/** What people see of a record that nobody knows is no name: it is never stored as one. */
const known = <V>(value: V): V => (value === lpk("<Invalid>") ? ("" as V) : value);

/**
 * A number can only say 0, which is an answer. So what is still missing in a draft has an empty text beside it,
 * where others expect the text of the answer.
 */
const unansweredMark = (key: string): string => `!${key.replaceAll("\\", " ")}`;

export const isUnansweredMark = (section: CConfig, name: string): boolean =>
  name.startsWith("!") && section.ReadRawValue("", name) === "";

/** Nobody has answered it, though the section has a number there. */
export const isMarkedUnanswered = (section: CConfig, key: string): boolean =>
  isUnansweredMark(section, unansweredMark(key));

/** A field of the form may have the mark's name: it knows better. */
export function markUnanswered(section: CConfig, key: string): void {
  if (!has(section, unansweredMark(key))) section.WriteString("", unansweredMark(key), "");
}

/** Lists and formulas of a scheme say what a value may be. */
const isDefinition = (tree: CConfig, path: string, name: string): boolean =>
  [CConfig.TYPE_STRING_SET, CConfig.TYPE_STRING_EXP].includes(tree.GetValueType(path, name));

export class StoredValue<V> {
  /** The name under which the section has it: its own or an older one. Null without a value. */
  readonly storedName: string | null;
  private readonly o: Options<V>;
  private readonly place: FieldContext;

  constructor(o: Options<V>, place: FieldContext) {
    this.o = o;
    this.place = place;
    const names = o.saved === false ? [] : [place.key, ...listOf(o.legacyNames)];
    this.storedName = names.find((name) => has(place.tree, name)) ?? null;
  }

  /** The form has it. */
  get isPresent(): boolean {
    const { tree, key, hasAll } = this.place;
    if (!tree || hasAll) return tree !== null;
    if (this.o.with) return isWith(tree, this.o.with);
    // columns are the section's own values: what lies deeper, is only shown, or saved for those who read, has none
    return this.storedName !== null || this.o.saved === false || /^!|\\/.test(key);
  }

  get isWritten(): boolean {
    const { saved, with: other, optionalColumn } = this.o;
    const { tree } = this.place;
    if (saved === false || (tree && other && !isWith(tree, other))) return false;
    return !optionalColumn || this.storedName !== null;
  }

  /** The name of its saved text comes first. */
  private get textNames(): readonly string[] {
    const { section, key } = this.place;
    const { savedText } = this.o;
    if (!savedText) return [];
    return savedText === true ? [`!${key}`, `~${section}_${key}SaveRawValue`] : listOf(savedText);
  }

  /** Its saved text, or "". */
  get text(): string {
    const { tree, isBlank } = this.place;
    const name = isBlank ? undefined : this.textNames.find((one) => has(tree, one));
    return name === undefined ? "" : String(tree!.ReadRawValue(...splitPath(tree, name)));
  }

  /** A scheme's column may hold the value with which new requests begin. */
  private isAnswer(tree: CConfig, path: string, name: string): boolean {
    const { key, isBlank, readOnly } = this.place;
    const value = String(tree.ReadRawValue(path, name));
    const saysNothing = ["0", "false"].includes(value);
    if (isDefinition(tree, path, name)) return false;
    if (isBlank) return !saysNothing && value !== "" && value !== String(NOT_VALID_Number);
    // others may save an empty text beside "<None>"
    const canBeOpen = !readOnly && !(this.o.none && this.o.savedText);
    return !(canBeOpen && saysNothing && isMarkedUnanswered(tree, key));
  }

  read(wire: ValueCodec<V>): V {
    const { tree, at, isBlank } = this.place;
    const nothing = () => wire.read(new CConfig(), "");
    if (!tree) return nothing();
    const [path, name] = splitPath(tree, this.storedName ?? "");
    const isAnswered = this.storedName !== null && this.isAnswer(tree, path, name);
    if (!isAnswered) return this.o.start && (isBlank || this.storedName === null) ? this.o.start(at) : nothing();
    const value = wire.read(tree.ObtainSubkeyIfExist(path), name);
    return this.o.none && !isBlank && isEmptyValue(value) ? (wire.none as V) : value;
  }

  write(wire: ValueCodec<V>, field: FormField<V>, section: CConfig): void {
    if (!this.isWritten) return;
    const { key, tree, isBlank, readOnly, isCell } = this.place;
    const [path, name] = splitPath(tree, key);
    const target = section.GainSubkey(path);
    // what nobody touched keeps all that it holds
    if (field.isUnchanged && !isBlank && has(tree, key)) copyValue(tree!.ObtainSubkeyIfExist(path), target, name);
    else wire.write(target, name, known(field.value));
    // 0 is midnight, so a time that people may leave open has to say that it is
    const isTime = field.isVisible && wire.control === "time" && !key.startsWith("!");
    const isOpen = isEmptyValue(field.value) && (field.isMissing || isTime);
    const readsAsAnswer = this.o.none === true || !isEmptyValue(wire.read(target, name));
    if (isOpen && readsAsAnswer && !readOnly && !isCell) markUnanswered(section, key);
    const [text] = this.textNames;
    if (text) section.WriteString(...splitPath(section, text), known(field.text));
  }
}
