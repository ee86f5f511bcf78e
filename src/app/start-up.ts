/** The queue of what business modules load before the main list appears. */
import { CTaskQueue } from "../core/task-queue.ts";

const queue = new CTaskQueue();
export const startUpQueue = (): CTaskQueue => queue;

/** An asynchronous task that fails before it has moved the queue on would stop it for ever. */
function moveOnAfterFailures(tasks: CTaskQueue, report: (error: unknown) => void): void {
  let current: unknown;
  tasks.m_queTasks = tasks.m_queTasks.map((entry) => ({
    ...entry,
    task(this: unknown, queue: CTaskQueue, args: never) {
      current = entry;
      const outcome = entry.task.call(this, queue, args);
      if (!(outcome instanceof Promise)) return;
      outcome.catch((error) => {
        report(error);
        if (current === entry) queue.GoNext();
      });
    },
  }));
}

/** Runs all tasks; one that throws is reported and the others still run. */
export function runQueue(tasks: CTaskQueue, report: (error: unknown) => void): Promise<void> {
  moveOnAfterFailures(tasks, report);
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
