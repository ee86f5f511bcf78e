import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { setModels } from "../app/models.ts";
import { type Box, screens } from "../app/screens.ts";
import { CConfig } from "../core/config.ts";
import { noReply, type Reply, type Request, setTransport } from "../net/transport.ts";
import { begunReplies, bringBackReplies } from "./begun-replies.ts";
import { CDiscuss, CDiscussMgr } from "./discuss.ts";
import { CDiscussEditor, type DizArguments } from "./discuss-editor.ts";

const ok: Reply = { status: 200, text: "", header: () => null };
const discussions = new CDiscussMgr();
const people: Record<number, object> = { 2: { stNumber: "007", stName: "Ann" } };

let requests: Request[] = [];
let answer: (reply: Reply) => void = () => {};
let boxes: Box[] = [];
beforeEach(() => {
  [requests, boxes] = [[], []];
  setTransport((request) => {
    requests.push(request);
    return new Promise((resolve) => {
      answer = resolve;
    });
  });
  vi.spyOn(screens, "showBox").mockImplementation((box) => boxes.push(box));
  setModels({
    GetDiscussMgr: () => discussions,
    GetAppMgr: () => ({ GetLoginUserId: () => 1 }),
    GetUserMgr: () => ({ GetUserNameById: () => "Kim", GetUserEntityById: (id: number) => people[id] }),
  } as never);
});
afterEach(() => {
  setTransport(null);
  setModels(null);
  vi.restoreAllMocks();
});

function record(id: string): DizArguments {
  const writeKey = (tree: CConfig) => tree.WriteQWord("", "WfID", id);
  const tree = new CConfig();
  tree.WriteString(`Pending\\1${id}`, "Name", "plan.png");
  tree.WriteString(`Pending\\1${id}`, "Type", "image/png");
  return {
    stUrl: "/post",
    stAddAttUrl: `/add?wf_id=${id}`,
    stDelAttUrl: "/remove",
    fnBeforePost: writeKey,
    fnBeforeDelAtt: writeKey,
    iDiz: new CDiscuss(tree),
  };
}

const uploaded = (id: string) => ({ success: true as const, result: `,ID,QWORD,${id}\r\n,Name,STRING,late.txt` });
const idsOf = (rows: readonly string[][]) => rows.map(([id]) => id);

