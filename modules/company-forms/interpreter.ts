/** The interpreter for scripts of company-defined forms. It is loaded when such a form opens. */
import { type AwaitResponse, type ScriptRunner, tryLoadScriptRunner } from "#forms";

let loadedInterpreter: ScriptRunner;

export async function loadInterpreter(ask: AwaitResponse): Promise<void> {
  loadedInterpreter = await ask(tryLoadScriptRunner(), "err.wfe.load");
}
/** Call it only after `loadInterpreter`. */
export const getInterpreter = (): ScriptRunner => loadedInterpreter;

/** Variables that have values only in formulas. In other scripts they are null, because a missing variable would throw. */
export const emptyScriptInputs = {
  cfgWfs: null,
  nApplicant: null,
  nNextApprover: null,
  nTargetUID: null,
  iCfValues: null,
};
