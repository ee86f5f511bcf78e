/** Lists in a form: lines that people fill in, and records that they pick. */
import type { CConfig } from "../../core/config.ts";
import type { Field, FieldsOf, FieldTypes, Values } from "./field.ts";

/** Pages through a list of the server. */
export interface Picker<Q = unknown> extends Field<string> {
  readonly query: Q;
  /** Drops choice and list, and starts on page one; a choice that was fixed can be made again. */
  reload(change: Partial<Q>): void;
  /**
   * Read-only, and cited by the next save. Who cites what a `renewed` request cites says so: that is linked as well, or
   * it could be renewed again, and the second successor never be sent.
   */
  preset(id: string, renewed?: string): void;
  /** More choices, for the control. */
  loadMore(): Promise<void>;
  readonly hasMore: boolean;
}

/** What a finished line shows at a glance: what it was for, and how much. Its other values stand small below. */
export interface SummaryCells<K = string> {
  title: K;
  /** In this order: the currency, then the amount. */
  amount?: readonly K[];
}

/** By which other code knows a list in its section's record, and the name of each line. */
export interface ExposedRows {
  list: string;
  id: string;
  /** What it has besides the cells, or in another form. */
  also?(line: CConfig): Record<string, unknown>;
}

/** Who listens to a list hears of every change in its lines, and of removed ones. */
export interface Rows<C extends FieldTypes = FieldTypes> {
  readonly name: string;
  readonly label: string;
  readonly control: "rows";
  readonly present: boolean;
  readonly readOnly: boolean;
  /** People add and remove lines; such a list ends with an empty one. */
  readonly grows: boolean;
  readonly summary: SummaryCells | undefined;
  readonly exposedAs: ExposedRows;
  /** A section's lines for other code, by the names of their cells. */
  read(section: CConfig): Record<string, unknown>[];
  readonly rows: readonly FieldsOf<C>[];
  /** Those that hold more than they began with; nobody misses the others. */
  readonly filled: readonly FieldsOf<C>[];
  /** Filled, and nothing is missing: what is stored. */
  readonly complete: readonly FieldsOf<C>[];
  /** Filled, but something is missing: they are left out of what is stored. */
  readonly incomplete: readonly FieldsOf<C>[];
  /** What totals are made of: the filled ones, or the complete ones for what is sent. */
  readonly counted: readonly FieldsOf<C>[];
  excludeIncomplete(): void;
  /** Gives back its lines and all that stands in them. */
  takeSnapshot(): () => void;
  /** For every row, now and later. What it sets in an empty line does not fill it. */
  each(run: (row: FieldsOf<C>) => void): void;
  set(rows: readonly Partial<Values<C>>[]): void;
  remove(row: FieldsOf<C>): void;
}

/** Which requests a picker offers. */
export interface PrecursorQuery {
  /** 0 my own, 4 those for me, 3 those for `nTarget`. */
  nExportFor?: number;
  nState?: number;
  nRefBy?: number;
  nWfType?: number;
  nTarget?: number;
  stWfTypes?: string;
  nOffset?: number | null;
  nLimit?: number;
  ggmixResults?: unknown[][];
}

/** What `lines` takes besides the columns. */
export interface RowOptions<C> {
  /** Shown with this value of the section. */
  with?: string;
  /** The subkey that holds the lines. */
  at?: string;
  /** Lines have all their cells, whatever columns the scheme names. */
  allColumns?: boolean;
  /** The cells that make a line: what else it holds is neither sent nor missed without them. */
  countsBy?: readonly (keyof C)[];
  /** When the last line gets an empty one behind it: with a value in one of these cells, or in any; false: never. */
  grows?: readonly (keyof C)[] | ((row: FieldsOf<C>) => boolean) | false;
  /** Every line is sent, also one that holds nothing or has gaps. */
  sendsAll?: boolean;
  /** A line without a value in this cell is not sent, and nobody misses the value. */
  sendsWith?: keyof C;
  /** Lines are stored under numbers of so many digits, "0000"…, or under the value of one of their cells. */
  digits?: number;
  key?: keyof C;
  /**
   * The scheme's columns are stored beside the lines: from them a form that is opened again learns which cells its lines
   * have. false: they are not; "withoutLines": only while there are no lines, which would tell as well.
   */
  keepsColumns?: false | "withoutLines";
  /** By which the page knows the list, if not "Section_Key". */
  name?: string;
  /** Finished lines show as small blocks. */
  summary?: SummaryCells<keyof C & string>;
  /** By which other code knows the lines; without it "gitems", each with its "ID". */
  exposedAs?: ExposedRows;
}
