/** Lists of rows in a form. All rows of a list have the same cells. */
import { shallowReactive } from "vue";
import { CConfig } from "../../core/config.ts";
import { copyValue } from "../../core/config-values.ts";
import { readRowsForThirdParty, rowNamesIn } from "./exposed-rows.ts";
import type {
  Field,
  FieldContext,
  FieldsOf,
  FieldType,
  FieldTypes,
  RowAccessForThirdParty,
  RowOptions,
  Rows,
  SummaryCells,
  Values,
} from "./field.ts";
import type { FormField } from "./form-field.ts";
import { collectFieldInputs, type RowInput, restoreFieldInputs } from "./form-input.ts";
import { isEmptyValue } from "./stored-value.ts";

/**
 * Turns the saved subkeys of a form section into rows of cells, and writes the rows back. Each
 * cell's context reports to its row's `notify`, which adds an empty row below if needed and then
 * passes the event on to the form. Whether a row counts as filled depends on its initial values,
 * so these must be stored when a row is new or rules have set values in it. The filled, complete
 * and sent rows are computed from this at each access. The array of rows is replaced and not
 * changed in place, because Vue tracks only the assignment.
 */
type Cell = FormField<unknown>;

export const cellsOfRow = (row: FieldsOf<FieldTypes>): Cell[] => Object.values(row) as Cell[];
/**
 * An unchecked box has the value false, so it counts as nothing entered.
 */
const isEmptyOrFalse = (value: unknown): boolean => isEmptyValue(value) || value === false;
/** The first cell of a row that lacks a required value. */
export const firstMissingCellOf = (row: FieldsOf<FieldTypes>): Cell | undefined =>
  cellsOfRow(row).find(({ isMissing }) => isMissing);

export class RowList<C extends FieldTypes> implements Rows<C> {
  readonly name: string;
  readonly label = "";
  readonly control = "rows"; // the control's name. Single fields have others, such as "text"
  readonly present: boolean; // false if the form lacks this list
  readonly readOnly: boolean;
  readonly canUserAddRows: boolean;
  readonly summary: SummaryCells | undefined;
  readonly namesForThirdParty: RowAccessForThirdParty;
  private readonly cellTypes: C;
  private readonly options: RowOptions<C>;
  private readonly context: FieldContext;
  /**
   * The context with which a row's cells were created. `writeRow` needs it again, because each row
   * has a tree of its own.
   */
  private readonly contextsByRow = new WeakMap<FieldsOf<C>, FieldContext>();
  /**
   * Has entries only for rows read from a saved subkey. For others, `collectInput` returns
   * undefined as the name.
   */
  private readonly savedSubkeysByRow = new WeakMap<FieldsOf<C>, string>();
  /** The values of each row before the user has entered anything: start values, and values that rules have set. */
  private readonly initialValuesByRow = new WeakMap<FieldsOf<C>, unknown[]>();
  /**
   * Shallow, so that Vue doesn't wrap the rows and cells. Adding to the array with `push` would
   * update nothing on the screen.
   */
  private readonly state = shallowReactive({ rows: [] as FieldsOf<C>[] });
  /**
   * True only while `notifyWithoutIncompleteRows` runs.
   */
  private excludesIncompleteRows = false;
  private readonly rowRules: ((row: FieldsOf<C>) => void)[] = [];

  constructor(columns: C, options: RowOptions<C>, context: FieldContext) {
    this.cellTypes = columns;
    this.options = options;
    this.context = context;
    // For example, the key "Grid" in the section "Sheet" gives "Sheet_Grid".
    this.name = options.name ?? `${context.section}_${context.key}`;
    this.summary = options.summary;
    this.namesForThirdParty = options.exposedAs ?? { list: "gitems", id: "ID" };
    const { tree } = context;
    const { stored } = this;
    const savedRowNames = rowNamesIn(stored);
    // some clients store the scheme's columns (names of values) only in the rows, not beside them
    const hasColumn = (column: string) =>
      tree?.IsValueExist("", column) ||
      savedRowNames.some((name) => column === options.key || stored.IsValueExist(name, column));
    // Without `with`, a list is present in any form that has the section's tree. The key column
    // counts as found as soon as there is a saved row, because its value is the subkey's name and
    // not a value in the row.
    this.present = tree !== null && (!options.with || hasColumn(options.with));
    this.readOnly = context.readOnly;
    this.canUserAddRows = this.present && !this.readOnly && options.grows !== false;
    if (this.present && !context.isBlank) {
      // These rows get no initial values here, so whatever they have saved counts as filled.
      this.state.rows = savedRowNames.map((name) => this.makeRow(stored.ObtainSubkey(name), name));
    }
    // Must come last: it needs the name, `canUserAddRows` and the saved rows. No row rules exist
    // yet; `each` runs them for this row later.
    this.addEmptyRowIfNeeded();
  }

