/** Runs the formulas and scripts of a company-defined form while the user fills it in. */
import { lpk, rethrowLater } from "#client";
import {
  type Field,
  type FieldEvent,
  type Form,
  Formulas,
  isEmptyValue,
  isScriptTimeout,
  type Rows,
  schemeInputs,
  withCircuitBreaker,
} from "#forms";
import { ScriptQueues } from "./cascade.ts";
import { type CellsByName, cellsOf, rowsOf, toFieldValue, toRoundedValue, valuesOf } from "./cell-values.ts";
import {
  type FieldDefinition,
  readSectionDefinitions,
  type SectionDefinition,
  sectionKeyOf,
  sourceFieldsOf,
} from "./definitions.ts";
import { getInterpreter, nullInputs } from "./interpreter.ts";
import { selectText } from "./select-text.ts";

function setValue(field: Field, value: unknown): void {
  if (value !== field.value) field.input(value);
}

export class FormScripts {
  private readonly form: Form;
  private readonly sets: readonly SectionDefinition[];
  private readonly scripts = withCircuitBreaker(getInterpreter());
  private readonly formulas: Formulas;
  private readonly cascade = new ScriptQueues();
  private readonly reported = new Set<string>();

  constructor(form: Form) {
    this.form = form;
    this.sets = readSectionDefinitions(form);
    this.formulas = new Formulas(form, getInterpreter(), () => this.run());
  }

  /** Returns a function for each section of the form. It starts the section's formulas and scripts. */
  get rules(): Record<string, () => void> {
    return Object.fromEntries(this.sets.map((set) => [sectionKeyOf(set), () => this.bindSet(set)]));
  }

  private bindSet(section: SectionDefinition): void {
    const fields = this.form.fields[sectionKeyOf(section)]!;
    if (section.isList) {
      const rows = fields.Lines as Rows | undefined;
      if (rows) this.bindRows(section, rows);
      return;
    }
    const cells = cellsOf(section, fields as Rows["rows"][number]);
    this.addListeners(section, cells);
    const stored = this.form.trees.at(-1)!.ObtainSubkeyIfExist(`${sectionKeyOf(section)}\\Vars`);
    // a new form shows the results for its initial values
    if (!stored.HasValue()) {
      this.compute(section, cells, (field, value) => {
        field.value = value;
      });
    }
  }

  private bindRows(set: SectionDefinition, rows: Rows): void {
    rows.each((row) => {
      const cells = cellsOf(set, row);
      this.addListeners(set, cells);
      this.updateChoices(set, cells);
    });
    // this also runs after a row was removed or has become incomplete
    this.form.on([rows], () => {
      this.planOuterScripts(set);
      this.run();
    });
  }

  private addListeners(set: SectionDefinition, cells: CellsByName): void {
    for (const variable of set.variables) {
      const cell = cells[variable.name]!;
      if (cell.readOnly) cell.derivedFrom = sourceFieldsOf(variable, set, this.sets);
      const on = (event: FieldEvent, name: string, before = () => {}) => {
        const script = variable.scripts.ReadString("", name);
        const onEvent = () => {
          before();
          this.planScript(this.cascade.eventScripts, script);
          this.run();
        };
        this.form.on([cell], onEvent, event);
      };
      // changing a result by hand doesn't compute it again: the user's value stays until another field changes
      const compute = () => variable.expression === "" && this.planRecompute(set, cells);
      const onBlur = () => {
        this.formulas.retryUnfinished();
        compute();
      };
      on("input", "On Changed", compute);
      on("focus", "On Focus", selectText);
      on("blur", "On Blur", onBlur);
      on("key", "On Key Down");
    }
  }

  private run(): void {
    this.cascade.runAll(() => this.report(new Error(lpk("gen_cwf.err.endless"))));
  }
  private planScript(steps: ScriptQueues["eventScripts"], script: string): void {
    if (script !== "") steps.set(script, () => this.runScript(script));
  }
  private planRecompute(set: SectionDefinition, cells: CellsByName): void {
    this.cascade.formulas.set(cells, () => this.recompute(set, cells));
  }

