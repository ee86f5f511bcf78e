/** Lists of rows in a form. All rows of a list have the same cells. */
import { shallowReactive } from "vue";
import { CConfig } from "../../core/config.ts";
import { copyValue } from "../../core/config-values.ts";
import { readExposedRows, rowNamesIn } from "./exposed-rows.ts";
import type {
  ExposedRows,
  Field,
  FieldContext,
  FieldsOf,
  FieldType,
  FieldTypes,
  RowOptions,
  Rows,
  SummaryCells,
  Values,
} from "./field.ts";
import type { FormField } from "./form-field.ts";
import { type RowInput, restoreFields, saveFields } from "./form-input.ts";
import { isEmptyValue } from "./stored-value.ts";

type Cell = FormField<unknown>;

export const cellsOf = (row: FieldsOf<FieldTypes>): Cell[] => Object.values(row) as unknown as Cell[];
const isNothing = (value: unknown): boolean => isEmptyValue(value) || value === false;
/** The first cell of a row that lacks a required value. */
export const missingCellOf = (row: FieldsOf<FieldTypes>): Cell | undefined =>
  cellsOf(row).find(({ isMissing }) => isMissing);

export class RowList<C extends FieldTypes> implements Rows<C> {
  readonly name: string;
  readonly label = "";
  readonly control = "rows";
  readonly present: boolean;
  readonly readOnly: boolean;
  readonly grows: boolean;
  readonly summary: SummaryCells | undefined;
  readonly exposedAs: ExposedRows;
  private readonly columns: C;
  private readonly options: RowOptions<C>;
  private readonly context: FieldContext;
  private readonly contexts = new WeakMap<FieldsOf<C>, FieldContext>();
  /** The names of saved rows. */
  private readonly names = new WeakMap<FieldsOf<C>, string>();
  /** The values of each row before the user has entered anything: start values, and values that rules have set. */
  private readonly initialValues = new WeakMap<FieldsOf<C>, unknown[]>();
  private readonly state = shallowReactive({ items: [] as FieldsOf<C>[] });
  private excludesIncomplete = false;
  private readonly rowRules: ((row: FieldsOf<C>) => void)[] = [];

  constructor(columns: C, options: RowOptions<C>, context: FieldContext) {
    this.columns = columns;
    this.options = options;
    this.context = context;
    this.name = options.name ?? `${context.section}_${context.key}`;
    this.summary = options.summary;
    this.exposedAs = options.exposedAs ?? { list: "gitems", id: "ID" };
    const { tree } = context;
    const { stored } = this;
    const names = rowNamesIn(stored);
    // some clients store the scheme's columns (names of values) only in the rows, not beside them
    const has = (column: string) =>
      tree?.IsValueExist("", column) ||
      names.some((name) => column === options.key || stored.IsValueExist(name, column));
    this.present = tree !== null && (!options.with || has(options.with));
    this.readOnly = context.readOnly;
    this.grows = this.present && !this.readOnly && options.grows !== false;
    if (this.present && !context.isBlank) {
      this.state.items = names.map((name) => this.makeRow(stored.ObtainSubkey(name), name));
    }
    this.grow();
  }

  /** The subkey with the saved rows. */
  private get stored(): CConfig {
    return this.context.tree?.ObtainSubkeyIfExist(this.options.subkey ?? "") ?? new CConfig();
  }
  get rows(): readonly FieldsOf<C>[] {
    return this.state.items;
  }
  get filled(): readonly FieldsOf<C>[] {
    return this.state.items.filter((row) => !this.isBlank(row));
  }
  get complete(): readonly FieldsOf<C>[] {
    return this.filled.filter((row) => !missingCellOf(row));
  }
  get incomplete(): readonly FieldsOf<C>[] {
    return this.filled.filter(missingCellOf);
  }

  get counted(): readonly FieldsOf<C>[] {
    return this.excludesIncomplete ? this.complete : this.filled;
  }
  excludeIncomplete(): void {
    if (this.incomplete.length === 0) return;
    this.excludesIncomplete = true;
    this.context.notify(this as unknown as Rows, "input");
    this.excludesIncomplete = false;
  }

  takeSnapshot(): () => void {
    const { items } = this.state;
    const cells = items.flatMap(cellsOf).map((cell) => cell.takeSnapshot());
    return () => {
      this.state.items = items;
      for (const restore of cells) restore();
    };
  }

  /** The cells in which the user has entered something. */
  private filledCells(row: FieldsOf<C>): string[] {
    const initialValues = this.initialValues.get(row);
    return Object.keys(row).filter((key, index) => {
      const { value, invalidText } = row[key] as unknown as Cell;
      return invalidText !== null || (!isNothing(value) && value !== initialValues?.[index]);
    });
  }

  private isBlank(row: FieldsOf<C>): boolean {
    const { countsBy } = this.options;
    return this.filledCells(row).every((key) => countsBy && !countsBy.includes(key));
  }

  saveInput(): RowInput[] {
    return this.rows.map((row) => ({
      name: this.names.get(row),
      begun: this.initialValues.get(row),
      cells: saveFields(row),
    }));
  }
  restoreInput(input: readonly RowInput[]): void {
    const { stored } = this;
    this.state.items = input.map(({ name, begun, cells }) => {
      const row = name && stored.IsSubkeyExist(name) ? this.makeRow(stored.ObtainSubkey(name), name) : this.makeRow();
      if (begun) this.initialValues.set(row, begun);
      restoreFields(row, cells);
      return row;
    });
    this.grow();
  }

