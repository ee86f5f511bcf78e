import { expect, it } from "vitest";
import { CTaskQueue } from "../core/task-queue.ts";
import { nextTask, runQueue } from "./start-up.ts";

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

it("a task of others waits for what it has begun, and that moves the queue on once", async () => {
  const ran: string[] = [];
  const load = async (name: string) => {
    const goOn = nextTask();
    await Promise.resolve();
    ran.push(name);
    goOn();
    goOn();
  };
  const tasks = new CTaskQueue();
  tasks.AppendTask(() => void load("theirs"));
  tasks.AppendTask(async (queue) => {
    await Promise.resolve();
    queue.PrependTask(() => void load("added late"));
    queue.GoNext();
  });
  tasks.AppendTask((queue) => {
    ran.push("next");
    setTimeout(() => queue.GoNext());
  });
  tasks.AppendTask((queue) => {
    ran.push("last");
    queue.GoNext();
  });
  // whoever calls it at another time moves nothing
  await load("early");
  await runQueue(tasks, () => {});
  expect(ran).toEqual(["early", "theirs", "added late", "next", "last"]);
});
