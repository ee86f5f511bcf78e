import { expect, it } from "vitest";
import { CTaskQueue } from "../core/task-queue.ts";
import { runQueue } from "./start-up.ts";

it("tasks that fail, at once or later, are reported, and each of the others runs once", async () => {
  const [ran, reported]: [string[], unknown[]] = [[], []];
  const tasks = new CTaskQueue();
  const good = (name: string) =>
    tasks.AppendTask((queue) => {
      ran.push(name);
      queue.GoNext();
    });
  good("first");
  tasks.AppendTask(() => {
    throw "at once";
  });
  good("second");
  tasks.AppendTask(async () => {
    await Promise.resolve();
    throw "later";
  });
  good("third");
  tasks.AppendTask(async (queue) => {
    queue.GoNext();
    throw "after it moved on";
  });
  good("last");
  await runQueue(tasks, (error) => reported.push(error));
  await Promise.resolve();
  expect([ran, reported]).toEqual([
    ["first", "second", "third", "last"],
    ["at once", "later", "after it moved on"],
  ]);
});
