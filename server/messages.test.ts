/*
 * Tests the messaging calls against a practice server in the same process: who may read, write and
 * change a group, and that repeated calls have no second effect. Before each test a new server
 * starts and a group is looked up among the employee's conversations. The tests then send calls
 * through `ask`, which switches the user and returns a tree on success or an error id on failure.
 * The last tests also look at the server's event counter and message store.
 */
import { beforeEach, expect, it } from "vitest";
import { setModels } from "../src/app/models.ts";
import type { CConfig } from "../src/core/config.ts";
import { firstGroupId } from "../src/messaging/records.ts";
import { CModelMgr } from "../src/model/model-mgr.ts";
import { callServer } from "../src/net/exchange.ts";
import { type InProcessServer, startInProcessServer } from "./for-tests/in-process.ts";
import { requestStoreOf } from "./requests.ts";
import { messageStoreOf } from "./routes/messages.ts";
import createMessageRoutes from "./routes/messages-routes.ts";
import createWorkflowRoutes from "./routes/workflow-routes.ts";
import { makeTree, type ValueTree } from "./trees.ts";

/**
 * Ids of people in the practice company. The manager leads the group, the employee and hr are
 * members, and the stranger is outside it until somebody adds 60.
 */
const [employee, manager, hr, admin, stranger] = [1, 2, 3, 4, 60];
let server: InProcessServer;
let group: string;

/**
 * `call` holds the HTTP method and the name of the call: "PUT Rename" becomes a PUT to
 * /KVB/GEN/IM/Rename. The type of the result tells the outcome: an object is a success, a string
 * an error id.
 */
async function ask(userId: number, call: string, given: ValueTree): Promise<CConfig | string> {
  server.userId = userId;
  const [method, name] = call.split(" ");
  const url = `/KVB/GEN/IM/${name}`;
  const result = await callServer({ method, url, cfgSendData: makeTree(given), bShowLoadMask: false });
  return result.bOk ? result.cfgResult : result.stErrId;
}

beforeEach(async () => {
  // The tests change the group's members and leader, so each one needs a new company.
  server = startInProcessServer([createMessageRoutes]);
  setModels(new CModelMgr());
  const list = (await ask(employee, "POST GetConJs", { Offset: 0, Limit: 50 })) as CConfig;
  const ids = list.ObtainSubkey("Content").listSubkeyNames(false);
  const all = ids.map((name) => list.ReadQWord(`Content\\${name}`, "ID"));
  // Ids are texts, and as texts "9" would come after "10"; hence the comparison as BigInt. Ids
  // from `firstGroupId` on belong to groups, smaller ones to people.
  group = all.find((id) => BigInt(id) >= firstGroupId)!;
});

const page = { Offset: 0, Limit: 5 };
// `given` is a function because the table is built before `beforeEach` has set `group`.
it.each<[what: string, who: number, call: string, given: () => ValueTree, isAllowed: boolean]>([
  ["reading somebody else's conversations", employee, "POST GetConJs", () => ({ ...page, AsUID: hr }), false],
  ["reading them with the permission to audit", admin, "POST GetConJs", () => ({ ...page, AsUID: hr }), true],
  [
    "writing to a group as a stranger",
    stranger,
    "POST SendTxt",
    () => ({ To: BigInt(group), Body: "x", Token: "" }),
    false,
  ],
  [
    "reading a group's messages as a stranger",
    stranger,
    "POST GetMsgs",
    () => ({ ConJ: BigInt(group), Limit: 5 }),
    false,
  ],
  ["removing a member", employee, "PUT RemoveMembers", () => ({ GID: BigInt(group), Members: "3" }), false],
  ["removing a member as the leader", manager, "PUT RemoveMembers", () => ({ GID: BigInt(group), Members: "3" }), true],
  ["leaving a group", employee, "PUT RemoveMembers", () => ({ GID: BigInt(group), Members: "1" }), true],
  ["leaving a group as its leader", manager, "PUT RemoveMembers", () => ({ GID: BigInt(group), Members: "2" }), false],
  ["changing the leader", employee, "PUT ChangeLeader", () => ({ GID: BigInt(group), ID: 1 }), false],
  ["adding a member", employee, "PUT AddMembers", () => ({ GID: BigInt(group), Members: "60" }), true],
])("%s", async (_, who, call, given, isAllowed) => {
  expect(typeof (await ask(who, call, given()))).toBe(isAllowed ? "object" : "string");
});

it("a repeated change to a group does nothing and sends no events", async () => {
  // The order matters: 60 must be a member before the removal, and the manager removes people
  // while still the leader, before handing the group over to hr.
  const changes: [who: number, call: string, given: ValueTree][] = [
    [manager, "PUT AddMembers", { GID: BigInt(group), Members: "60" }],
    [manager, "PUT RemoveMembers", { GID: BigInt(group), Members: "60" }],
    [manager, "PUT Rename", { GID: BigInt(group), Name: "New" }],
    [manager, "PUT ChangeLeader", { GID: BigInt(group), ID: hr }],
    [employee, "PUT RemoveMembers", { GID: BigInt(group), Members: "1" }],
  ];
  for (const [who, call, given] of changes) {
    expect(typeof (await ask(who, call, given)), call).toBe("object");
    // Taken between the two calls: the first may send events, but the repetition must succeed
    // without raising the number.
    const { latestNumber } = server.events;
    expect(typeof (await ask(who, call, given)), call).toBe("object");
    expect(server.events.latestNumber, call).toBe(latestNumber);
  }
});

it("participants of a request's discussion get one message about a new post", async () => {
  // Replaces the server from `beforeEach`, because this test also needs the workflow routes.
  server = startInProcessServer([createMessageRoutes, createWorkflowRoutes]);
  const { people } = server.company;
  const [request] = requestStoreOf(server.company).listRequests(people.get(manager)!, { nExportFor: 1 });
  server.userId = manager;
  const cfgSendData = makeTree({ WfID: BigInt(request!.id), Content: "Why?", Token: "t1" });
  const post = { method: "POST", url: "/KVB/GEN/WFE/DIZ/PostMsg", cfgSendData, bShowLoadMask: false };
  // Both rounds send the same post with the same token, as after a lost response.
  for (const _ of [1, 2]) expect((await callServer(post)).bOk).toBe(true);
  // Reads the applicant's side of the conversation with the manager, who wrote the post.
  const messages = messageStoreOf(server.company).listMessages(request!.applicant.id, String(manager));
  // `stSent` is in microseconds, so dividing by 1000 makes it comparable with `Date.now()`. The
  // limit of one minute keeps older notifications out of the count.
  const notifications = messages.filter(
    ({ stType, stSent }) => stType === "WF/Diz" && Number(stSent) / 1000 > Date.now() - 60_000,
  );
  // Comparing the whole list checks two things at once: there is exactly one notification, and it
  // names the request's scheme.
  expect(notifications.map(({ cfgArgs }) => cfgArgs.ReadDWord("", "WfScheme"))).toEqual([request!.scheme.id]);
});

it("a text that is sent twice with the same token makes one message", async () => {
  const text = { To: BigInt(hr), Body: "once", Token: "t1" };
  // The second call starts only after the first is answered. Equal replies show that the
  // repetition got the first message back.
  const [first, again] = [await ask(employee, "POST SendTxt", text), await ask(employee, "POST SendTxt", text)];
  expect((again as CConfig).toIni()).toBe((first as CConfig).toIni());
});
