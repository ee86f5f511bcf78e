/** The manager of a module's tables: one answer fills them all, and each can be asked for again. */
import { showFailure } from "../app/boxes.ts";
import { asStartUpTask } from "../app/start-up.ts";
import type { CConfig } from "../core/config.ts";
import type { ListRow, RecordClass } from "../core/record.ts";
import { areMissing, noteTables } from "./missing-tables.ts";
import { RowTable } from "./row-table.ts";
import { type Answer, type Quiet, Service } from "./service.ts";

/** What each subkey of an answer fills. */
export type Parts = Record<string, (part: CConfig) => void>;

type Load = (o?: Quiet) => Promise<Answer<unknown>>;

export abstract class TablesMgr extends Service {
  private askForAll: Load = async () => ({ bOk: true, value: undefined });
  private newest: Promise<Answer<unknown>> | undefined;
  private parts: Parts = {};

  /** For managers that come with the module's view: they have what the start has asked for, which needs few tables. */
  begin(start?: TablesMgr): this {
    const answer = start?.newest?.then((answer) => {
      if (answer.bOk) this.fill(answer.value as CConfig);
      return answer;
    });
    if (answer) this.expect(answer);
    return this;
  }

  private expect(answer: Promise<Answer<unknown>>): void {
    this.newest = answer;
    void answer.then((come) => noteTables(this, come));
  }

  /** All of them in one answer. */
  protected together(parts: Parts): Load {
    this.parts = parts;
    const ask = this.request("GET BatchRetriveList", undefined, (answer) => this.fill(answer));
    return this.whole((o) => ask(null, null, o));
  }
  /** "BatchRetriveList" of a module: a failure is told when it has a key. */
  protected batch(parts: Parts, errorKey?: string): Load {
    const load = this.together(parts);
    return asStartUpTask(async (o) => {
      const answer = await load(o);
      if (!answer.bOk && errorKey) showFailure(errorKey, answer);
      return answer;
    });
  }
  private fill(answer: CConfig): CConfig {
    for (const [path, fill] of Object.entries(this.parts)) fill(answer.ObtainSubkeyIfExist(path));
    return answer;
  }

  /** Loads all tables, for a module that has another call for it. */
  protected whole(ask: Load): Load {
    this.askForAll = (o) => {
      const answer = ask(o);
      this.expect(answer);
      return answer;
    };
    return this.askForAll;
  }

  /** They were asked for, and did not come. */
  get areMissing(): boolean {
    return areMissing(this);
  }
  /** For whoever can't do without the tables: what the start of the page could not load is asked for again. */
  async needed(): Promise<Answer<unknown>> {
    const { newest } = this;
    const answer = await newest;
    if (answer?.bOk) return answer;
    // somebody else may have asked meanwhile
    return newest === this.newest ? this.askForAll({ bShowLoadMask: false }) : this.needed();
  }

  /** One list after the other; the first that fails is told with its key, and ends it. */
  protected inTurn(lists: readonly (readonly [errorKey: string, load: () => Promise<Answer>])[]): () => Promise<void> {
    return asStartUpTask(async () => {
      for (const [errorKey, load] of lists) {
        const answer = await load();
        if (answer.bOk) continue;
        showFailure(errorKey, answer);
        return;
      }
    });
  }
}

/** Rows alone: for what a module names before its view has come. */
export class NamedRows<R extends ListRow> extends RowTable<R, R> {
  path = "";
  row: RecordClass<R>;

  constructor(row: RecordClass<R>) {
    super();
    this.row = row;
  }
  take = (part: CConfig): void => this.refill(part);
}

/** What the start of the page asks for, and the tables whose names it needs: the view's managers go on from there. */
export class StartTables extends TablesMgr {
  path: string;
  BatchRetriveList: Load;

  constructor(path: string, parts: Parts = {}, errorKey?: string) {
    super();
    this.path = path;
    this.BatchRetriveList = this.batch(parts, errorKey);
  }
}