  /** Reports each error once, not after every key press. */
  private report(error: unknown, reportTo: (error: unknown) => void = rethrowLater): void {
    if (this.reported.has(String(error))) return;
    this.reported.add(String(error));
    reportTo(error);
  }

  // ---- formulas ----

  private recompute(section: SectionDefinition, cells: CellsByName): void {
    const isComputed = this.compute(section, cells, setValue);
    if (isComputed && !section.isList) this.planOuterScripts(section);
  }

  /** Fills in the choices that formulas return, without changing values. */
  private updateChoices(set: SectionDefinition, cells: CellsByName): void {
    const returnsChoices = ({ name, expression }: FieldDefinition) =>
      expression !== "" && ["choice", "combo"].includes(cells[name]!.control);
    if (set.variables.some(returnsChoices)) this.compute(set, cells, () => {});
  }

  /** Computes the formulas of a group or of one row of a list. Returns false if there is no formula or one has failed. */
  private compute(set: SectionDefinition, cells: CellsByName, assign: typeof setValue): boolean {
    const fields = set.variables.filter(({ expression }) => expression !== "");
    if (fields.length === 0) return false;
    // in an empty row, the results stay empty
    const isBlank =
      set.isList && set.variables.every((one) => fields.includes(one) || isEmptyValue(cells[one.name]!.value));
    const inputs = { ...schemeInputs(this.form), iCfValues: valuesOf(cells) };
    const show = (variable: FieldDefinition, result: unknown) => {
      const cell = cells[variable.name]!;
      if (set.isList && Array.isArray(result)) {
        cell.choices = result.map((one) => ({ value: String(one), text: String(one) }));
        return cell.value;
      }
      const rendered = isBlank ? null : this.render(variable, result, { ...inputs, iCfValues: valuesOf(cells) });
      assign(cell, toRoundedValue(cell, rendered));
      return rendered;
    };
    const retry = () => this.planRecompute(set, cells);
    const error = this.formulas.compute(cells, { fields, inputs, values: "iCfValues", show }, retry);
    if (!error) return true;
    const isReported = set.isList && !isScriptTimeout(error);
    if (!isBlank) this.report(error, isReported ? rethrowLater : (one) => console.warn(String(one)));
    return false;
  }

  private render({ scripts }: FieldDefinition, result: unknown, inputs: object): unknown {
    const script = scripts.ReadString("", "New Render");
    if (script === "") return result;
    const { isFunction, value } = this.formulas.scripts!.run(script, { ...inputs, result }, { args: ["result"] });
    return isFunction ? value : result;
  }

  // ---- scripts that change values ----

  private planOuterScripts(changed: SectionDefinition): void {
    for (const section of this.sets) {
      if (section === changed) continue;
      for (const { scripts } of section.variables)
        this.planScript(this.cascade.crossSectionScripts, scripts.ReadString("", "On Outer Updated"));
    }
  }

  private runScript(script: string): void {
    const sets = this.sets.map((set) => ({ set, rows: rowsOf(this.form, set) }));
    const form = Object.fromEntries(
      sets.map(({ set, rows }) => [set.name, set.isList ? rows.map(valuesOf) : valuesOf(rows[0]!)]),
    );
    try {
      const { inputs } = this.scripts.run(script, { ...nullInputs, form }, { returnInputs: ["form"] });
      // no result: the script took too long and was stopped, or isn't run any more for this reason
      if (!inputs.form) return;
      this.scripts.reset(script);
      for (const { set, rows } of sets) {
        const [before, after] = [form, inputs.form].map((one) => [one[set.name]].flat() as Values[]);
        for (const [index, cells] of rows.entries()) applyChanges(cells, before![index], after![index]);
      }
    } catch (error) {
      this.report(error);
    }
  }
}

type Values = Record<string, unknown>;

function applyChanges(cells: CellsByName, before: Values = {}, after: Values = {}): void {
  for (const [name, cell] of Object.entries(cells)) {
    if (name in after && after[name] !== before[name]) setValue(cell, toFieldValue(cell, after[name]));
  }
}
