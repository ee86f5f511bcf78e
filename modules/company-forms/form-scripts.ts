/** Runs the formulas and scripts of a company-defined form while the user fills it in. */
import { lpk, rethrowLater } from "#client";
import {
  type Field,
  type FieldEvent,
  type Form,
  Formulas,
  isEmptyValue,
  isScriptTimeout,
  makeSchemeScriptInputs,
  type Rows,
  requireOfferedValue,
  withCircuitBreaker,
} from "#forms";
import { text } from "#records";
import {
  type CellsByName,
  cellsByNameOf,
  formulaValuesOf,
  rowsOf,
  toFieldValue,
  toValueAndText,
  valuesOf,
} from "./cell-values.ts";
import {
  type FieldDefinition,
  readSectionDefinitions,
  type SectionDefinition,
  sectionKeyOf,
  sourceFieldNamesOf,
} from "./definitions.ts";
import { emptyScriptInputs, getInterpreter } from "./interpreter.ts";
import { ScriptQueues } from "./script-queues.ts";
import { selectText } from "./select-text.ts";

function setValue(field: Field, value: unknown, text?: string): void {
  if (value !== field.value || (text !== undefined && text !== field.text)) field.input(value, text);
}

export class FormScripts {
  private readonly form: Form;
  private readonly sections: readonly SectionDefinition[];
  private readonly interpreter = withCircuitBreaker(getInterpreter());
  private readonly formulas: Formulas;
  private readonly scriptQueues = new ScriptQueues();
  private readonly reportedErrors = new Set<string>();

  constructor(form: Form) {
    this.form = form;
    this.sections = readSectionDefinitions(form);
    this.formulas = new Formulas(form, getInterpreter(), () => this.runQueuedScripts());
  }

  /** Returns a function for each section of the form. It starts the section's formulas and scripts. */
  get rules(): Record<string, () => void> {
    return Object.fromEntries(
      this.sections.map((section) => [sectionKeyOf(section), () => this.addSectionListeners(section)]),
    );
  }

  private addSectionListeners(section: SectionDefinition): void {
    const fields = this.form.fields[sectionKeyOf(section)]!;
    if (section.isList) {
      const rows = fields.Lines as Rows | undefined;
      if (rows) this.addRowListeners(section, rows);
      return;
    }
    const cells = cellsByNameOf(section, fields as Rows["rows"][number]);
    const storedValues = this.form.trees.at(-1)!.getSubkeyOrEmpty(`${sectionKeyOf(section)}\\Vars`);
    if (!storedValues.HasValue()) this.showInitialResults(section, cells);
    this.addListeners(section, cells);
  }

  /**
   * Shows the results for the initial values of a new form. On the desktop they show after the first change, so their
   * scripts "On Changed" run when the user first touches a field.
   */
  private showInitialResults(section: SectionDefinition, cells: CellsByName): void {
    const valuesBefore = valuesOf(cells);
    this.computeFormulas(section, cells, (field, value, text) => {
      field.value = value;
      if (text !== undefined) field.text = text;
    });
    const changedFields = section.fields.filter(({ name }) => cells[name]!.value !== valuesBefore[name]);
    // only queues the scripts: the field's own listener runs them after the formulas
    const queueScripts = () => {
      for (const { scripts } of changedFields.splice(0))
        this.queueScript(this.scriptQueues.eventScripts, text.readAt(scripts, "", "On Changed"));
    };
    // on focus, because the scripts may change the field in which the user then types
    this.form.on(Object.values(cells), queueScripts, "focus");
    // scripts of other sections change fields without a focus
    this.form.on(Object.values(cells), queueScripts);
  }

  private addRowListeners(section: SectionDefinition, rows: Rows): void {
    rows.each((row) => {
      const cells = cellsByNameOf(section, row);
      this.addListeners(section, cells);
      this.updateChoices(section, cells);
    });
    // this also runs after a row was removed or has become incomplete
    this.form.on([rows], () => {
      this.queueScriptsOfOtherSections(section);
      this.runQueuedScripts();
    });
  }

  private addListeners(section: SectionDefinition, cells: CellsByName): void {
    for (const definition of section.fields) {
      const cell = cells[definition.name]!;
      if (cell.readOnly) cell.derivedFrom = sourceFieldNamesOf(definition, section, this.sections);
      const addListener = (event: FieldEvent, scriptName: string, runBefore = () => {}) => {
        const script = text.readAt(definition.scripts, "", scriptName);
        const runEventScript = () => {
          runBefore();
          this.queueScript(this.scriptQueues.eventScripts, script);
          this.runQueuedScripts();
        };
        this.form.on([cell], runEventScript, event);
      };
      // changing a result by hand doesn't compute it again: the user's value stays until another field changes
      const recomputeUnlessFieldIsComputed = () => definition.expression === "" && this.queueRecompute(section, cells);
      const onBlur = () => {
        this.formulas.retryUnfinished();
        recomputeUnlessFieldIsComputed();
      };
      addListener("input", "On Changed", recomputeUnlessFieldIsComputed);
      addListener("focus", "On Focus", selectText);
      addListener("blur", "On Blur", onBlur);
      addListener("key", "On Key Down");
    }
  }

