/** Lists of lines in a form: each line has the same cells. */
import { shallowReactive } from "vue";
import { CConfig } from "../../core/config.ts";
import type { Field, Kind, Kinds, Live, Place, Rows, Values } from "./field.ts";
import { type FormField, isEmptyValue } from "./form-field.ts";

export interface RowOptions<C> {
  /** Shown with this value of the section. */
  with?: string;
  /** The subkey that holds the rows. */
  at?: string;
  /** A value in one of these adds an empty row; default: in any. */
  grows?: readonly (keyof C)[] | false;
  /** Rows are named "0000"…, or after one of their cells. */
  digits?: number;
  key?: keyof C;
}

type Cell = FormField<unknown>;

export class RowList<C extends Kinds> implements Rows<C> {
  readonly name: string;
  readonly label = "";
  readonly control = "rows";
  readonly present: boolean;
  readonly readOnly: boolean;
  private readonly columns: C;
  private readonly o: RowOptions<C>;
  private readonly place: Place;
  private readonly places = new WeakMap<Live<C>, Place>();
  private readonly state = shallowReactive({ items: [] as Live<C>[] });
  private readonly visitors: ((row: Live<C>) => void)[] = [];

  constructor(columns: C, o: RowOptions<C>, place: Place) {
    this.columns = columns;
    this.o = o;
    this.place = place;
    this.name = `${place.section}_${place.key}`;
    const { tree } = place;
    const stored = tree?.ObtainSubkeyIfExist(o.at ?? "") ?? new CConfig();
    const names = stored.GetAllSubkeys(false).sort((a, b) => Number(a) - Number(b) || 0);
    // what somebody has stored says it as well as the columns do
    const has = (wanted: string) =>
      tree?.IsValueExist("", wanted) || names.some((name) => stored.IsValueExist(name, wanted));
    this.present = tree !== null && (!o.with || has(o.with));
    this.readOnly = place.readOnly;
    if (this.present && !place.isBlank) this.state.items = names.map((name) => this.makeRow(stored.ObtainSubkey(name)));
    this.grow();
  }

  get items(): readonly Live<C>[] {
    return this.state.items;
  }

  get complete(): readonly Live<C>[] {
    return this.state.items.filter((row) => !isBlankRow(row) && !hasGap(row));
  }
  get withGaps(): readonly Live<C>[] {
    return this.state.items.filter((row) => !isBlankRow(row) && hasGap(row));
  }

  each(run: (row: Live<C>) => void): void {
    this.visitors.push(run);
    for (const row of this.state.items) run(row);
  }

  set(values: readonly Partial<Values<C>>[]): void {
    this.state.items = values.map((given) => {
      const row = this.makeRow(new CConfig());
      for (const [key, value] of Object.entries(given)) (row[key] as Field).value = value;
      this.visit(row);
      return row;
    });
    this.grow();
  }

  remove(row: Live<C>): void {
    this.state.items = this.state.items.filter((one) => one !== row);
    this.grow();
    for (const cell of cellsOf(row)) if (!isEmptyValue(cell.value)) cell.input(cell.control === "check" ? false : null);
  }

  /** Cells exist when the section's columns or the stored row have them. */
  private makeRow(tree: CConfig): Live<C> {
    const columns = this.place.tree?.Export("", false) ?? new CConfig();
    columns.Import("", tree);
    const isNew = tree.IsEmpty();
    const row = {} as Record<string, Field>;
    const rowPlace: Place = {
      ...this.place,
      section: this.name,
      tree: columns,
      isBlank: isNew,
      notify: (field, event) => {
        if (event === "input") this.grow();
        this.place.notify(field, event);
      },
    };
    for (const [key, kind] of Object.entries(this.columns)) row[key] = kind.create({ ...rowPlace, key }) as Field;
    const live = row as Live<C>;
    this.places.set(live, rowPlace);
    return live;
  }

  private visit(row: Live<C>): void {
    for (const run of this.visitors) run(row);
  }

  /** While it is edited, a growing list ends with an empty row. */
  private grow(): void {
    const { grows } = this.o;
    if (!this.present || this.readOnly || grows === false) return;
    const last = this.state.items.at(-1);
    const watched = last && (grows ? grows.map((key) => last[key] as unknown as Cell) : cellsOf(last));
    if (watched && !watched.some((cell) => !isEmptyValue(cell.value) && cell.value !== false)) return;
    const row = this.makeRow(new CConfig());
    this.state.items = [...this.state.items, row];
    this.visit(row);
  }

  write(section: CConfig): void {
    const target = section.GainSubkey(this.o.at ?? "");
    this.complete.forEach((row, index) => {
      const { key, digits = 4 } = this.o;
      const name = key ? String((row[key] as unknown as Cell).value) : String(index).padStart(digits, "0");
      const tree = target.GainSubkey(name);
      for (const [cell, kind] of Object.entries(this.columns)) {
        kind.write(row[cell] as never, tree, { ...this.places.get(row)!, key: cell });
      }
    });
  }
}

const cellsOf = (row: Live<Kinds>): Cell[] => Object.values(row) as unknown as Cell[];

const hasGap = (row: Live<Kinds>): boolean => cellsOf(row).some((cell) => cell.present && cell.isMissing);

/** Nobody has typed into it. */
const isBlankRow = (row: Live<Kinds>): boolean =>
  cellsOf(row).every((cell) => isEmptyValue(cell.value) || cell.value === false);

export const rows = <C extends Kinds>(columns: C, o: RowOptions<C> = {}): Kind<Rows<C>> => ({
  create: (place) => new RowList(columns, o, place),
  write: (live, section) => (live as RowList<C>).write(section),
});
