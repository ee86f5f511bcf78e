/*
 * Checks that the start-up queue keeps going, one task at a time, when tasks fail or never call
 * `GoNext` themselves. The first test uses a queue of its own, the second the shared one, because
 * `asStartUpTask` acts on that queue alone.
 */
import { expect, it } from "vitest";
import { pause } from "../core/pause.ts";
import { CTaskQueue } from "../core/task-queue.ts";
import { asStartUpTask, getStartUpQueue, runQueue } from "./start-up.ts";

it("failures of tasks are reported, and the other tasks run once, one after the other", async () => {
  const [ran, reported]: [string[], unknown[]] = [[], []];
  const tasks = new CTaskQueue();
  let running = 0;
  const good = (name: string) =>
    tasks.AppendTask(async (queue) => {
      // A task that starts during another's pause gets a different name in the list, so an overlap
      // fails the comparison.
      ran.push(running === 0 ? name : `${name} beside another`);
      running += 1;
      await pause(2);
      running -= 1;
      queue.GoNext();
    });
  // Each key is also the text that its task throws, so the reported errors must equal the keys in
  // order.
  const bad: Record<string, (queue: CTaskQueue) => unknown> = {
    "at once": () => {
      throw "at once";
    },
    later: async () => {
      await Promise.resolve();
      throw "later";
    },
    "after it moved on": (queue) => {
      // The next task is already running when this one throws, so the error is reported without a
      // second `GoNext`.
      queue.GoNext();
      throw "after it moved on";
    },
    "later, after it moved on": async (queue) => {
      queue.GoNext();
      throw "later, after it moved on";
    },
    "by ending the queue": (queue) => queue.ThrowError("by ending the queue"),
  };
  for (const [name, task] of Object.entries(bad)) {
    tasks.AppendTask(task);
    // Two tasks follow each failure, so that a surplus `GoNext` would start the second beside the
    // first.
    good(`after ${name}`);
    good(`last after ${name}`);
  }
  await runQueue(tasks, (error) => reported.push(error));
  expect(reported).toEqual(Object.keys(bad));
  expect(ran).toEqual(reported.flatMap((name) => [`after ${name}`, `last after ${name}`]));
});

it("a third-party task that only loads tables starts the next task when they are loaded, and only once", async () => {
  const ran: string[] = [];
  const load = asStartUpTask(async (name: string) => {
    await Promise.resolve();
    ran.push(name);
  });
  const tasks = getStartUpQueue();
  tasks.AppendTask(() => void load("theirs"));
  // The load that finishes first starts the next task; the other then finds a different task
  // running and leaves the queue alone.
  tasks.AppendTask(() => void Promise.all([load("two"), load("at once")]));
  tasks.AppendTask(async (queue) => {
    await Promise.resolve();
    // The added task runs before those already waiting, and it is wrapped too because wrapping
    // happens at the start of each task.
    queue.PrependTask(() => void load("added late"));
    queue.GoNext();
  });
  tasks.AppendTask(() => void setTimeout(() => load("begun late")));
  tasks.AppendTask((queue) => {
    ran.push("next");
    setTimeout(() => queue.GoNext());
  });
  tasks.AppendTask((queue) => {
    ran.push("last");
    queue.GoNext();
  });
  // calls outside of a start-up task don't start the next task
  await load("early");
  await runQueue(tasks, () => {});
  // The queue has finished, so the load below doesn't start this task, and "for later" is absent
  // from the result.
  tasks.AppendTask(() => void ran.push("for later"));
  await load("afterwards");
  expect(ran).toEqual(["early", "theirs", "two", "at once", "added late", "begun late", "next", "last", "afterwards"]);
});
