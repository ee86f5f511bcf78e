/** Lists in a form: lines that people fill in, and records that they pick. */
import type { Field, Kinds, Live, Values } from "./field.ts";

/** Pages through a server list. */
export interface Picker<Q> extends Field<string> {
  readonly query: Q;
  /** Drops choice and list, starts on page one. */
  reload(change: Partial<Q>): void;
  /** Read-only, and cited by the next save. */
  preset(id: string): void;
  /** More choices, for the control. */
  loadMore(): Promise<void>;
  readonly hasMore: boolean;
}

export interface Rows<C extends Kinds = Kinds> {
  readonly name: string;
  readonly label: string;
  readonly control: "rows";
  readonly present: boolean;
  readonly readOnly: boolean;
  /** While editable, a growing list ends with an empty row. */
  readonly items: readonly Live<C>[];
  /** Stored or typed into, nothing missing: exported. */
  readonly complete: readonly Live<C>[];
  /** Typed into, but something is missing: a growing list leaves them out of what is stored. */
  readonly withGaps: readonly Live<C>[];
  /** For every row, now and later. */
  each(run: (row: Live<C>) => void): void;
  set(rows: readonly Partial<Values<C>>[]): void;
  /** Counts as emptying its cells. */
  remove(row: Live<C>): void;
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
  nOffset?: number;
  nLimit?: number;
  ggmixResults?: unknown[][];
}
