/** What a company's formulas and scripts do while one of its forms is filled in. */
import { lpk, rethrowLater } from "#client";
import {
  type Field,
  type FieldEvent,
  type Form,
  Formulas,
  isEmptyValue,
  patientScripts,
  type Rows,
  schemeInputs,
  wasStopped,
} from "#forms";
import { type Cells, cellsOf, heldBy, linesOf, resultFor, valuesOf } from "./cell-values.ts";
import { sectionOf, setsOf, sourcesOf, type Variable, type VariableSet } from "./definitions.ts";
import { interpreter, outsideFormulas } from "./interpreter.ts";
import { selectText } from "./select-text.ts";
import { Steps } from "./steps.ts";

function change(field: Field, value: unknown): void {
  if (value !== field.value) field.input(value);
}

export class FormScripts {
  private readonly form: Form;
  private readonly sets: readonly VariableSet[];
  private readonly scripts = patientScripts(interpreter());
  private readonly formulas: Formulas;
  private readonly steps = new Steps();
  private readonly reported = new Set<string>();

  constructor(form: Form) {
    this.form = form;
    this.sets = setsOf(form);
    this.formulas = new Formulas(form, interpreter(), () => this.run());
  }

  /** By section, as the form asks for them. */
  get rules(): Record<string, () => void> {
    return Object.fromEntries(this.sets.map((set) => [sectionOf(set), () => this.follow(set)]));
  }

  private follow(set: VariableSet): void {
    const fields = this.form.fields[sectionOf(set)]!;
    if (set.isLines) {
      const lines = fields.Lines as Rows | undefined;
      if (lines) this.followLines(set, lines);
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

  private followLines(set: VariableSet, lines: Rows): void {
    lines.each((line) => {
      const cells = cellsOf(set, line);
      this.listen(set, cells);
      this.offer(set, cells);
    });
    // one that was removed or is left out counts as well
    this.form.on([lines], () => {
      this.tellOthers(set);
      this.run();
    });
  }

  private listen(set: VariableSet, cells: Cells): void {
    for (const variable of set.variables) {
      const cell = cells[variable.name]!;
      if (cell.readOnly) cell.madeOf = sourcesOf(variable, set, this.sets);
      const on = (event: FieldEvent, name: string, before = () => {}) => {
        const script = variable.scripts.ReadString("", name);
        const hear = () => {
          before();
          this.plan(this.steps.ofUser, script);
          this.run();
        };
        this.form.on([cell], hear, event);
      };
      // people may correct a result: it stays until another value changes
      const compute = () => variable.expression === "" && this.planPass(set, cells);
      const leave = () => {
        this.formulas.leave();
        compute();
      };
      on("input", "On Changed", compute);
      on("focus", "On Focus", selectText);
      on("blur", "On Blur", leave);
      on("key", "On Key Down");
    }
  }

  /** What a script changes counts like what the user changes: what follows from it comes next. */
  private run(): void {
    this.steps.run(() => this.report(new Error(lpk("gen_cwf.err.endless"))));
  }
  private plan(steps: Steps["ofUser"], script: string): void {
    if (script !== "") steps.set(script, () => this.handle(script));
  }
  private planPass(set: VariableSet, cells: Cells): void {
    this.steps.formulas.set(cells, () => this.pass(set, cells));
  }

  /** Once, not at every key. */
  private report(error: unknown, tell: (error: unknown) => void = rethrowLater): void {
    if (this.reported.has(String(error))) return;
    this.reported.add(String(error));
    tell(error);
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
      set.isLines && set.variables.every((one) => fields.includes(one) || isEmptyValue(cells[one.name]!.value));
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
    const again = () => this.planPass(set, cells);
    const error = this.formulas.compute(cells, { fields, inputs, values: "iCfValues", show }, again);
    if (!error) return true;
    const isTold = set.isLines && !wasStopped(error);
    if (!isBlank) this.report(error, isTold ? rethrowLater : (one) => console.warn(String(one)));
    return false;
  }

  private render({ scripts }: Variable, result: unknown, inputs: object): unknown {
    const script = scripts.ReadString("", "New Render");
    if (script === "") return result;
    const { isFunction, value } = this.formulas.scripts!.run(script, { ...inputs, result }, { args: ["result"] });
    return isFunction ? value : result;
  }

  // ---- scripts that change values ----

  private tellOthers(changed: VariableSet): void {
    for (const set of this.sets) {
      if (set === changed) continue;
      for (const { scripts } of set.variables)
        this.plan(this.steps.ofOthers, scripts.ReadString("", "On Outer Updated"));
    }
  }

  private handle(script: string): void {
    const places = this.sets.map((set) => ({ set, lines: linesOf(this.form, set) }));
    const form = Object.fromEntries(
      places.map(({ set, lines }) => [set.name, set.isLines ? lines.map(valuesOf) : valuesOf(lines[0]!)]),
    );
    try {
      const { left } = this.scripts.run(script, { ...outsideFormulas, form }, { back: ["form"] });
      // one that was given up leaves nothing
      if (!left.form) return;
      this.scripts.forgive(script);
      for (const { set, lines } of places) {
        const [before, after] = [form, left.form].map((one) => [one[set.name]].flat() as Values[]);
        for (const [index, cells] of lines.entries()) takeOver(cells, before![index], after![index]);
      }
    } catch (error) {
      this.report(error);
    }
  }
}

type Values = Record<string, unknown>;

function takeOver(cells: Cells, before: Values = {}, after: Values = {}): void {
  for (const [name, cell] of Object.entries(cells)) {
    if (name in after && after[name] !== before[name]) change(cell, heldBy(cell, after[name]));
  }
}