  /** The subkey with the saved rows. */
  private get stored(): CConfig {
    return this.context.tree?.getSubkeyOrEmpty(this.options.subkey ?? "") ?? new CConfig();
  }
  /**
   * Includes the empty row at the end, if there is one.
   */
  get rows(): readonly FieldsOf<C>[] {
    return this.state.rows;
  }
  get filled(): readonly FieldsOf<C>[] {
    return this.state.rows.filter((row) => !this.isBlankRow(row));
  }
  get complete(): readonly FieldsOf<C>[] {
    return this.filled.filter((row) => !firstMissingCellOf(row));
  }
  /**
   * Rows that the user has begun but in which a required value is still missing. Blank rows aren't
   * among them.
   */
  get incomplete(): readonly FieldsOf<C>[] {
    return this.filled.filter(firstMissingCellOf);
  }

  /**
   * The same as `filled`, except for listeners that run during `notifyWithoutIncompleteRows`: they
   * get only the complete rows.
   */
  get counted(): readonly FieldsOf<C>[] {
    return this.excludesIncompleteRows ? this.complete : this.filled;
  }
  /**
   * Sends an input event for the list, so that listeners compute again from the complete rows
   * alone. A listener that reads `counted` only after an `await` gets the incomplete rows again.
   */
  notifyWithoutIncompleteRows(): void {
    if (this.incomplete.length === 0) return;
    this.excludesIncompleteRows = true;
    this.context.notify(this, "input");
    this.excludesIncompleteRows = false;
  }

  /**
   * Keeps the current array and a restore function for each cell in it. Restoring brings back the
   * same row objects, so removed rows return and rows added since then disappear. This relies on
   * the array not being changed in place.
   */
  makeRestoreFunction(): () => void {
    const { rows } = this.state;
    const restoreFunctions = rows.flatMap(cellsOfRow).map((cell) => cell.makeRestoreFunction());
    return () => {
      this.state.rows = rows;
      for (const restoreCell of restoreFunctions) restoreCell();
    };
  }

  /** The cells in which the user has entered something. */
  private listFilledCellKeys(row: FieldsOf<C>): string[] {
    // Stored in the order of the row's cells, so that the index of a key also finds its initial
    // value.
    const initialValues = this.initialValuesByRow.get(row);
    return Object.keys(row).filter((key, index) => {
      const { value, invalidText } = row[key] as Cell;
      // With the initial value 8, a cell with 8 or nothing isn't filled, but one with 9 is. Text
      // that is no valid value counts as well. Values are compared by identity, so an equal but
      // new object counts as entered.
      return invalidText !== null || (!isEmptyOrFalse(value) && value !== initialValues?.[index]);
    });
  }

  /**
   * With `countsBy`, entries in other cells leave the row blank. Without it, the callback returns
   * undefined, so a single filled cell is enough to make the row count.
   */
  private isBlankRow(row: FieldsOf<C>): boolean {
    const { countsBy } = this.options;
    return this.listFilledCellKeys(row).every((key) => countsBy && !countsBy.includes(key));
  }

