/** The interpreter for scripts of company-defined forms. It is loaded when such a form opens. */
import { type Ask, type Scripts, tryLoadScripts } from "#forms";

let scripts: Scripts;

export async function loadInterpreter(ask: Ask): Promise<void> {
  scripts = await ask(tryLoadScripts(), "err.wfe.load");
}
/** Call it only after `loadInterpreter`. */
export const interpreter = (): Scripts => scripts;

/** Only formulas get values for these names. For other scripts they must exist, but are null. */
export const emptyInputs = {
  cfgWfs: null,
  nApplicant: null,
  nNextApprover: null,
  nTargetUID: null,
  iCfValues: null,
};
