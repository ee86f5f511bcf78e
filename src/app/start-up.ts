/** Tasks that business modules run before the main list is shown. */
import { CTaskQueue } from "../core/task-queue.ts";

const startUpTasks = new CTaskQueue();
export const getStartUpQueue = (): CTaskQueue => startUpTasks;

/** The task that each queue has started last. */
const runningTaskByQueue = new WeakMap<CTaskQueue, object>();

/**
 * Wraps functions such as `BatchRetriveList`, which have no callback. Third-party start-up tasks may only call one of
 * them, and expect it to start the next task. The wrapper does this, unless the task has already done it.
 */
export function asStartUpTask<A extends unknown[], T>(work: (...args: A) => Promise<T>): (...args: A) => Promise<T> {
  return async (...args) => {
    const runningStartUpTask = runningTaskByQueue.get(startUpTasks);
    try {
      return await work(...args);
    } finally {
      if (runningStartUpTask && runningStartUpTask === runningTaskByQueue.get(startUpTasks)) startUpTasks.GoNext();
    }
  };
}

/**
 * Starts the next task if a task has failed before it could do so. Tasks are wrapped when they start, because a task
 * can add others.
 */
function continueAfterFailures(tasks: CTaskQueue, report: (error: unknown) => void): void {
  type TaskEntry = (typeof tasks.m_queTasks)[number];
  const makeFailureSafeTask = (entry: TaskEntry): TaskEntry => ({
    ...entry,
    async task(this: unknown, queue: CTaskQueue, args: never) {
      const taskToken = {}; // identifies this run of the task
      runningTaskByQueue.set(queue, taskToken);
      try {
        await entry.task.call(this, queue, args);
      } catch (error) {
        report(error);
        if (runningTaskByQueue.get(queue) === taskToken) queue.GoNext();
      }
    },
  });
  const originalGoNext = tasks.GoNext;
  tasks.GoNext = () => {
    const [nextTask] = tasks.m_queTasks;
    if (nextTask) tasks.m_queTasks[0] = makeFailureSafeTask(nextTask);
    else runningTaskByQueue.delete(tasks);
    originalGoNext.call(tasks);
  };
}

/** Runs all tasks. Exceptions are reported and don't stop the other tasks. */
export function runQueue(tasks: CTaskQueue, report: (error: unknown) => void): Promise<void> {
  continueAfterFailures(tasks, report);
  return new Promise((resolve) => {
    const runTasks = (remainingTasks = tasks.m_queTasks): void => {
      tasks.m_queTasks = remainingTasks;
      tasks.SetFinallyCallback((_queue, _args, error) => {
        if (error === undefined) {
          resolve();
          return;
        }
        // `ThrowError` of a task would end the queue, so continue with the remaining tasks
        report(error);
        queueMicrotask(() => runTasks(remainingTasks));
      });
      tasks.GoNext();
    };
    runTasks();
  });
}
