/** What a scheme's formulas compute while a form is open. */
import { type Computation, type ComputedField, computeFields } from "../scripts/computed-fields.ts";
import { type PatientScripts, patientScripts, wasStopped } from "../scripts/patient-scripts.ts";
import { askForScripts, type Scripts } from "../scripts/scripts.ts";
import type { Form } from "./field.ts";

/**
 * One that was stopped is tried once more at once, since it may have been the phone that was slow: saving and submitting
 * wait for it. One that is given up may end with other values: it gets new chances when a field is left.
 */
export class Formulas {
  scripts: PatientScripts | null;
  /** Results are missing there; the value says how they are computed again. */
  private readonly unfinished = new Map<object, () => void>();
  /** They took the others' time. */
  private readonly slow = new WeakSet<object>();
  private readonly finish: () => Promise<void>;
  private readonly done: () => void;

  /** `done` follows when all that was unfinished has been computed again. */
  constructor({ task }: Pick<Form, "task">, scripts: Scripts | null = null, done = () => {}) {
    this.scripts = scripts && patientScripts(scripts);
    this.done = done;
    this.finish = task(async (ask) => {
      // one that was broken off may have to start anew
      const loaded = await ask(askForScripts(), "err.wfe.load");
      this.scripts ??= patientScripts(loaded);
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
      if (!this.scripts.hasGivenUp) this.unfinished.delete(of);
    } catch (error) {
      if (!wasStopped(error)) this.unfinished.delete(of);
      else {
        this.slow.add(of);
        void this.finish();
      }
      return error;
    }
  }

  /** A field was left. */
  readonly leave = (): void => {
    this.scripts?.forgive();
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
