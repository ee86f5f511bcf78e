import { type ScriptRunner, ScriptTimeout } from "./scripts.ts";

/** A script is disabled after so many timeouts. A single timeout may only mean that the phone was busy. */
const maxTimeoutsPerScript = 2;
const outcomeOfDisabledScript = { value: undefined, isFunction: true, inputs: {}, readNames: [] };

export interface ScriptRunnerWithCircuitBreaker extends ScriptRunner {
  /** Some results are missing, because their scripts are disabled. */
  readonly hasDisabledScripts: boolean;
  /** Enables a script again; without an argument all scripts. */
  reset(script?: string): void;
}

/** True if a formula has timed out. The caller should compute it again, until it ends in time or is disabled. */
export const isScriptTimeout = (error: unknown): boolean => (error as Error).cause instanceof ScriptTimeout;

/**
 * An endless script is stopped after its timeout. Formulas run at each key, so the repeated timeouts would still block
 * typing: after `maxTimeoutsPerScript` the script isn't run any more and gives undefined.
 */
export function withCircuitBreaker(scripts: ScriptRunner): ScriptRunnerWithCircuitBreaker {
  const timeoutCountsByScript = new Map<string, number>();
  function runUnlessDisabled<R>(script: string, run: () => R): R | undefined {
    const timeoutCount = timeoutCountsByScript.get(script) ?? 0;
    if (timeoutCount === maxTimeoutsPerScript) return undefined;
    try {
      return run();
    } catch (error) {
      if (error instanceof ScriptTimeout && error.isOwnFault) timeoutCountsByScript.set(script, timeoutCount + 1);
      throw error;
    }
  }
  return {
    get hasDisabledScripts() {
      return [...timeoutCountsByScript.values()].includes(maxTimeoutsPerScript);
    },
    reset: (script) =>
      void (script === undefined ? timeoutCountsByScript.clear() : timeoutCountsByScript.delete(script)),
    evaluate: (formula, inputs) => runUnlessDisabled(formula, () => scripts.evaluate(formula, inputs)),
    run: (script, inputs, options) =>
      runUnlessDisabled(script, () => scripts.run(script, inputs, options)) ?? outcomeOfDisabledScript,
  };
}