  private runQueuedScripts(): void {
    this.scriptQueues.runAll(() => this.reportErrorOnce(new Error(lpk("gen_cwf.err.endless"))));
  }
  private queueScript(queue: ScriptQueues["eventScripts"], script: string): void {
    if (script !== "") queue.set(script, () => this.runScript(script));
  }
  private queueRecompute(section: SectionDefinition, cells: CellsByName): void {
    this.scriptQueues.formulas.set(cells, () => this.recomputeFormulas(section, cells));
  }

  /** Reports each error once, not after every key press. */
  private reportErrorOnce(error: unknown, reportTo: (error: unknown) => void = rethrowLater): void {
    if (this.reportedErrors.has(String(error))) return;
    this.reportedErrors.add(String(error));
    reportTo(error);
  }

  // ---- formulas ----

  private recomputeFormulas(section: SectionDefinition, cells: CellsByName): void {
    const hasSucceeded = this.computeFormulas(section, cells, setValue);
    if (hasSucceeded && !section.isList) this.queueScriptsOfOtherSections(section);
  }

  /** Fills in the choices that formulas return, without changing values. */
  private updateChoices(section: SectionDefinition, cells: CellsByName): void {
    const returnsChoices = ({ name, expression }: FieldDefinition) =>
      expression !== "" && ["choice", "combo"].includes(cells[name]!.control);
    if (section.fields.some(returnsChoices)) this.computeFormulas(section, cells, () => {});
  }

  /** Computes the formulas of a group or of one row of a list. Returns false if there is no formula or one has failed. */
  private computeFormulas(section: SectionDefinition, cells: CellsByName, setResult: typeof setValue): boolean {
    const formulaFields = section.fields.filter(({ expression }) => expression !== "");
    if (formulaFields.length === 0) return false;
    // in an empty row, the results stay empty
    const isEmptyRow =
      section.isList &&
      section.fields.every((one) => formulaFields.includes(one) || isEmptyValue(cells[one.name]!.value));
    const inputs = { ...makeSchemeScriptInputs(this.form), iCfValues: formulaValuesOf(section, cells) };
    const showResult = (definition: FieldDefinition, result: unknown) => {
      const cell = cells[definition.name]!;
      if (section.isList && Array.isArray(result)) {
        cell.choices = result.map((one) => ({ value: String(one), text: String(one) }));
        if (cell.control === "choice") requireOfferedValue(cell);
        return cell.value;
      }
      const shownResult = isEmptyRow
        ? null
        : this.runRenderScript(definition, result, { ...inputs, iCfValues: formulaValuesOf(section, cells) });
      // a computed value needn't be among the choices
      cell.valid = () => true;
      const [value, shownText] = toValueAndText(cell, shownResult, result, section.isList);
      setResult(cell, value, shownText);
      // a field for days shows no time, so other formulas don't get one
      return cell.control === "day" ? value : shownResult;
    };
    const retryLater = () => this.queueRecompute(section, cells);
    const error = this.formulas.compute(
      cells,
      { fields: formulaFields, inputs, values: "iCfValues", show: showResult },
      retryLater,
    );
    if (!error) return true;
    const isShownToUser = section.isList && !isScriptTimeout(error);
    if (!isEmptyRow) this.reportErrorOnce(error, isShownToUser ? rethrowLater : (one) => console.warn(String(one)));
    return false;
  }

  private runRenderScript({ scripts }: FieldDefinition, result: unknown, inputs: object): unknown {
    const script = text.readAt(scripts, "", "New Render");
    if (script === "") return result;
    const { isFunction, value } = this.formulas.scriptRunner!.run(script, { ...inputs, result }, { args: ["result"] });
    return isFunction ? value : result;
  }

  // ---- scripts that change values ----

  private queueScriptsOfOtherSections(changedSection: SectionDefinition): void {
    for (const section of this.sections) {
      if (section === changedSection) continue;
      for (const { scripts } of section.fields)
        this.queueScript(
          this.scriptQueues.scriptsAfterOtherSectionsChange,
          text.readAt(scripts, "", "On Outer Updated"),
        );
    }
  }

  private runScript(script: string): void {
    const rowsBySection = this.sections.map((section) => ({ section, rows: rowsOf(this.form, section) }));
    const formValues = Object.fromEntries(
      rowsBySection.map(({ section, rows }) => [
        section.name,
        section.isList ? rows.map(valuesOf) : valuesOf(rows[0]!),
      ]),
    );
    try {
      const { inputs } = this.interpreter.run(
        script,
        { ...emptyScriptInputs, form: formValues },
        { returnInputs: ["form"] },
      );
      // no result: the script took too long and was stopped, or isn't run any more for this reason
      if (!inputs.form) return;
      this.interpreter.reset(script);
      for (const { section, rows } of rowsBySection) {
        const [before, after] = [formValues, inputs.form].map((one) => [one[section.name]].flat() as ValuesByName[]);
        for (const [index, cells] of rows.entries()) applyChangedValues(cells, before![index], after![index]);
      }
    } catch (error) {
      this.reportErrorOnce(error);
    }
  }
}

type ValuesByName = Record<string, unknown>;

function applyChangedValues(cells: CellsByName, before: ValuesByName = {}, after: ValuesByName = {}): void {
  for (const [name, cell] of Object.entries(cells)) {
    if (name in after && after[name] !== before[name]) setValue(cell, toFieldValue(cell, after[name]));
  }
}
