/** What a scheme's formulas compute while a form is open. */

import { type GuardedScripts, isScriptTimeout, withCircuitBreaker } from "../scripts/circuit-breaker.ts";
import { type Computation, type ComputedField, computeFields } from "../scripts/computed-fields.ts";
import { requestScripts, type Scripts } from "../scripts/scripts.ts";
import type { Form } from "./field.ts";

/**
 * One that was stopped is tried once more at once, since it may have been the phone that was slow: saving and submitting
 * wait for it. One that is given up may end with other values: it gets new chances when a field is left.
 */
export class Formulas {
  scripts: GuardedScripts | null;
  /** Results are missing there; the value says how they are computed again. */
  private readonly unfinished = new Map<object, () => void>();
  /** They took the others' time. */
  private readonly slow = new WeakSet<object>();
  private readonly finish: () => Promise<void>;
  private readonly done: () => void;

  /** `done` follows when all that was unfinished has been computed again. */
  constructor({ task }: Pick<Form, "task">, scripts: Scripts | null = null, done = () => {}) {
    this.scripts = scripts && withCircuitBreaker(scripts);
    this.done = done;
    this.finish = task(async (ask) => {
      // one that was broken off may have to start anew
      const loaded = await ask(requestScripts(), "err.wfe.load");
      this.scripts ??= withCircuitBreaker(loaded);
      this.goOn();
    });
    if (!scripts) void this.finish();
  }

  /** Of a form or a line; gives what has failed. Without the interpreter it waits for it. */
  compute<F extends ComputedField>(of: object, computation: Computation<F>, again: () => void): unknown {
    this.unfinished.set(of, again);
    try {
      if (!this.scripts) return;
      computeFields(this.scripts, computation);
      if (!this.scripts.hasDisabledScripts) this.unfinished.delete(of);
    } catch (error) {
      if (!isScriptTimeout(error)) this.unfinished.delete(of);
      else {
        this.slow.add(of);
        void this.finish();
      }
      return error;
    }
  }

  /** A field was left. */
  readonly leave = (): void => {
    this.scripts?.reset();
    this.goOn();
  };

  /** The slow ones come last. */
  private goOn(): void {
    const all = [...this.unfinished].sort(
      ([one], [other]) => Number(this.slow.has(one)) - Number(this.slow.has(other)),
    );
    this.unfinished.clear();
    for (const [, again] of all) again();
    this.done();
  }
}
