/** The manager of a module's tables: one answer fills them all, and each can be asked for again. */
import { showFailure } from "../app/boxes.ts";
import type { CConfig } from "../core/config.ts";
import { type Answer, type Quiet, Service } from "./service.ts";

export abstract class TablesMgr extends Service {
  /** "BatchRetriveList": what each subkey of its answer fills. */
  protected batch(parts: Record<string, (part: CConfig) => void>): (o?: Quiet) => Promise<Answer> {
    const ask = this.request("GET BatchRetriveList", undefined, (answer) => {
      for (const [path, fill] of Object.entries(parts)) fill(answer.ObtainSubkeyIfExist(path));
    });
    return (o) => ask(null, null, o);
  }

  /** One list after the other; the first that fails is told with its key, and ends it. */
  protected inTurn(lists: readonly (readonly [errorKey: string, load: () => Promise<Answer>])[]): () => Promise<void> {
    return async () => {
      for (const [errorKey, load] of lists) {
        const answer = await load();
        if (answer.bOk) continue;
        showFailure(errorKey, answer);
        return;
      }
    };
  }
}
