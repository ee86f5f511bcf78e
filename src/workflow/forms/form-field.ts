import { shallowReactive } from "vue";
import { lpk } from "../../app/lpk.ts";
import { CConfig } from "../../core/config.ts";
import { WriteValueByType } from "../../core/config-values.ts";
import type { Choice, Choices, Field, FieldEvent, Kind, Names, Options, Place } from "./field.ts";

/** How a kind of value looks, and how it travels. */
export interface Wire<V> {
  control: string;
  read(section: CConfig, name: string): V;
  write(section: CConfig, name: string, value: V): void;
  /** Can the value travel as it is? */
  accepts?(value: NonNullable<V>): boolean;
  /** The text of a value that no choice has. */
  show?(value: NonNullable<V>, field: FormField<V>): string;
}

export const isEmptyValue = (value: unknown): boolean => value === null || value === undefined || value === "";

export class FormField<V> implements Field<V> {
  readonly name: string;
  readonly label: string;
  readonly control: string;
  readonly present: boolean;
  readonly group: string | undefined;
  readOnly: boolean;
  required: boolean;
  hidden: boolean;
  unit: number;
  valid: () => boolean = () => true;
  /** Grows each time the cursor is wanted here, also when it is the same field again. */
  calls = 0;
  /** Nothing has changed it since it was read. */
  isAsRead = true;
  private currentValue: V;
  private ownText: string | null = null;
  private list: Choices<V> | (() => Choices<V>) = [];
  private readonly wire: Wire<V>;
  private readonly tell: (event: FieldEvent) => void = () => {};

  constructor(wire: Wire<V>, label: string, o: Options<V>, place: Place, names: WireNames) {
    const { section, key, at } = place;
    this.wire = wire;
    this.control = wire.control;
    this.name = key.startsWith("_") ? (o.name ?? key) : `${section}_${o.name ?? names.found ?? key}`;
    this.label = lpk(label);
    this.present = isPresent(o, place, names);
    this.group = o.group;
    this.readOnly = place.readOnly || o.readOnly === true;
    this.required = o.required === "column" ? names.found !== null : o.required === true;
    this.hidden = o.hidden ?? false;
    this.unit = o.unit ?? 1;
    if (o.choices) this.list = o.choices(at);
    this.currentValue = startValue(wire, o, place, names);
    // the field's proxy is what everybody else has
    const self = shallowReactive(this) as FormField<V>;
    this.tell = (event) => place.notify(self, event);
    // biome-ignore lint/correctness/noConstructorReturn: changes must be seen by the views
    return self;
  }

  get value(): V {
    return this.currentValue;
  }
  set value(value: V) {
    this.currentValue = value;
    this.ownText = null;
    this.isAsRead = false;
  }

  get text(): string {
    if (this.ownText !== null) return this.ownText;
    const { value } = this;
    if (isEmptyValue(value)) return "";
    const choice = this.choices.find((one) => one.value === value);
    return choice?.text ?? this.wire.show?.(value as NonNullable<V>, this) ?? String(value);
  }
  set text(text: string) {
    this.ownText = text;
  }

  get choices(): readonly Choice[] {
    return typeof this.list === "function" ? this.list() : this.list;
  }
  set choices(list: Choices<V> | (() => Choices<V>)) {
    this.list = list;
  }

  input(value: V, text?: string): void {
    this.value = value;
    if (text !== undefined) this.text = text;
    this.tell("input");
  }

  /** For controls: the cursor came or went, or a key was pressed. */
  happen(event: Exclude<FieldEvent, "input">): void {
    this.tell(event);
  }

  get isMissing(): boolean {
    return this.required && isEmptyValue(this.value);
  }

  get isWrong(): boolean {
    const { value } = this;
    return isEmptyValue(value) ? this.required : this.wire.accepts?.(value as NonNullable<V>) === false;
  }
}

interface WireNames {
  now: string;
  /** The name that the form uses, or null when it lacks the value. */
  found: string | null;
}

const listOf = (names: Names): readonly string[] => (typeof names === "string" ? [names] : names);

function findName(tree: CConfig | null, names: readonly string[]): string | null {
  return names.find((name) => tree?.IsValueExist("", name)) ?? null;
}

function namesOf<V>(o: Options<V>, { key, tree }: Place): WireNames {
  const names = listOf(o.saved ?? key);
  return { now: names[0]!, found: findName(tree, names) };
}

function isPresent<V>(o: Options<V>, { key, tree }: Place, names: WireNames): boolean {
  if (!tree) return false;
  if (o.with) return tree.IsValueExist("", o.with);
  return names.found !== null || key.startsWith("_");
}

function startValue<V>(wire: Wire<V>, o: Options<V>, { tree, at, isBlank }: Place, { now, found }: WireNames): V {
  if (tree && found && !isBlank) return wire.read(tree, found);
  const none = wire.read(new CConfig(), now);
  return tree && o.start ? o.start(at) : none;
}

const copyNames = (copy: true | Names, { section, key }: Place): readonly string[] =>
  copy === true ? [`!${key}`, `~${section}_${key}SaveRawValue`] : listOf(copy);

/** What finished and untouched values need is written as it was read: import and export lose nothing. */
function writeAsRead(from: CConfig, found: string, to: CConfig, now: string): void {
  WriteValueByType(to, now, from.GetValueType("", found), from.ReadRawValue("", found));
}

export function fieldKind<V>(wire: Wire<V>, label: string, o: Options<V> = {}): Kind<Field<V>> {
  return {
    create(place) {
      const field = new FormField(wire, label, o, place, namesOf(o, place));
      const copy = o.copy && findName(place.tree, copyNames(o.copy, place));
      if (copy && !place.isBlank) {
        const text = place.tree!.ReadString("", copy);
        if (text !== "") field.text = text;
      }
      return field;
    },
    write(live, section, place) {
      const field = live as FormField<V>;
      const { now, found } = namesOf(o, place);
      if (place.key.startsWith("_") && !o.saved) return;
      if (o.written === "column" && found === null) return;
      if (field.isAsRead && found && !place.isBlank) writeAsRead(place.tree!, found, section, now);
      else wire.write(section, now, field.value);
      if (o.copy) section.WriteString("", copyNames(o.copy, place)[0]!, field.text);
    },
  };
}
