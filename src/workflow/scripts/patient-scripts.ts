import type { Scripts } from "./scripts.ts";

/** How often a script may run out of time: one hiccup of the phone is no reason to go without its formula. */
const chances = 2;

/** A script that never ends is stopped after a moment. Begun again at every key, it would still keep people from typing. */
export function patientScripts(scripts: Scripts): Scripts {
  const stopped = new Map<string, unknown[]>();
  function attempt<R>(script: string, run: () => R): R {
    const before = stopped.get(script) ?? [];
    if (before.length === chances) throw before[0];
    try {
      return run();
    } catch (error) {
      // who has only found the interpreter broken by another one did nothing wrong
      if (String(error) === "InternalError: interrupted") stopped.set(script, [...before, error]);
      throw error;
    }
  }
  return {
    evaluate: (formula, inputs) => attempt(formula, () => scripts.evaluate(formula, inputs)),
    run: (script, inputs, options) => attempt(script, () => scripts.run(script, inputs, options)),
  };
}
