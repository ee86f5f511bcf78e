import { type Inputs, type Outcome, type Scripts, ScriptTimeout } from "./scripts.ts";

/** How often a script may run out of time: one hiccup of the phone is no reason to go without its formula. */
const maxTimeouts = 2;
const nothing: Outcome<Inputs> = { value: undefined, isFunction: true, inputs: {}, readNames: [] };

export interface GuardedScripts extends Scripts {
  /** Some results are missing. */
  readonly hasDisabledScripts: boolean;
  /** It has ended, and has all its chances again; without a name all have. */
  reset(script?: string): void;
}

/** Whoever meets it tries once more: then the script ends, or is given up. */
export const isScriptTimeout = (error: unknown): boolean => (error as Error).cause instanceof ScriptTimeout;

/**
 * A script that never ends is stopped after a moment. Begun again at every key, it would still keep people from typing:
 * it is given up, and gives nothing.
 */
export function withCircuitBreaker(scripts: Scripts): GuardedScripts {
  const stopped = new Map<string, number>();
  function attempt<R>(script: string, run: () => R): R | undefined {
    const before = stopped.get(script) ?? 0;
    if (before === maxTimeouts) return undefined;
    try {
      return run();
    } catch (error) {
      if (error instanceof ScriptTimeout && error.isOwnFault) stopped.set(script, before + 1);
      throw error;
    }
  }
  return {
    get hasDisabledScripts() {
      return [...stopped.values()].includes(maxTimeouts);
    },
    reset: (script) => void (script === undefined ? stopped.clear() : stopped.delete(script)),
    evaluate: (formula, inputs) => attempt(formula, () => scripts.evaluate(formula, inputs)),
    run: (script, inputs, options) => attempt(script, () => scripts.run(script, inputs, options)) ?? (nothing as never),
  };
}
