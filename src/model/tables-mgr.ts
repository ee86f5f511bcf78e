/** The manager of a module's tables: one answer fills them all, and each can be asked for again. */
import { showFailure } from "../app/boxes.ts";
import { nextTask } from "../app/start-up.ts";
import type { CConfig } from "../core/config.ts";
import { type Answer, type Quiet, Service } from "./service.ts";

export abstract class TablesMgr extends Service {
  private askForAll: (o?: Quiet) => Promise<Answer> = async () => ({ bOk: true, value: undefined });
  private newest: Promise<Answer> | undefined;

  /** "BatchRetriveList": what each subkey of its answer fills. */
  protected batch(parts: Record<string, (part: CConfig) => void>): (o?: Quiet) => Promise<Answer> {
    const ask = this.request("GET BatchRetriveList", undefined, (answer) => {
      for (const [path, fill] of Object.entries(parts)) fill(answer.ObtainSubkeyIfExist(path));
    });
    return this.whole((o) => ask(null, null, o));
  }

  /** Loads all tables, for a module that has another call for it. */
  protected whole(ask: (o?: Quiet) => Promise<Answer>): (o?: Quiet) => Promise<Answer> {
    this.askForAll = (o) => {
      const goOn = nextTask();
      this.newest = ask(o);
      void this.newest.then(goOn);
      return this.newest;
    };
    return this.askForAll;
  }

  /** For whoever can't do without the tables: what the start of the page could not load is asked for again. */
  async needed(): Promise<Answer> {
    const { newest } = this;
    const answer = await newest;
    if (answer?.bOk) return answer;
    // somebody else may have asked meanwhile
    return newest === this.newest ? this.askForAll({ bShowLoadMask: false }) : this.needed();
  }

  /** One list after the other; the first that fails is told with its key, and ends it. */
  protected inTurn(lists: readonly (readonly [errorKey: string, load: () => Promise<Answer>])[]): () => Promise<void> {
    const loadAll = async () => {
      for (const [errorKey, load] of lists) {
        const answer = await load();
        if (answer.bOk) continue;
        showFailure(errorKey, answer);
        return;
      }
    };
    return () => loadAll().then(nextTask());
  }
}
