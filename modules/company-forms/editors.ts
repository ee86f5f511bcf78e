/** How a company's fields look and travel. A script may describe the editor; else the type of the value says it. */
import { lpk } from "#client";
import {
  choice,
  comboBox,
  date,
  department,
  type Field,
  type Kind,
  number,
  type Options,
  offeredOnly,
  place,
  site,
  textArea,
  typedNumber,
  user,
} from "#forms";
import { CConfig, WriteValueByType } from "#records";
import type { Variable, VariableSet } from "./definitions.ts";
import { interpreter, outsideFormulas } from "./interpreter.ts";

/** What the script "New Editor" gives. */
export interface Editor {
  kind: "text" | "number" | "choice" | "date" | "employee" | "department" | "site" | "place";
  label?: string;
  /** Of a number. */
  decimals?: number;
  /** Of a choice; `open` takes other texts too. */
  choices?: readonly unknown[];
  open?: boolean;
}

function editorOf({ type, choices, takesOthers, precision, expression }: Variable, isLines: boolean): Editor {
  if (type === CConfig.TYPE_STRING_SET) return { kind: "choice", choices, open: takesOthers };
  if (type === CConfig.TYPE_DWORD) return { kind: "number", decimals: 0 };
  if (type !== CConfig.TYPE_DOUBLE) return { kind: "text" };
  // results have the decimals that they need
  const otherwise = isLines || expression !== "" ? undefined : 2;
  return { kind: "number", decimals: precision ?? otherwise };
}

function describedEditor({ scripts }: Variable): Partial<Editor> {
  const script = scripts.ReadString("", "New Editor");
  return script === "" ? {} : (interpreter().run(script, outsideFormulas, { args: [] }).value as Partial<Editor>);
}

/** Was it stored with more digits than people now type? */
const isFiner = (value: unknown, decimals: number | undefined): boolean =>
  typeof value === "number" &&
  decimals !== undefined &&
  // six digits are what people type; behind them stands what a division has left
  Number(value.toFixed(decimals)) !== Number(value.toFixed(Math.max(decimals, 6)));

const allDigits = (decimals: number | undefined) => (value: number) =>
  decimals === undefined || isFiner(value, decimals) ? typedNumber(value) : value.toFixed(decimals);

type Shared = Pick<Options<never>, "required" | "readOnly" | "name">;

function kindOf(
  { kind, label = "", decimals, choices = [], open }: Editor,
  { type }: Variable,
  isLines: boolean,
  o: Shared,
): unknown {
  const list = { ...o, choices: () => choices.map((one) => ({ value: String(one), text: String(one) })) };
  // the text of a chosen record is looked up
  const record = { ...o, savedText: false };
  const digits = isLines || decimals === undefined ? { decimals, show: allDigits(decimals) } : { decimals };
  const makers: Record<Editor["kind"], () => unknown> = {
    text: () => textArea(label, o),
    number: () => number(type === CConfig.TYPE_DWORD ? "count" : "double", label, { ...o, ...digits }),
    choice: () => (open ? comboBox(label, list) : offeredOnly(choice("text", label, list))),
    date: () => date(label, o),
    employee: () => user(label, record),
    department: () => department(label, record),
    site: () => site(label, record),
    place: () => place(label, record),
  };
  if (!Object.hasOwn(makers, kind)) throw new Error(`${lpk("gen_cwf.err.editor")} ${kind}`);
  return makers[kind]();
}

export const valueKey = (name: string): string => `Vars\\${name}`;

export function variableKind(variable: Variable, { name: set, isLines }: VariableSet): Kind<Field> {
  const { name, type, isReadOnly, isRequired } = variable;
  const editor = { label: name, ...editorOf(variable, isLines), ...describedEditor(variable) };
  const o = { required: isRequired, readOnly: isReadOnly, name: `${set}_${name}` };
  const kind = kindOf(editor, variable, isLines, o) as Kind<Field>;
  return {
    create(place) {
      const isStored = place.tree?.IsValueExist("Vars", name);
      if (isLines || isStored || !place.tree) {
        const field = kind.create(place);
        if (isLines && isFiner(field.value, field.decimals)) field.decimals = undefined;
        return field;
      }
      const tree = new CConfig();
      WriteValueByType(tree, name, type, variable.begins, "Vars");
      return kind.create({ ...place, tree, isBlank: false });
    },
    /** The value's type decides how it travels, whatever its editor. */
    write(field, section, place) {
      // nobody has said 0
      if (isLines && field.control === "number" && field.value === null) return;
      kind.write(field, section, place);
      const values = section.GainSubkey("Vars");
      if (values.GetValueType("", name) !== type) WriteValueByType(values, name, type, field.value ?? "");
    },
  };
}
