import { beforeEach, expect, it } from "vitest";
import { setModels } from "../src/app/models.ts";
import type { CConfig } from "../src/core/config.ts";
import { userCutPoint } from "../src/messaging/records.ts";
import { CModelMgr } from "../src/model/model-mgr.ts";
import { exchange } from "../src/net/exchange.ts";
import messagesArea from "./areas/messages-area.ts";
import { answerInProcess, type InProcess } from "./in-process.ts";
import { type ValueTree, values } from "./trees.ts";

const [employee, manager, hr, admin, stranger] = [1, 2, 3, 4, 60];
let server: InProcess;
let group: string;

async function ask(userId: number, call: string, given: ValueTree): Promise<CConfig | string> {
  server.userId = userId;
  const [method, name] = call.split(" ");
  const url = `/KVB/GEN/IM/${name}`;
  const answer = await exchange({ method, url, cfgSendData: values(given), bShowLoadMask: false });
  return answer.bOk ? answer.cfgResult : answer.stErrId;
}

beforeEach(async () => {
  server = answerInProcess([messagesArea]);
  setModels(new CModelMgr());
  const list = (await ask(employee, "POST GetConJs", { Offset: 0, Limit: 50 })) as CConfig;
  const ids = list.ObtainSubkey("Content").GetAllSubkeys(false);
  const all = ids.map((name) => list.ReadQWord(`Content\\${name}`, "ID"));
  group = all.find((id) => BigInt(id) >= userCutPoint)!;
});

const page = { Offset: 0, Limit: 5 };
it.each<[what: string, who: number, call: string, given: () => ValueTree, isAllowed: boolean]>([
  ["auditing", employee, "POST GetConJs", () => ({ ...page, AsUID: hr }), false],
  ["auditing with the right", admin, "POST GetConJs", () => ({ ...page, AsUID: hr }), true],
  [
    "writing into a group of others",
    stranger,
    "POST SendTxt",
    () => ({ To: BigInt(group), Body: "x", Token: "" }),
    false,
  ],
  ["reading it", stranger, "POST GetMsgs", () => ({ ConJ: BigInt(group), Limit: 5 }), false],
  ["removing somebody", employee, "PUT RemoveMembers", () => ({ GID: BigInt(group), Members: "3" }), false],
  ["removing somebody as the leader", manager, "PUT RemoveMembers", () => ({ GID: BigInt(group), Members: "3" }), true],
  ["leaving", employee, "PUT RemoveMembers", () => ({ GID: BigInt(group), Members: "1" }), true],
  ["leaving as the leader", manager, "PUT RemoveMembers", () => ({ GID: BigInt(group), Members: "2" }), false],
  ["naming a leader", employee, "PUT ChangeLeader", () => ({ GID: BigInt(group), ID: 1 }), false],
  ["adding somebody", employee, "PUT AddMembers", () => ({ GID: BigInt(group), Members: "60" }), true],
])("%s", async (_, who, call, given, isAllowed) => {
  expect(typeof (await ask(who, call, given()))).toBe(isAllowed ? "object" : "string");
});

it("one token makes one message", async () => {
  const text = { To: BigInt(hr), Body: "once", Token: "t1" };
  const [first, again] = [await ask(employee, "POST SendTxt", text), await ask(employee, "POST SendTxt", text)];
  expect((again as CConfig).SaveIni()).toBe((first as CConfig).SaveIni());
});
