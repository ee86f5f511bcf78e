/** The queue of what business modules load before the main list appears. */
import { CTaskQueue } from "../core/task-queue.ts";

const queue = new CTaskQueue();
export const startUpQueue = (): CTaskQueue => queue;

/** The task that each queue has begun last. */
const begun = new WeakMap<CTaskQueue, object>();

/**
 * For `BatchRetriveList` and the like, which call nobody back: a start-up task of others may do nothing but call one of
 * them, and counts on it to move the queue on. When that task has gone on by itself, or nobody's runs, it moves nothing.
 */
export function asStartUpTask<A extends unknown[], T>(work: (...given: A) => Promise<T>): (...given: A) => Promise<T> {
  return async (...given) => {
    const task = begun.get(queue);
    try {
      return await work(...given);
    } finally {
      if (task && task === begun.get(queue)) queue.GoNext();
    }
  };
}

/** A task that fails before it has moved the queue on would stop it for ever. Tasks may add others. */
function moveOnAfterFailures(tasks: CTaskQueue, report: (error: unknown) => void): void {
  type Entry = (typeof tasks.m_queTasks)[number];
  const watched = (entry: Entry): Entry => ({
    ...entry,
    async task(this: unknown, queue: CTaskQueue, args: never) {
      const own = {};
      begun.set(queue, own);
      try {
        await entry.task.call(this, queue, args);
      } catch (error) {
        report(error);
        if (begun.get(queue) === own) queue.GoNext();
      }
    },
  });
  const goNext = tasks.GoNext;
  tasks.GoNext = () => {
    const [next] = tasks.m_queTasks;
    if (next) tasks.m_queTasks[0] = watched(next);
    else begun.delete(tasks);
    goNext.call(tasks);
  };
}

/** Runs all tasks; one that throws is reported and the others still run. */
export function runQueue(tasks: CTaskQueue, report: (error: unknown) => void): Promise<void> {
  moveOnAfterFailures(tasks, report);
  return new Promise((resolve) => {
    const goOn = (left = tasks.m_queTasks): void => {
      tasks.m_queTasks = left;
      tasks.SetFinallyCallback((_queue, _args, error) => {
        if (error === undefined) {
          resolve();
          return;
        }
        // a task that ends the queue ends only itself
        report(error);
        queueMicrotask(() => goOn(left));
      });
      tasks.GoNext();
    };
    goOn();
  });
}