describe("a reply", () => {
  it("takes along what was posted, and leaves what came meanwhile", async () => {
    const thread = new CDiscussEditor();
    const data = record("1");
    thread.LoadData(data);
    thread.editor.val("> done");
    const posted = thread.post();
    void thread.post();
    thread.editor.val("> done, and more");
    thread.SendFileSuccess(uploaded("99"));
    answer(ok);
    await posted;
    const sent = new CConfig();
    sent.OpenIni(requests[0]!.body as string);
    expect([requests.length, sent.ReadString("", "Attachments"), sent.ReadQWord("", "WfID")]).toEqual([1, "11", "1"]);
    expect([thread.editor.GetValue(), idsOf(thread.state.pending)]).toEqual([", and more", ["99"]]);
    const [post] = data.iDiz.gDizData;
    expect([post!.nSeq, post!.stContent, post!._stPostedBy, post!.gAtt.length]).toEqual([0, "&gt; done", "Kim", 1]);
  });

  it("belongs to its record", async () => {
    const thread = new CDiscussEditor();
    const [first, second] = [record("1"), record("2")];
    thread.LoadData(first);
    thread.editor.val("for one");
    const posted = thread.post();
    const upload = thread.state.upload;
    thread.LoadData(second);
    expect([thread.editor.GetValue(), thread.state.busy]).toEqual(["", false]);
    thread.editor.val("for one and two");
    answer(ok);
    await posted;
    upload.fnSuccessCb?.({ result: uploaded("99"), stUrl: "" });
    expect([first.iDiz.gDizData.length, idsOf(first.iDiz.gPendingAtt)]).toEqual([1, ["99"]]);
    expect([thread.state.posts.length, idsOf(thread.state.pending)]).toEqual([0, ["12"]]);
    expect(thread.editor.GetValue()).toBe("for one and two");
    // what was posted is gone, what was begun waits
    thread.LoadData(record("1"));
    expect(thread.editor.GetValue()).toBe("");
    thread.LoadData(record("2"));
    expect(thread.editor.GetValue()).toBe("for one and two");
    thread.LoadData(record("2"));
    expect(thread.editor.GetValue()).toBe("for one and two");
  });

  it("that was begun is there again on the next page, until its record has been opened", () => {
    const thread = new CDiscussEditor();
    for (const id of ["7", "8", "9"]) {
      thread.LoadData(record(id));
      thread.editor.val(`for ${id}`);
    }
    thread.LoadData(record("8"));
    thread.editor.val("");
    const kept = JSON.parse(JSON.stringify(begunReplies()));
    const texts = (ids: string[]) => {
      const next = new CDiscussEditor();
      return ids.map((id) => {
        next.LoadData(record(id));
        return next.editor.GetValue();
      });
    };
    bringBackReplies(kept);
    expect([texts(["8", "9", "7"]), texts(["7"])]).toEqual([["", "for 9", "for 7"], [""]]);
  });

  it("stays when the server does not take it, and so does an attachment", async () => {
    const thread = new CDiscussEditor();
    thread.LoadData(record("1"));
    thread.editor.val("text");
    for (const action of [thread.post(), thread.removePending("11")]) {
      answer(noReply);
      await Promise.race([action, new Promise((resolve) => setTimeout(resolve, 20))]);
    }
    expect([thread.editor.GetValue(), idsOf(thread.state.pending)]).toEqual(["text", ["11"]]);
  });

  it("that failed is tried again as the same one; a changed one and the next one are others", async () => {
    const thread = new CDiscussEditor();
    thread.LoadData({ ...record("1"), iDiz: new CDiscuss() });
    for (const [text, reply] of [
      ["a", noReply],
      ["a", noReply],
      ["ab", ok],
      ["ab", ok],
    ] as const) {
      thread.editor.val(text);
      const posted = thread.post();
      answer(reply);
      await posted;
    }
    const tokens = requests.map(({ body }) => /Token[^\r\n]*/.exec(body as string)![0]);
    expect([tokens[0] === tokens[1], new Set(tokens).size]).toEqual([true, 3]);
  });

  it("needs a text or an attachment", async () => {
    const thread = new CDiscussEditor();
    thread.LoadData({ ...record("1"), iDiz: new CDiscuss() });
    await thread.post();
    expect(requests).toEqual([]);
  });
});

it("code in one's own post is shown as it was written", async () => {
  const thread = new CDiscussEditor();
  const data = record("1");
  thread.LoadData(data);
  thread.editor.val("a<b `a<b`\n```\na<b\n```");
  const posted = thread.post();
  answer(ok);
  await posted;
  expect(data.iDiz.gDizData[0]!.stContent).toBe("a&lt;b `a<b`\n```\na<b\n```");
});

describe("mentions", () => {
  it.each([
    ["hi @", 2, "hi @[007] Ann: "],
    ["@[001] Bo: and @an", 2, "@[001] Bo: and @[007] Ann: "],
    ["hi ", 2, "hi @[007] Ann: "],
    ["@", 5, "@[] : "],
  ])("%j", (text, user, result) => {
    const thread = new CDiscussEditor({ owner: {} });
    const box = thread.editor.GetDomTxt();
    box.value = `${text}|rest`;
    box.setSelectionRange(text.length, text.length);
    thread.DizAtSomeBody(user);
    expect([box.value, box.selectionStart]).toEqual([`${result}|rest`, result.length]);
  });

  it("are offered after an @, where people can be chosen", () => {
    const asks = (owner: unknown, text: string, key: string) => {
      const thread = new CDiscussEditor({ owner });
      thread.editor.val(text);
      thread.editor.GetDomTxt().setSelectionRange(text.length, text.length);
      return thread.CheckIsNeedPopAtTa(key);
    };
    expect([asks({}, "a@", "@"), asks({}, "a@", "Backspace"), asks({}, "a", "a"), asks(undefined, "@", "@")]).toEqual([
      true,
      false,
      false,
      false,
    ]);
  });
});
