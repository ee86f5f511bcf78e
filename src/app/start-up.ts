/** The queue of what business modules load before the main list appears. */
import { CTaskQueue } from "../core/task-queue.ts";

const queue = new CTaskQueue();
export const startUpQueue = (): CTaskQueue => queue;

/** Runs all tasks; one that throws is reported and the others still run. */
export function runQueue(tasks: CTaskQueue, report: (error: unknown) => void): Promise<void> {
  return new Promise((resolve) => {
    const goOn = (): void => {
      tasks.SetFinallyCallback((_queue, _args, error) => {
        if (error === undefined) {
          resolve();
          return;
        }
        report(error);
        goOn();
      });
      tasks.GoNext();
    };
    goOn();
  });
}
