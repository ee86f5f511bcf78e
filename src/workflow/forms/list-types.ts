/** Types for lists of rows in a form, and for fields that pick records from a list of the server. */
import type { CConfig } from "../../core/config.ts";
import type { Field, FieldsOf, FieldTypes, Values } from "./field.ts";

/** A field whose choices are loaded from the server page by page. */
export interface Picker<Q = unknown> extends Field<string> {
  readonly query: Q;
  /** Clears the value and the choices, for a changed query. A value that `preset` has fixed can be chosen again. */
  reload(change: Partial<Q>): void;
  /**
   * Preselects a request, read-only, and links it at the next save. `rejectedId` is the rejected request that this one
   * replaces. It is linked, too: otherwise the user could create a second successor, which can't be submitted.
   */
  preset(id: string, rejectedId?: string): void;
  /** Loads the next page of choices. */
  loadMore(): Promise<void>;
  readonly hasMore: boolean;
}

/** The cells that a finished row shows in large type; the others are listed below them. */
export interface SummaryCells<CellKey = string> {
  title: CellKey;
  /** For example the currency, then the amount. */
  amount?: readonly CellKey[];
}

/** How third-party code finds the rows of a list. */
export interface RowAccessForThirdParty {
  /** The list's name in the section's record. */
  list: string;
  /** The member of each row that has the row's name. */
  id: string;
  /** Returns members that are added to a row. They replace members of the same name. */
  readExtraMembers?(row: CConfig): Record<string, unknown>;
}

/** Rules that listen to the list run at each change in a row, and when one is removed. */
export interface Rows<C extends FieldTypes = FieldTypes> {
  // a part of a form: a list of rows with the same cells
  readonly name: string;
  readonly label: string;
  readonly control: "rows";
  readonly present: boolean;
  readonly readOnly: boolean;
  /** Users can add and remove rows: there is always an empty row at the end. */
  readonly canUserAddRows: boolean;
  readonly summary: SummaryCells | undefined;
  readonly namesForThirdParty: RowAccessForThirdParty;
  /** The rows of a section for third-party code, see `RowAccessForThirdParty`. */
  readRowsForThirdParty(section: CConfig): Record<string, unknown>[];
  readonly rows: readonly FieldsOf<C>[];
  /** Rows in which the user has entered something. Values are required only in these. */
  readonly filled: readonly FieldsOf<C>[];
  /** Filled rows without missing values. Only these are saved. */
  readonly complete: readonly FieldsOf<C>[];
  /** Filled rows that lack a required value. */
  readonly incomplete: readonly FieldsOf<C>[];
  /** The rows for totals: the filled ones on the screen, the complete ones while the form is being saved. */
  readonly counted: readonly FieldsOf<C>[];
  /** Runs the rules that listen to the list, with only the complete rows in `counted`. Used before the form is saved. */
  notifyWithoutIncompleteRows(): void;
  /** Returns a function that restores the rows and their values. */
  makeRestoreFunction(): () => void;
  /** Runs a rule for each row, also for later ones. Values that it sets don't make an empty row a filled one. */
  each(run: (row: FieldsOf<C>) => void): void;
  set(rows: readonly Partial<Values<C>>[]): void;
  remove(row: FieldsOf<C>): void;
}

/** The query for the requests that a picker offers. */
export interface PrecursorQuery {
  /** 0: the user's own requests, 4: those about the user, 3: those about `nTarget`. */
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

export interface RowOptions<C> {
  // options of `rowList`, a list of rows in a form
  /** The name of a value: the list is present if the section has that value. */
  with?: string;
  /** The subkey that has the rows. */
  subkey?: string;
  /** Rows have all cells, even if the scheme lacks their columns. */
  allColumns?: boolean;
  /** A row counts as filled only if one of these cells has a value. */
  countsBy?: readonly (keyof C)[];
  /**
   * When an empty row is added at the end: as soon as the last row has a value in one of these cells, or a function returns
   * true. By default any cell counts. False for lists that the form fills itself.
   */
  grows?: readonly (keyof C)[] | ((row: FieldsOf<C>) => boolean) | false;
  /** Also saves empty and incomplete rows. */
  sendsAll?: boolean;
  /** Only saves rows with a value in this cell, which isn't required. */
  sendsWith?: keyof C;
  /** Number of digits in the names of the saved rows: 4 for "0000", "0001"… */
  digits?: number;
  /** The cell whose value is the name of the saved row, instead of a number. */
  key?: keyof C;
  /**
   * By default the scheme's columns are saved beside the rows, so that the form knows its cells when it is opened again.
   * False: they aren't saved. "withoutRows": only if there are no rows, because rows have the cells, too.
   */
  keepsColumns?: false | "withoutRows";
  /** Overrides the name "Section_Key". */
  name?: string;
  /** Shows finished rows as small summaries, which open at a tap. */
  summary?: SummaryCells<keyof C & string>;
  /** Default: the list is "gitems", and each row has its name as "ID". */
  exposedAs?: RowAccessForThirdParty;
}
