/** Reads and writes the value of a field in a request's tree: its name, its initial value, and whether it is answered. */
import { lpk } from "../../app/lpk.ts";
import { CConfig } from "../../core/config.ts";
import { copyValue } from "../../core/config-values.ts";
import { unsetTime } from "../../core/date-time.ts";
import type { FieldContext, FieldOptions } from "./field.ts";
import type { FormField, ValueCodec } from "./form-field.ts";

export const isEmptyValue = (value: unknown): boolean => value === null || value === undefined || value === "";

/**
 * Splits "Vars\Rate" into the subkey "Vars" and the name "Rate", unless the section has a value with the whole name. Only the
 * first backslash separates, because companies' names may contain others.
 */
export function splitPath(section: CConfig | null, name: string): [path: string, name: string] {
  const separatorIndex = section?.IsValueExist("", name) ? -1 : name.indexOf("\\");
  return [name.slice(0, Math.max(separatorIndex, 0)), name.slice(separatorIndex + 1)];
}
const hasValue = (tree: CConfig | null, name: string): boolean => tree?.IsValueExist(...splitPath(tree, name)) ?? false;
const hasValueOrSubkey = (tree: CConfig, name: string): boolean => hasValue(tree, name) || tree.IsSubkeyExist(name);
const toArrayOfNames = (names: string | readonly string[] = []): readonly string[] =>
  typeof names === "string" ? [names] : names;

/** "<Invalid>" is shown for an unknown record, and must not be saved as its name. */
const clearInvalidPlaceholder = <V>(value: V): V => (value === lpk("<Invalid>") ? ("" as V) : value);

/**
 * Empty numbers are saved as 0. In a draft, an empty text "!<key>" beside the number tells "unanswered" from a real 0.
 * Third-party code reads the text of the value under this name, and correctly finds it empty.
 */
export const unansweredMarkOf = (key: string): string => `!${key.replaceAll("\\", " ")}`;

export const isUnansweredMark = (section: CConfig, name: string): boolean =>
  name.startsWith("!") && section.ReadRawValue("", name) === "";

/** True if the number in the section is only the 0 of an unanswered field. */
export const isMarkedUnanswered = (section: CConfig, key: string): boolean =>
  isUnansweredMark(section, unansweredMarkOf(key));

/** Marks a number as unanswered, unless another field has a value with the name of the mark. */
export function markUnanswered(section: CConfig, key: string): void {
  if (!hasValue(section, unansweredMarkOf(key))) section.WriteString("", unansweredMarkOf(key), "");
}

/** True if a scheme's column is a list of choices or a formula, and not a value. */
const isChoiceListOrFormula = (tree: CConfig, path: string, name: string): boolean =>
  [CConfig.TYPE_STRING_SET, CConfig.TYPE_STRING_EXP].includes(tree.GetValueType(path, name));

export class StoredValue<V> {
  /** The name of the value in the section: the key or a legacy name. Null if there is no value. */
  readonly nameInSection: string | null;
  private readonly options: FieldOptions<V>;
  private readonly context: FieldContext;

  constructor(options: FieldOptions<V>, context: FieldContext) {
    this.options = options;
    this.context = context;
    const possibleNames = options.saved === false ? [] : [context.key, ...toArrayOfNames(options.legacyNames)];
    this.nameInSection = possibleNames.find((name) => hasValue(context.tree, name)) ?? null;
  }

  get isPresent(): boolean {
    const { tree, key, ignoresColumns } = this.context;
    if (!tree || ignoresColumns) return tree !== null;
    if (this.options.with) return hasValueOrSubkey(tree, this.options.with);
    // values in subkeys, texts for readers ("!…") and values that aren't saved have no column in the scheme
    return this.nameInSection !== null || this.options.saved === false || /^!|\\/.test(key);
  }

  get isWritten(): boolean {
    const { saved, with: other, optionalColumn } = this.options;
    const { tree } = this.context;
    if (saved === false || (tree && other && !hasValueOrSubkey(tree, other))) return false;
    return !optionalColumn || this.nameInSection !== null;
  }

