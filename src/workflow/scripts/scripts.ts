/** The formulas and scripts that a company writes into its schemes. */
import type { Result } from "../../model/service.ts";

export type Inputs = Record<string, unknown>;

export interface RunOptions<I extends Inputs> {
  /** When the script is a function, it is called with these inputs. */
  args?: readonly (keyof I & string)[];
  /** These inputs come back as the script left them. */
  returnInputs?: readonly (keyof I & string)[];
}

export interface Outcome<I extends Inputs> {
  value: unknown;
  /** What the script gave was a function, called or not. */
  isFunction: boolean;
  inputs: Partial<I>;
  /** The names of the values that it has read from trees, in this order. */
  readNames: string[];
}

/** The interpreter has ended a script that took too long. */
export class ScriptTimeout extends Error {
  override readonly name = "InternalError";
  /** false: it hasn't recovered from another one yet. */
  readonly isOwnFault: boolean;

  constructor(isOwnFault = true) {
    super(isOwnFault ? "interrupted" : "Another script was interrupted");
    this.isOwnFault = isOwnFault;
  }
}

export interface Scripts {
  /** The value of a formula. One that fails throws. */
  evaluate(formula: string, inputs: Inputs): unknown;
  /** An expression, or statements whose last value counts. One that fails throws, and changes nothing. */
  run<I extends Inputs>(script: string, inputs: I, options?: RunOptions<I>): Outcome<I>;
}

/** The interpreter is large and comes when somebody needs it. Wait for it before a form is built: then its scripts answer at once. */
export async function loadScripts(): Promise<Scripts> {
  const { loadInterpreter } = await import("./interpreter.ts");
  return loadInterpreter();
}

/** For a type's `load`: a connection that fails here is told like all others. */
export const requestScripts = (): Promise<Result<Scripts>> =>
  loadScripts().then(
    (value) => ({ bOk: true, value }),
    (error) => ({ bOk: false, stErrId: "err.network", stErrMsg: String(error) }),
  );
