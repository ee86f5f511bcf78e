/** Base classes for the managers that load all tables of a module in one request. */

import { showFailure } from "../app/boxes.ts";
import { asStartUpTask } from "../app/start-up.ts";
import type { CConfig } from "../core/config.ts";
import type { ListRow, RecordClass } from "../core/record.ts";
import { hasFailedToLoad, updateLoadFailures } from "./missing-tables.ts";
import { RowTable } from "./row-table.ts";
import { type RequestOptions, type Result, Service } from "./service.ts";

/** Functions that fill tables from a response. The key is the name of the table's subkey. */
export type TableFillers = Record<string, (part: CConfig) => void>;

type LoadTables = (options?: RequestOptions) => Promise<Result<unknown>>;

export abstract class TablesMgr extends Service {
  private reloadAllTables: LoadTables = async () => ({ bOk: true, value: undefined });
  private latestLoadPromise: Promise<Result<unknown>> | undefined;
  private tableFillers: TableFillers = {};

  /** Fills a view's tables from the response that `StartTables` has already requested. */
  reuseStartupResponse(start?: TablesMgr): this {
    const startUpTablesPromise = start?.latestLoadPromise?.then((result) => {
      if (result.bOk) this.fillTables(result.value as CConfig);
      return result;
    });
    if (startUpTablesPromise) this.trackLoad(startUpTablesPromise);
    return this;
  }

  private trackLoad(loadResult: Promise<Result<unknown>>): void {
    this.latestLoadPromise = loadResult;
    void loadResult.then((result) => updateLoadFailures(this, result));
  }

  protected loadAllInOneRequest(tableFillers: TableFillers): LoadTables {
    this.tableFillers = tableFillers;
    const requestTables = this.defineRequest("GET BatchRetriveList", undefined, (response) =>
      this.fillTables(response),
    );
    return this.setTablesLoader((options) => requestTables(null, null, options));
  }
  /** Returns a module's `BatchRetriveList`, which loads all its tables. Failures are shown only with an `errorKey`. */
  defineAllTablesRequest(tableFillers: TableFillers, errorKey?: string): LoadTables {
    const loadTables = this.loadAllInOneRequest(tableFillers);
    return asStartUpTask(async (options) => {
      const loadResult = await loadTables(options);
      if (!loadResult.bOk && errorKey) showFailure(errorKey, loadResult);
      return loadResult;
    });
  }
  private fillTables(response: CConfig): CConfig {
    for (const [path, fillTable] of Object.entries(this.tableFillers)) fillTable(response.getSubkeyOrEmpty(path));
    return response;
  }

  /** Sets the operation that loads all tables. `ensureLoaded` repeats it after a failure. */
  setTablesLoader(send: LoadTables): LoadTables {
    this.reloadAllTables = (options) => {
      const loadPromise = send(options);
      this.trackLoad(loadPromise);
      return loadPromise;
    };
    return this.reloadAllTables;
  }

  /** True if loading the tables has failed. */
  get isMissing(): boolean {
    return hasFailedToLoad(this);
  }
  /** Waits for the tables. Loads them again if they have failed to load. */
  async ensureLoaded(): Promise<Result<unknown>> {
    const { latestLoadPromise } = this;
    const loadResult = await latestLoadPromise;
    if (loadResult?.bOk) return loadResult;
    // another caller may have started a new request in the meantime
    return latestLoadPromise === this.latestLoadPromise
      ? this.reloadAllTables({ bShowLoadMask: false })
      : this.ensureLoaded();
  }

  /** Returns a function that loads lists one after the other. It stops at the first failure, and shows it. */
  protected loadInSequence(
    lists: readonly (readonly [errorKey: string, load: () => Promise<Result>])[],
  ): () => Promise<void> {
    return asStartUpTask(async () => {
      for (const [errorKey, load] of lists) {
        const result = await load();
        if (result.bOk) continue;
        showFailure(errorKey, result);
        return;
      }
    });
  }
}

/** A table from which only names are needed, because the module's view isn't loaded yet. */
export class NamedRows<R extends ListRow> extends RowTable<R, R> {
  apiPath = "";
  rowClass: RecordClass<R>;

  constructor(row: RecordClass<R>) {
    super();
    this.rowClass = row;
  }
  refillRows = (part: CConfig): void => this.refill(part);
}

/**
 * Tables that a module loads at start-up. The managers of its view reuse the response. Failures are shown only with an
 * `errorKey`: a form that needs the tables loads them again.
 */
export class StartTables extends TablesMgr {
  apiPath: string;
  /** Loads all tables in one request. */
  BatchRetriveList: LoadTables;

  constructor(path: string, tableFillers: TableFillers = {}, errorKey?: string) {
    super();
    this.apiPath = path;
    this.BatchRetriveList = this.defineAllTablesRequest(tableFillers, errorKey);
  }
}