  collectInput(): RowInput[] {
    return this.rows.map((row) => ({
      name: this.savedSubkeysByRow.get(row),
      begun: this.initialValuesByRow.get(row),
      cells: collectFieldInputs(row),
    }));
  }
  restoreInput(input: readonly RowInput[]): void {
    const { stored } = this;
    this.state.rows = input.map(({ name, begun, cells }) => {
      // A row whose subkey no longer exists is made as a new one, and its input is still restored.
      const row = name && stored.IsSubkeyExist(name) ? this.makeRow(stored.ObtainSubkey(name), name) : this.makeRow();
      // Without these, values that rules had set would count as the user's input, and a blank row
      // would become a filled one.
      if (begun) this.initialValuesByRow.set(row, begun);
      restoreFieldInputs(row, cells);
      return row;
    });
    this.addEmptyRowIfNeeded();
  }

  /** Adds a rule that runs for each row, also for later ones. */
  each(run: (row: FieldsOf<C>) => void): void {
    this.rowRules.push(run);
    // Runs only the new rule. Repeating the earlier ones would, for example, register their
    // listeners twice.
    for (const row of this.state.rows) this.runRules(row, [run]);
  }

  /**
   * Checks for blankness before the rules run, because the values they set would make the row look
   * filled. If a rule sets 8 in a blank row, 8 becomes the initial value and the row stays blank.
   * A row with input keeps its old initial values.
   */
  private runRules(row: FieldsOf<C>, rules = this.rowRules): void {
    const isBlankRow = this.isBlankRow(row);
    for (const run of rules) run(row);
    if (isBlankRow) this.storeInitialValues(row);
  }

  private storeInitialValues(row: FieldsOf<C>): void {
    this.initialValuesByRow.set(
      row,
      cellsOfRow(row).map(({ value }) => value),
    );
  }

  /** Replaces all rows. */
  set(valuesOfNewRows: readonly Partial<Values<C>>[]): void {
    this.state.rows = valuesOfNewRows.map((values) => {
      const row = this.makeRow();
      // The keys must be cells of this list; any other key throws.
      for (const [key, value] of Object.entries(values)) (row[key] as Field).value = value;
      // Rules run after the values are set, so that they can read them.
      this.runRules(row);
      return row;
    });
    this.addEmptyRowIfNeeded();
  }

  /**
   * The empty row is added before the event, so that listeners get the final list. If users can
   * add rows, removing the only row leaves an empty one.
   */
  remove(row: FieldsOf<C>): void {
    this.state.rows = this.state.rows.filter((one) => one !== row);
    this.addEmptyRowIfNeeded();
    this.context.notify(this, "input");
  }

  /** Creates a row. A cell is present if the section has its column, or the saved row has its value. */
  private makeRow(stored = new CConfig(), name?: string): FieldsOf<C> {
    const rowTree = this.context.tree?.copySubtree("", false) ?? new CConfig();
    // Lays the saved values over a copy of the section's tree, so that a cell finds its column in
    // either of them.
    rowTree.Import("", stored);
    const { key, allColumns } = this.options;
    // The key is saved only as the subkey's name, so it has to be put back as a value for its cell
    // to read.
    if (key && name !== undefined) rowTree.WriteString("", String(key), name);
    const row = {} as Record<string, Field>;
    const context: FieldContext = {
      ...this.context,
      section: this.name,
      tree: rowTree,
      isBlank: name === undefined,
      ignoresColumns: allColumns === true,
      isCell: true,
      // Uses `newRow`, which is assigned only after all cells exist. A cell must therefore not
      // send an input event while it is being created.
      notify: (field, event) => {
        if (event === "input") this.addEmptyRowIfNeeded();
        // if the user has emptied the row again, its missing cells aren't errors any more
        if (event === "input" && this.isBlankRow(newRow))
          for (const cell of cellsOfRow(newRow)) cell.isMarkedInvalid = false;
        this.context.notify(field, event);
        // Listeners of the whole list hear of input in any cell, after the listeners of the cell
        // itself.
        if (event === "input") this.context.notify(this, event);
      },
    };
    for (const [cell, type] of Object.entries(this.cellTypes))
      row[cell] = type.create({ ...context, key: cell }) as Field;
    const newRow = row as FieldsOf<C>;
    this.contextsByRow.set(newRow, context);
    if (name !== undefined) this.savedSubkeysByRow.set(newRow, name);
    return newRow;
  }

