/** What a company's formulas and scripts do while one of its forms is filled in. */
import { lpk, rethrowLater } from "#client";
import { computeFields, type Field, type FieldEvent, type Form, patientScripts, type Rows, schemeInputs } from "#forms";
import { type Cells, cellsOf, heldBy, isNothing, resultFor, valuesOf } from "./cell-values.ts";
import { sectionOf, setsOf, type Variable, type VariableSet } from "./definitions.ts";
import { interpreter, outsideFormulas } from "./interpreter.ts";
import { selectText } from "./select-text.ts";

const most = { steps: 500, milliseconds: 2000 };

function change(field: Field, value: unknown): void {
  if (value !== field.value) field.input(value);
}

export class FormScripts {
  private readonly form: Form;
  private readonly sets: readonly VariableSet[];
  private readonly scripts = patientScripts(interpreter());
  private readonly steps: (() => void)[] = [];
  private isRunning = false;
  private readonly reported = new Set<string>();

  constructor(form: Form) {
    this.form = form;
    this.sets = setsOf(form);
  }

  /** By section, as the form asks for them. */
  get rules(): Record<string, () => void> {
    return Object.fromEntries(this.sets.map((set) => [sectionOf(set), () => this.follow(set)]));
  }

  private follow(set: VariableSet): void {
    const fields = this.form.fields[sectionOf(set)]!;
    if (set.isLines) {
      const lines = fields.Lines as Rows | undefined;
      lines?.each((line) => {
        const cells = cellsOf(set, line);
        this.listen(set, cells);
        this.offer(set, cells);
      });
      // a line that was removed counts as well
      if (lines) this.form.on([lines], () => this.run(() => this.tellOthers(set)));
      return;
    }
    const cells = cellsOf(set, fields as Rows["items"][number]);
    this.listen(set, cells);
    const stored = this.form.trees.at(-1)!.ObtainSubkeyIfExist(`${sectionOf(set)}\\Vars`);
    // the values with which a form begins have their results, too
    if (!stored.HasValue()) {
      this.compute(set, cells, (field, value) => {
        field.value = value;
      });
    }
  }

  private listen(set: VariableSet, cells: Cells): void {
    for (const variable of set.variables) {
      const on = (event: FieldEvent, name: string, before = () => {}) => {
        const script = variable.scripts.ReadString("", name);
        const step = () => {
          before();
          this.handle(script);
        };
        this.form.on([cells[variable.name]!], () => this.run(step), event);
      };
      // people may correct a result: it stays until another value changes
      const compute = () => variable.expression === "" && this.pass(set, cells);
      on("input", "On Changed", compute);
      on("focus", "On Focus", selectText);
      on("blur", "On Blur", compute);
      on("key", "On Key Down");
    }
  }

  /** What a script changes counts like what the user changes: what follows from it comes next, until nothing changes. */
  private run(step: () => void): void {
    this.steps.push(step);
    if (this.isRunning) return;
    this.isRunning = true;
    const end = Date.now() + most.milliseconds;
    try {
      for (let count = 0; this.steps.length > 0; count += 1) {
        if (count === most.steps || Date.now() > end) throw new Error(lpk("gen_cwf.err.endless"));
        this.steps.shift()!();
      }
    } catch (error) {
      this.steps.length = 0;
      this.report(error);
    }
    this.isRunning = false;
  }

  /** Once, not at every key. */
  private report(error: unknown): void {
    if (this.reported.has(String(error))) return;
    this.reported.add(String(error));
    rethrowLater(error);
  }

  // ---- formulas ----

  private pass(set: VariableSet, cells: Cells): void {
    const isComputed = this.compute(set, cells, change);
    if (isComputed && !set.isLines) this.tellOthers(set);
  }

  /** What formulas let people choose in a line is there before the first change; its values stay as they are. */
  private offer(set: VariableSet, cells: Cells): void {
    const isOffer = ({ name, expression }: Variable) =>
      expression !== "" && ["choice", "combo"].includes(cells[name]!.control);
    if (set.variables.some(isOffer)) this.compute(set, cells, () => {});
  }

  /** Computes a set or one of its lines; false when there is nothing to compute, or a formula has failed. */
  private compute(set: VariableSet, cells: Cells, put: typeof change): boolean {
    const fields = set.variables.filter(({ expression }) => expression !== "");
    if (fields.length === 0) return false;
    // a line without any value is nobody's, and has no results
    const isBlank =
      set.isLines && set.variables.every((one) => fields.includes(one) || isNothing(cells[one.name]!.value));
    const inputs = { ...schemeInputs(this.form), iCfValues: valuesOf(cells) };
    const show = (variable: Variable, result: unknown) => {
      const cell = cells[variable.name]!;
      if (set.isLines && Array.isArray(result)) {
        cell.choices = result.map((one) => ({ value: String(one), text: String(one) }));
        return cell.value;
      }
      const rendered = isBlank ? null : this.render(variable, result, { ...inputs, iCfValues: valuesOf(cells) });
      put(cell, resultFor(cell, rendered));
      return rendered;
    };
    try {
      computeFields(this.scripts, { fields, inputs, values: "iCfValues", show });
      return true;
    } catch (error) {
      if (set.isLines && !isBlank) this.report(error);
      return false;
    }
  }

  private render({ scripts }: Variable, result: unknown, inputs: object): unknown {
    const script = scripts.ReadString("", "New Render");
    if (script === "") return result;
    const { isFunction, value } = this.scripts.run(script, { ...inputs, result }, { args: ["result"] });
    return isFunction ? value : result;
  }

  // ---- scripts that change values ----

  private tellOthers(changed: VariableSet): void {
    for (const set of this.sets) {
      if (set === changed) continue;
      for (const { scripts } of set.variables) this.handle(scripts.ReadString("", "On Outer Updated"));
    }
  }

  private handle(script: string): void {
    if (script === "") return;
    const places = this.sets.map((set) => ({ set, lines: this.linesOf(set) }));
    const form = Object.fromEntries(
      places.map(({ set, lines }) => [set.name, set.isLines ? lines.map(valuesOf) : valuesOf(lines[0]!)]),
    );
    try {
      const { left } = this.scripts.run(script, { ...outsideFormulas, form }, { back: ["form"] });
      for (const { set, lines } of places) {
        const [before, after] = [form, left.form ?? {}].map((one) => [one[set.name]].flat() as Values[]);
        for (const [index, cells] of lines.entries()) takeOver(cells, before![index], after![index]);
      }
    } catch (error) {
      this.report(error);
    }
  }

  /** A set that is no list is like one line; of a list, those that hold something. */
  private linesOf(set: VariableSet): Cells[] {
    const fields = this.form.fields[sectionOf(set)]!;
    const lines = set.isLines ? ((fields.Lines as Rows | undefined)?.filled ?? []) : [fields as Rows["items"][number]];
    return lines.map((line) => cellsOf(set, line));
  }
}

type Values = Record<string, unknown>;

function takeOver(cells: Cells, before: Values = {}, after: Values = {}): void {
  for (const [name, cell] of Object.entries(cells)) {
    if (name in after && after[name] !== before[name]) change(cell, heldBy(cell, after[name]));
  }
}
