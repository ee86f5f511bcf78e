// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from "vitest";
import {
  employee,
  hr,
  type MessagingTestClient,
  manager,
  startMessagingClient,
} from "../../../server/for-tests/in-process-messages.ts";
import { models } from "../../app/models.ts";
import { addThirdPartyManagerMethods, StartRecording } from "./queue-steps.ts";
import { RequestQueue } from "./task-queue.ts";

/** The manager with the methods that only third-party code uses. */
type Manager = MessagingTestClient["messageMgr"] & {
  AppendTask(task: () => void): void;
} & Record<"Create" | "Rename", (queue: RequestQueue, given: object) => void>;

let client: MessagingTestClient;
let messages: Manager;
beforeEach(async () => {
  // Extends the prototypes, from which the client's manager inherits AppendTask, Create and
  // Rename.
  addThirdPartyManagerMethods();
  client = await startMessagingClient();
  messages = client.messageMgr as Manager;
});

/**
 * Runs one step on a fresh queue and resolves with that queue once the step has called GoNext, so
 * that a test can read the variables that the step stored.
 */
const outcomeOf = (begin: (queue: RequestQueue) => unknown): Promise<RequestQueue> =>
  new Promise((done) => begin(new RequestQueue(done as never)));

it("requests of the message manager are sent one after the other", async () => {
  const order: string[] = [];
  for (const text of ["one", "two"]) {
    // The task returns nothing. AppendTask learns of the request only through the Ajax function
    // that it puts in place while the task runs, so SendTxt must be called before the task
    // returns.
    messages.AppendTask(() => {
      order.push(`send ${text}`);
      void messages.SendTxt({ nFrom: employee, stConJId: manager, stMsg: text }, () => order.push(`received ${text}`));
    });
  }
  // An empty request, queued last, resolves after both tasks are over.
  await messages.enqueueRequest(async () => {});
  expect(order).toEqual(["send one", "received one", "send two", "received two"]);
});

it("an exception in a task of the message manager is reported, and the next task still runs", async () => {
  // The listener must exist before the task is queued: AppendTask drops the promise of
  // enqueueRequest, so the thrown value surfaces only as an unhandled rejection.
  const reported = new Promise((resolve) => process.once("unhandledRejection", resolve));
  const next = vi.fn();
  messages.AppendTask(() => {
    throw "broken";
  });
  messages.AppendTask(next);
  expect(await reported).toBe("broken");
  await messages.enqueueRequest(async () => {});
  expect(next).toHaveBeenCalledOnce();
});

it("a group is created and named, and a refusal gives its reason", async () => {
  const created = await outcomeOf((queue) => messages.Create(queue, { stMembers: [employee, manager, hr].join(",") }));
  const stGID = String(created.GetVar("stGID"));
  // Registers the conversation under the id that Rename later passes to UpdateConJInfo.
  messages.AddConJ({ stConJId: stGID });
  const rename = (queue: RequestQueue) => messages.Rename(queue, { stGID, stName: "Moving" });
  expect((await outcomeOf(rename)).IsAjaxOk()).toBe(true);
  expect(client.panel.GetConJName(stGID)).toBe("Moving");
  // Takes the step into its failure branch, which stores the error and still calls GoNext. Without
  // that call, `outcomeOf` would never resolve.
  client.server.refusedCalls.add("PUT /KVB/GEN/IM/Rename");
  const refused = await outcomeOf(rename);
  expect([refused.IsAjaxOk(), refused.GetVar("stErrorId")]).toEqual([false, expect.stringContaining("err.")]);
});

it("an option that a user hasn't set, or whose user doesn't exist, is read as an empty text", async () => {
  const users = models().GetUserMgr() as unknown as { GetUserFendOptValue(queue: RequestQueue, option: object): void };
  const option = { stKey: "CUST", stName: "GeoPos Tracking" };
  const ask = (nUserId: number) => outcomeOf((queue) => users.GetUserFendOptValue(queue, { ...option, nUserId }));
  // The employee lacks the option, and 9999 is no user. After a failed load the step reads from an
  // empty CConfig, and a missing value becomes "".
  const found = await Promise.all([employee, 9999].map(ask));
  expect(found.map((queue) => queue.GetVar("mixValue"))).toEqual(["", ""]);
});

it("a recording that can't start doesn't stop its queue", async () => {
  const queue = new RequestQueue();
  const next = vi.fn();
  queue.AppendTask(next);
  // Without a clip, StartRecording stores false and still calls GoNext, which runs the waiting
  // task once.
  await StartRecording(queue);
  expect([next.mock.calls.length, queue.GetVar("bIsRecordingOk")]).toEqual([1, false]);
});