  /** Adds an empty row at the end if the last one is in use. */
  private addEmptyRowIfNeeded(): void {
    if (!this.canUserAddRows) return;
    const lastRow = this.state.rows.at(-1);
    if (lastRow && !this.needsRowBelow(lastRow)) return;
    const row = this.makeRow();
    // Start values must not count as input, or the new row would be filled at once.
    this.storeInitialValues(row);
    this.state.rows = [...this.state.rows, row];
    this.runRules(row);
  }

  /**
   * A function decides for itself. Without `grows`, any row that isn't blank needs one below. A
   * list of keys looks for a value in one of these cells, and there a start value counts too.
   */
  private needsRowBelow(row: FieldsOf<C>): boolean {
    const { grows } = this.options;
    if (typeof grows === "function") return grows(row);
    if (!grows) return !this.isBlankRow(row);
    return grows.some((key) => !isEmptyOrFalse((row[key] as Cell).value));
  }

  readRowsForThirdParty(section: CConfig): Record<string, unknown>[] {
    return readRowsForThirdParty(
      { ...this.options, columns: this.cellTypes, exposedAs: this.namesForThirdParty },
      this.context,
      section,
    );
  }

  /**
   * `sendsAll` includes even the blank row at the end. `sendsWith` then drops rows without a value
   * in that cell, in both cases.
   */
  private get sentRows(): readonly FieldsOf<C>[] {
    const { sendsAll, sendsWith } = this.options;
    return (sendsAll ? this.rows : this.complete).filter((row) => {
      return !sendsWith || !isEmptyValue((row[sendsWith] as Cell).value);
    });
  }

  /** With `hasRows` only the columns are written: third-party code has given the rows as a tree. */
  write(section: CConfig, hasRows = false): void {
    const { subkey, key, digits = 4, keepsColumns } = this.options;
    // Columns are written by default, and not at all if `keepsColumns` is false. With
    // "withoutRows" they are written only if no row is sent.
    const writesColumns = keepsColumns === "withoutRows" ? this.sentRows.length === 0 : keepsColumns !== false;
    if (writesColumns) this.writeMissingColumns(section);
    // the user has removed the last row, which had the columns: write them as an empty row into the section
    if (writesColumns && keepsColumns === "withoutRows" && rowNamesIn(this.stored).length > 0)
      this.writeRow(this.makeRow(), section);
    if (hasRows) return;
    this.sentRows.forEach((row, index) => {
      // The index counts sent rows only, so skipped rows leave no gaps: if the second of three
      // rows is incomplete, the others become "0000" and "0001".
      const rowName = key ? String((row[key] as Cell).value) : String(index).padStart(digits, "0");
      this.writeRow(row, section.GainSubkey(subkey ? `${subkey}\\${rowName}` : rowName));
    });
  }

  private writeRow(row: FieldsOf<C>, tree: CConfig): void {
    for (const [cell, type] of Object.entries(this.cellTypes)) {
      // The key cell is left out, because `write` has already used its value as the subkey's name.
      if (cell !== this.options.key) type.write(row[cell]!, tree, { ...this.contextsByRow.get(row)!, key: cell });
    }
  }

  private writeMissingColumns(section: CConfig): void {
    const { tree } = this.context;
    for (const { stValue } of tree?.listValueNames(false) ?? []) {
      // Skips names that begin with "!" or "~" or end with "SaveRawValue". Values already written
      // to the section aren't overwritten.
      const isNameOfDisplayText = /^[!~]|SaveRawValue$/.test(stValue);
      if (!isNameOfDisplayText && !section.IsValueExist("", stValue)) copyValue(tree!, section, stValue);
    }
    const { with: column } = this.options;
    // If only the saved rows had this column, the loop above didn't find it in the section's tree.
    if (this.present && column && !section.IsValueExist("", column)) section.WriteString("", column, "");
  }
}

/** Declares a list of rows with the given cells. */
export const rowList = <C extends FieldTypes>(columns: C, options: RowOptions<C> = {}): FieldType<Rows<C>> => ({
  create: (context) => new RowList(columns, options, context),
  write: (rows, section) => (rows as RowList<C>).write(section),
});
