/** `args` is the value that was added together with the task. Only the finally callback gets `error`. */
export type QueueTask<A = unknown> = {
  // declared as a method, because TypeScript checks a method's parameters less strictly: a task may need a subclass of
  // the queue
  run(this: unknown, queue: CTaskQueue, args: A, error?: unknown): unknown;
}["run"];

interface TaskEntry {
  task: QueueTask<never>;
  scope?: unknown;
  args?: unknown;
}

function runTask(entry: TaskEntry, queue: CTaskQueue, error?: unknown): void {
  (entry.task as QueueTask).call(entry.scope, queue, entry.args, error);
}

/** Runs asynchronous tasks one after the other; each task calls `GoNext` when it is done. */
export class CTaskQueue {
  m_queTasks: TaskEntry[] = []; // the tasks that still have to run
  m_fnDone: TaskEntry | null = null; // runs after the last task
  m_tblVars: Record<string, unknown> = {}; // values that the tasks share, by name

  constructor(task?: QueueTask<never>, scope?: unknown, args?: unknown) {
    if (task) this.AppendTask(task, scope, args);
  }

  AppendTask(task: QueueTask<never>, scope?: unknown, args?: unknown): void {
    this.m_queTasks.push({ task, scope, args });
  }

  PrependTask(task: QueueTask<never>, scope?: unknown, args?: unknown): void {
    this.m_queTasks.unshift({ task, scope, args });
  }

  BatchAppendTasks(entries?: readonly TaskEntry[]): void {
    this.m_queTasks.push(...(entries ?? []));
  }

  BatchPrependTasks(entries?: readonly TaskEntry[]): void {
    this.m_queTasks.unshift(...(entries ?? []));
  }

  SetFinallyCallback(task?: QueueTask<never> | null, scope?: unknown, args?: unknown): void {
    this.m_fnDone = task ? { task, scope, args } : null;
  }

  GoNext(): void {
    const nextTask = this.m_queTasks.shift();
    if (!nextTask) {
      this.finish();
      return;
    }
    try {
      runTask(nextTask, this);
    } catch (error) {
      if (!this.m_fnDone) throw error;
      this.finish(error);
    }
  }

  /** Ends the queue. The finally callback gets the error, and can still read the variables. */
  ThrowError(error: unknown): void {
    if (!this.m_fnDone) throw error;
    try {
      this.finish(error);
    } finally {
      this.Clear();
    }
  }

  SetVar(name: string, value?: unknown): void {
    if (value === undefined) delete this.m_tblVars[name];
    else this.m_tblVars[name] = value;
  }

  GetVar<T = unknown>(name: string, defaultValue?: T): T | null {
    return (this.IsVarExist(name) ? this.m_tblVars[name] : (defaultValue ?? null)) as T | null;
  }

  IsVarExist(name: string): boolean {
    return Object.hasOwn(this.m_tblVars, name);
  }

  Clear(): void {
    this.m_queTasks = [];
    this.m_tblVars = {};
    this.m_fnDone = null;
  }

  private finish(error?: unknown): void {
    const finallyTask = this.m_fnDone;
    this.m_fnDone = null;
    if (finallyTask) runTask(finallyTask, this, error);
  }
}
