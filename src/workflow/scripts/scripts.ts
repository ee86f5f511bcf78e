/** Runs the formulas and scripts that companies write into their schemes. */
import type { Result } from "../../model/service.ts";

export type ScriptInputs = Record<string, unknown>;

export interface ScriptRunOptions<I extends ScriptInputs> {
  /** If the script is a function, it is called with these inputs. */
  args?: readonly (keyof I & string)[];
  /** The script may change these inputs: they are returned in `Outcome.inputs`. */
  returnInputs?: readonly (keyof I & string)[];
}

export interface ScriptResult<I extends ScriptInputs> {
  value: unknown;
  /** The script is a function, whether it was called or not. */
  isFunction: boolean;
  inputs: Partial<I>;
  /** The names of the values that the script has read from config trees, in this order. */
  readNames: string[];
}

/** The interpreter has stopped a script that took too long. */
export class ScriptTimeout extends Error {
  override readonly name = "InternalError";
  /** False if the interpreter is still restarting after another script. */
  readonly isOwnFault: boolean;

  constructor(isOwnFault = true) {
    super(isOwnFault ? "interrupted" : "Another script was interrupted");
    this.isOwnFault = isOwnFault;
  }
}

export interface ScriptRunner {
  /** Returns the value of a formula. Throws if it fails. */
  evaluate(formula: string, inputs: ScriptInputs): unknown;
  /** Runs an expression, or statements of which the last one gives the value. Throws if it fails; inputs don't change then. */
  run<I extends ScriptInputs>(script: string, inputs: I, options?: ScriptRunOptions<I>): ScriptResult<I>;
}

/** Loads the interpreter, which is large. Await it before a form is built, because scripts then run synchronously. */
export async function loadScriptRunner(): Promise<ScriptRunner> {
  const { loadInterpreter } = await import("./interpreter.ts");
  return loadInterpreter();
}

/** Like `loadScriptRunner`, but returns an error as a `Result` instead of throwing it. */
export const tryLoadScriptRunner = (): Promise<Result<ScriptRunner>> =>
  loadScriptRunner().then(
    (value) => ({ bOk: true, value }),
    (error) => ({ bOk: false, stErrId: "err.network", stErrMsg: String(error) }),
  );
