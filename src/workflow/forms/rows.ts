/** Lists of lines in a form: each line has the same cells. */
import { shallowReactive } from "vue";
import { CConfig } from "../../core/config.ts";
import { copyValue } from "../../core/config-values.ts";
import { exposedRows, rowNames } from "./exposed-rows.ts";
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
import { type LineInput, restoreFields, saveFields } from "./form-input.ts";
import { isEmptyValue } from "./stored-value.ts";

type Cell = FormField<unknown>;

export const cellsOf = (row: FieldsOf<FieldTypes>): Cell[] => Object.values(row) as unknown as Cell[];
const isNothing = (value: unknown): boolean => isEmptyValue(value) || value === false;
/** The first missing value of a line. */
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
  private readonly o: RowOptions<C>;
  private readonly place: FieldContext;
  private readonly contexts = new WeakMap<FieldsOf<C>, FieldContext>();
  /** Of stored lines. */
  private readonly names = new WeakMap<FieldsOf<C>, string>();
  /** What a line held before anybody typed: start values, and what rules have set. */
  private readonly initialValues = new WeakMap<FieldsOf<C>, unknown[]>();
  private readonly state = shallowReactive({ items: [] as FieldsOf<C>[] });
  private excludesIncomplete = false;
  private readonly rowRules: ((row: FieldsOf<C>) => void)[] = [];

  constructor(columns: C, o: RowOptions<C>, place: FieldContext) {
    this.columns = columns;
    this.o = o;
    this.place = place;
    this.name = o.name ?? `${place.section}_${place.key}`;
    this.summary = o.summary;
    this.exposedAs = o.exposedAs ?? { list: "gitems", id: "ID" };
    const { tree } = place;
    const { stored } = this;
    const names = rowNames(stored);
    // a stored form may have lost its columns: then its lines tell what they have
    const has = (wanted: string) =>
      tree?.IsValueExist("", wanted) || names.some((name) => wanted === o.key || stored.IsValueExist(name, wanted));
    this.present = tree !== null && (!o.with || has(o.with));
    this.readOnly = place.readOnly;
    this.grows = this.present && !this.readOnly && o.grows !== false;
    if (this.present && !place.isBlank) {
      this.state.items = names.map((name) => this.makeRow(stored.ObtainSubkey(name), name));
    }
    this.grow();
  }

  /** What the section has of them. */
  private get stored(): CConfig {
    return this.place.tree?.ObtainSubkeyIfExist(this.o.at ?? "") ?? new CConfig();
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
  /** Whoever adds lines up hears of it. */
  excludeIncomplete(): void {
    if (this.incomplete.length === 0) return;
    this.excludesIncomplete = true;
    this.place.notify(this as unknown as Rows, "input");
    this.excludesIncomplete = false;
  }

  takeSnapshot(): () => void {
    const { items } = this.state;
    const cells = items.flatMap(cellsOf).map((cell) => cell.takeSnapshot());
    return () => {
      this.state.items = items;
      for (const giveBack of cells) giveBack();
    };
  }

  /** The cells that hold more than the line began with. */
  private filledCells(row: FieldsOf<C>): string[] {
    const begun = this.initialValues.get(row);
    return Object.keys(row).filter((key, index) => {
      const { value, invalidText } = row[key] as unknown as Cell;
      return invalidText !== null || (!isNothing(value) && value !== begun?.[index]);
    });
  }

  private isBlank(row: FieldsOf<C>): boolean {
    const { countsBy } = this.o;
    return this.filledCells(row).every((key) => countsBy && !countsBy.includes(key));
  }

  saveInput(): LineInput[] {
    return this.rows.map((row) => ({
      name: this.names.get(row),
      begun: this.initialValues.get(row),
      cells: saveFields(row),
    }));
  }
  restoreInput(lines: readonly LineInput[]): void {
    const { stored } = this;
    this.state.items = lines.map(({ name, begun, cells }) => {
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

  private runRules(row: FieldsOf<C>, visitors = this.rowRules): void {
    const isBlank = this.isBlank(row);
    for (const run of visitors) run(row);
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
    this.place.notify(this as unknown as Rows, "input");
  }

  /** Cells exist when the section's columns or the stored row have them. */
  private makeRow(stored = new CConfig(), name?: string): FieldsOf<C> {
    const tree = this.place.tree?.Export("", false) ?? new CConfig();
    tree.Import("", stored);
    const { key, allColumns } = this.o;
    if (key && name !== undefined) tree.WriteString("", String(key), name);
    const row = {} as Record<string, Field>;
    const place: FieldContext = {
      ...this.place,
      section: this.name,
      tree,
      isBlank: name === undefined,
      hasAll: allColumns === true,
      isCell: true,
      notify: (field, event) => {
        if (event === "input") this.grow();
        // nothing is missing in a row that was emptied again
        if (event === "input" && this.isBlank(live)) for (const cell of cellsOf(live)) cell.isMarked = false;
        this.place.notify(field, event);
        if (event === "input") this.place.notify(this as unknown as Rows, event);
      },
    };
    for (const [cell, kind] of Object.entries(this.columns)) row[cell] = kind.create({ ...place, key: cell }) as Field;
    const live = row as FieldsOf<C>;
    this.contexts.set(live, place);
    if (name !== undefined) this.names.set(live, name);
    return live;
  }

  /** While it is edited, a growing list ends with an empty row. */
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
    const { grows } = this.o;
    if (typeof grows === "function") return grows(row);
    if (!grows) return !this.isBlank(row);
    return grows.some((key) => !isNothing((row[key] as unknown as Cell).value));
  }

  read(section: CConfig): Record<string, unknown>[] {
    return exposedRows({ ...this.o, columns: this.columns, known: this.exposedAs }, this.place, section);
  }

  private get sentRows(): readonly FieldsOf<C>[] {
    const { sendsAll, sendsWith } = this.o;
    return (sendsAll ? this.rows : this.complete).filter((row) => {
      return !sendsWith || !isEmptyValue((row[sendsWith] as unknown as Cell).value);
    });
  }

  /** `isGiven`: the section has its lines already, from other code. */
  write(section: CConfig, isGiven = false): void {
    const { at, key, digits = 4, keepsColumns } = this.o;
    const isLearned = keepsColumns === "withoutLines" ? this.sentRows.length === 0 : keepsColumns !== false;
    if (isLearned) this.keepColumns(section);
    // its last line has told until now which cells there are
    if (isLearned && keepsColumns === "withoutLines" && rowNames(this.stored).length > 0)
      this.writeRow(this.makeRow(), section);
    if (isGiven) return;
    this.sentRows.forEach((row, index) => {
      const name = key ? String((row[key] as unknown as Cell).value) : String(index).padStart(digits, "0");
      this.writeRow(row, section.GainSubkey(at ? `${at}\\${name}` : name));
    });
  }

  private writeRow(row: FieldsOf<C>, tree: CConfig): void {
    for (const [cell, kind] of Object.entries(this.columns)) {
      if (cell !== this.o.key) kind.write(row[cell] as never, tree, { ...this.contexts.get(row)!, key: cell });
    }
  }

  private keepColumns(section: CConfig): void {
    const { tree } = this.place;
    for (const { stValue } of tree?.GetAllValues(false) ?? []) {
      const isText = /^[!~]|SaveRawValue$/.test(stValue);
      if (!isText && !section.IsValueExist("", stValue)) copyValue(tree!, section, stValue);
    }
    const { with: mark } = this.o;
    if (this.present && mark && !section.IsValueExist("", mark)) section.WriteString("", mark, "");
  }
}

export const rowList = <C extends FieldTypes>(columns: C, o: RowOptions<C> = {}): FieldType<Rows<C>> => ({
  create: (place) => new RowList(columns, o, place),
  write: (live, section) => (live as RowList<C>).write(section),
});