  /** The names of the value's saved text: first the name under which it is written, then legacy names. */
  private get savedTextNames(): readonly string[] {
    const { section, key } = this.context;
    const { savedText } = this.options;
    if (!savedText) return [];
    return savedText === true ? [`!${key}`, `~${section}_${key}SaveRawValue`] : toArrayOfNames(savedText);
  }

  /** The saved text of the value, or "". */
  get savedText(): string {
    const { tree, isBlank } = this.context;
    const name = isBlank ? undefined : this.savedTextNames.find((one) => hasValue(tree, one));
    return name === undefined ? "" : String(tree!.ReadRawValue(...splitPath(tree, name)));
  }

  /** True if the tree has a real value. In a new request that may be an initial value in the scheme's column. */
  private hasAnswer(tree: CConfig, path: string, name: string): boolean {
    const { key, isBlank, readOnly } = this.context;
    const storedValue = String(tree.ReadRawValue(path, name));
    const isZeroOrFalse = ["0", "false"].includes(storedValue);
    if (isChoiceListOrFormula(tree, path, name)) return false;
    if (isBlank) return !isZeroOrFalse && storedValue !== "" && storedValue !== String(unsetTime);
    // if the field offers "<None>", an empty saved text can belong to that choice, and isn't a mark
    const canBeUnanswered = !readOnly && !(this.options.none && this.options.savedText);
    return !(canBeUnanswered && isZeroOrFalse && isMarkedUnanswered(tree, key));
  }

  /** True if an earlier version has saved only the text of the value. */
  get isOnlyText(): boolean {
    return this.nameInSection === null && this.savedText !== "";
  }

  read(codec: ValueCodec<V>): V {
    const { tree, form, isBlank, isCell } = this.context;
    const readEmptyValue = () => codec.read(new CConfig(), "");
    if (!tree) return readEmptyValue();
    // in rows, other clients don't always save "<None>"
    if (isCell && !isBlank && this.options.none && this.nameInSection === null) return codec.none as V;
    const [path, name] = splitPath(tree, this.nameInSection ?? "");
    const isAnswered = this.nameInSection !== null && this.hasAnswer(tree, path, name);
    if (!isAnswered)
      return this.options.start && (isBlank || this.nameInSection === null)
        ? this.options.start(form)
        : readEmptyValue();
    const value = codec.read(tree.getSubkeyOrEmpty(path), name);
    return this.options.none && !isBlank && isEmptyValue(value) ? (codec.none as V) : value;
  }

  write(codec: ValueCodec<V>, field: FormField<V>, section: CConfig): void {
    if (!this.isWritten) return;
    const { key, tree, isBlank, readOnly, isCell } = this.context;
    const [text, legacyText] = this.savedTextNames;
    if (text === "" && this.isOnlyText && field.isUnchangedSinceLoading) {
      section.WriteString("", legacyText!, this.savedText);
      return;
    }
    const [path, name] = splitPath(tree, key);
    const targetTree = section.GainSubkey(path);
    // an unchanged value is copied, because writing it again could lose digits or its type
    if (field.isUnchangedSinceLoading && !isBlank && hasValue(tree, key))
      copyValue(tree!.getSubkeyOrEmpty(path), targetTree, name);
    else codec.write(targetTree, name, clearInvalidPlaceholder(field.value));
    // 0 means midnight, so an empty time is marked even if it is optional. Values "!…" are only texts for readers
    const isVisibleTime = field.isVisible && codec.control === "time" && !key.startsWith("!");
    const isUnanswered = isEmptyValue(field.value) && (field.isMissing || isVisibleTime);
    const looksAnswered = this.options.none === true || !isEmptyValue(codec.read(targetTree, name));
    if (isUnanswered && looksAnswered && !readOnly && !isCell) markUnanswered(section, key);
    if (text) section.WriteString(...splitPath(section, text), clearInvalidPlaceholder(field.text));
  }
}