  each(run: (row: FieldsOf<C>) => void): void {
    this.rowRules.push(run);
    for (const row of this.state.items) this.runRules(row, [run]);
  }

  private runRules(row: FieldsOf<C>, rules = this.rowRules): void {
    const isBlank = this.isBlank(row);
    for (const run of rules) run(row);
    if (isBlank) this.storeInitialValues(row);
  }

  private storeInitialValues(row: FieldsOf<C>): void {
    this.initialValues.set(
      row,
      cellsOf(row).map(({ value }) => value),
    );
  }

  set(values: readonly Partial<Values<C>>[]): void {
    this.state.items = values.map((given) => {
      const row = this.makeRow();
      for (const [key, value] of Object.entries(given)) (row[key] as Field).value = value;
      this.runRules(row);
      return row;
    });
    this.grow();
  }

  remove(row: FieldsOf<C>): void {
    this.state.items = this.state.items.filter((one) => one !== row);
    this.grow();
    this.context.notify(this as unknown as Rows, "input");
  }

  /** Creates a row. A cell is present if the section has its column, or the saved row has its value. */
  private makeRow(stored = new CConfig(), name?: string): FieldsOf<C> {
    const tree = this.context.tree?.Export("", false) ?? new CConfig();
    tree.Import("", stored);
    const { key, allColumns } = this.options;
    if (key && name !== undefined) tree.WriteString("", String(key), name);
    const row = {} as Record<string, Field>;
    const context: FieldContext = {
      ...this.context,
      section: this.name,
      tree,
      isBlank: name === undefined,
      ignoresColumns: allColumns === true,
      isCell: true,
      notify: (field, event) => {
        if (event === "input") this.grow();
        // if the user has emptied the row again, its missing cells aren't errors any more
        if (event === "input" && this.isBlank(live)) for (const cell of cellsOf(live)) cell.isMarkedInvalid = false;
        this.context.notify(field, event);
        if (event === "input") this.context.notify(this as unknown as Rows, event);
      },
    };
    for (const [cell, type] of Object.entries(this.columns))
      row[cell] = type.create({ ...context, key: cell }) as Field;
    const live = row as FieldsOf<C>;
    this.contexts.set(live, context);
    if (name !== undefined) this.names.set(live, name);
    return live;
  }

  /** Adds an empty row at the end if the last one is in use. */
  private grow(): void {
    if (!this.grows) return;
    const last = this.state.items.at(-1);
    if (last && !this.needsRowBelow(last)) return;
    const row = this.makeRow();
    this.storeInitialValues(row);
    this.state.items = [...this.state.items, row];
    this.runRules(row);
  }

  private needsRowBelow(row: FieldsOf<C>): boolean {
    const { grows } = this.options;
    if (typeof grows === "function") return grows(row);
    if (!grows) return !this.isBlank(row);
    return grows.some((key) => !isNothing((row[key] as unknown as Cell).value));
  }

  read(section: CConfig): Record<string, unknown>[] {
    return readExposedRows(
      { ...this.options, columns: this.columns, exposedAs: this.exposedAs },
      this.context,
      section,
    );
  }

  private get sentRows(): readonly FieldsOf<C>[] {
    const { sendsAll, sendsWith } = this.options;
    return (sendsAll ? this.rows : this.complete).filter((row) => {
      return !sendsWith || !isEmptyValue((row[sendsWith] as unknown as Cell).value);
    });
  }

  /** With `hasRows` only the columns are written: third-party code has given the rows as a tree. */
  write(section: CConfig, hasRows = false): void {
    const { subkey, key, digits = 4, keepsColumns } = this.options;
    const writesColumns = keepsColumns === "withoutRows" ? this.sentRows.length === 0 : keepsColumns !== false;
    if (writesColumns) this.writeColumns(section);
    // the user has removed the last row, which had the columns: write them as an empty row into the section
    if (writesColumns && keepsColumns === "withoutRows" && rowNamesIn(this.stored).length > 0)
      this.writeRow(this.makeRow(), section);
    if (hasRows) return;
    this.sentRows.forEach((row, index) => {
      const name = key ? String((row[key] as unknown as Cell).value) : String(index).padStart(digits, "0");
      this.writeRow(row, section.GainSubkey(subkey ? `${subkey}\\${name}` : name));
    });
  }

  private writeRow(row: FieldsOf<C>, tree: CConfig): void {
    for (const [cell, type] of Object.entries(this.columns)) {
      if (cell !== this.options.key) type.write(row[cell] as never, tree, { ...this.contexts.get(row)!, key: cell });
    }
  }

  private writeColumns(section: CConfig): void {
    const { tree } = this.context;
    for (const { stValue } of tree?.GetAllValues(false) ?? []) {
      const isText = /^[!~]|SaveRawValue$/.test(stValue);
      if (!isText && !section.IsValueExist("", stValue)) copyValue(tree!, section, stValue);
    }
    const { with: column } = this.options;
    if (this.present && column && !section.IsValueExist("", column)) section.WriteString("", column, "");
  }
}

/** Declares a list of rows with the given cells. */
export const rowList = <C extends FieldTypes>(columns: C, o: RowOptions<C> = {}): FieldType<Rows<C>> => ({
  create: (context) => new RowList(columns, o, context),
  write: (rows, section) => (rows as RowList<C>).write(section),
});
