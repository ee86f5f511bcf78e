/** The interpreter of the shell, as the scripts of a company's form find it. */
import { type Ask, askForScripts, type Scripts } from "#forms";

let scripts: Scripts;

export async function loadInterpreter(ask: Ask): Promise<void> {
  scripts = await ask(askForScripts(), "err.wfe.load");
}
/** Only after it was loaded. */
export const interpreter = (): Scripts => scripts;

/** Only formulas find values here; for other scripts the names stand empty. */
export const outsideFormulas = {
  cfgWfs: null,
  nApplicant: null,
  nNextApprover: null,
  nTargetUID: null,
  iCfValues: null,
};
