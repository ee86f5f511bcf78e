/** Runs a scheme's formulas while a form is open. */

import {
  isScriptTimeout,
  type ScriptRunnerWithCircuitBreaker,
  withCircuitBreaker,
} from "../scripts/circuit-breaker.ts";
import { type Computation, type ComputedField, computeFields } from "../scripts/computed-fields.ts";
import { type ScriptRunner, tryLoadScriptRunner } from "../scripts/scripts.ts";
import type { Form } from "./field.ts";

/**
 * A formula that has timed out runs again at once, because the phone may have been busy. Saving and submitting wait for it.
 * After several timeouts a formula is disabled. It runs again when a field loses the focus, because it may be faster with
 * other values.
 */
export class Formulas {
  scriptRunner: ScriptRunnerWithCircuitBreaker | null;
  /** Forms and rows that lack results, with the function that computes them again. */
  private readonly unfinishedComputations = new Map<object, () => void>();
  /** Forms and rows with a formula that has timed out. */
  private readonly formsAndRowsWithTimedOutFormulas = new WeakSet<object>();
  private readonly loadScriptsAndRetry: () => Promise<void>;
  private readonly onAllResultsComputed: () => void;

  /** `onAllResultsComputed` is called after all missing results were computed again. */
  constructor({ task }: Pick<Form, "task">, scriptRunner: ScriptRunner | null = null, onAllResultsComputed = () => {}) {
    this.scriptRunner = scriptRunner && withCircuitBreaker(scriptRunner);
    this.onAllResultsComputed = onAllResultsComputed;
    this.loadScriptsAndRetry = task(async (ask) => {
      // the interpreter may have to restart after a timeout
      const loadedScriptRunner = await ask(tryLoadScriptRunner(), "err.wfe.load");
      this.scriptRunner ??= withCircuitBreaker(loadedScriptRunner);
      this.computeUnfinished();
    });
    if (!scriptRunner) void this.loadScriptsAndRetry();
  }

  /**
   * Computes the formulas of one form, or of one row. Returns the error if a formula has failed. If the interpreter
   * hasn't loaded yet, `computeAgain` is called when it has.
   */
  compute<F extends ComputedField>(formOrRow: object, computation: Computation<F>, computeAgain: () => void): unknown {
    this.unfinishedComputations.set(formOrRow, computeAgain);
    try {
      if (!this.scriptRunner) return;
      computeFields(this.scriptRunner, computation);
      if (!this.scriptRunner.hasDisabledScripts) this.unfinishedComputations.delete(formOrRow);
    } catch (error) {
      if (!isScriptTimeout(error)) this.unfinishedComputations.delete(formOrRow);
      else {
        this.formsAndRowsWithTimedOutFormulas.add(formOrRow);
        void this.loadScriptsAndRetry();
      }
      return error;
    }
  }

  /** Enables disabled formulas again and computes what is missing. To be called when a field loses the focus. */
  readonly retryUnfinished = (): void => {
    this.scriptRunner?.reset();
    this.computeUnfinished();
  };

  /** Computes missing results again. Formulas that have timed out run last, so that the others needn't wait for them. */
  private computeUnfinished(): void {
    const computationsWithSlowOnesLast = [...this.unfinishedComputations].sort(
      ([one], [other]) =>
        Number(this.formsAndRowsWithTimedOutFormulas.has(one)) -
        Number(this.formsAndRowsWithTimedOutFormulas.has(other)),
    );
    this.unfinishedComputations.clear();
    for (const [, computeAgain] of computationsWithSlowOnesLast) computeAgain();
    this.onAllResultsComputed();
  }
}
