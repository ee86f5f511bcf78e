/** The queue of what business modules load before the main list appears. */
import { CTaskQueue } from "../core/task-queue.ts";

const queue = new CTaskQueue();
export const startUpQueue = (): CTaskQueue => queue;

interface Turn {
  queue: CTaskQueue;
}
let current: Turn | undefined;
/** The task that is calling right now. */
let calling: Turn | undefined;

/**
 * The step to the next task, for `BatchRetriveList` and the like: a task of others may do nothing but call one of them,
 * and counts on it to move the queue on. Called by anybody else, they get a step that does nothing.
 */
export function nextTask(): () => void {
  const turn = calling;
  return () => {
    if (turn && turn === current) turn.queue.GoNext();
  };
}

/** An asynchronous task that fails before it has moved the queue on would stop it for ever. Tasks may add others. */
function moveOnAfterFailures(tasks: CTaskQueue, report: (error: unknown) => void): void {
  type Entry = (typeof tasks.m_queTasks)[number];
  const watched = (entry: Entry): Entry => ({
    ...entry,
    task(this: unknown, queue: CTaskQueue, args: never) {
      const [turn, caller] = [{ queue }, calling];
      current = turn;
      calling = turn;
      let outcome: unknown;
      try {
        outcome = entry.task.call(this, queue, args);
      } finally {
        calling = caller;
      }
      if (!(outcome instanceof Promise)) return;
      outcome.catch((error) => {
        report(error);
        if (current === turn) queue.GoNext();
      });
    },
  });
  const goNext = tasks.GoNext;
  tasks.GoNext = () => {
    const [next] = tasks.m_queTasks;
    if (next) tasks.m_queTasks[0] = watched(next);
    goNext.call(tasks);
  };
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
