/*
 * Tests CDiscussEditor: posting comments with their files, keeping unsent text per record, and
 * inserting mentions. The fake transport records each request and leaves it open until the test
 * calls `respond`, so a test can type, upload or change the record while a post is in flight. What
 * is typed or posted for a record is shared by all views of that record and outlives a single
 * editor. The records therefore get new ids in each test, and a fresh record() with the same id
 * stands for reading that record again.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { setModels } from "../app/models.ts";
import { type BoxContent, pageUi } from "../app/page-ui.ts";
import { collectUnsavedInput } from "../app/unsaved-input.ts";
import { CConfig } from "../core/config.ts";
import { networkErrorReply, type Reply, type ServerRequest, setTransport } from "../net/transport.ts";
import { CDiscuss, CDiscussMgr } from "./discuss.ts";
import { CDiscussEditor, type RecordDiscussion } from "./discuss-editor.ts";

const ok: Reply = { status: 200, text: "", header: () => null };
const discussions = new CDiscussMgr();
/**
 * The one person who can be mentioned. Any other id, such as 5 below, is unknown.
 */
const people: Record<number, object> = { 2: { stNumber: "007", stName: "Ann" } };

const parts = {
  GetDiscussMgr: () => discussions,
  getLoggedInUserMgr: () => ({ GetLoginUserId: () => 1 }),
  GetUserMgr: () => ({ GetUserNameById: () => "Kim", GetUserEntityById: (id: number) => people[id] }),
};

let requests: ServerRequest[] = [];
/**
 * Answers the latest request only. A test that has two requests open can't answer the earlier one
 * with it.
 */
let respond: (reply: Reply) => void = () => {};
let boxes: BoxContent[] = [];
/** Makes the record ids of each test unique, because threads outlive the tests. */
let run = 100;
beforeEach(() => {
  // The number is joined with the id as text: run 101 and id "1" give the record "1011".
  run += 1;
  [requests, boxes] = [[], []];
  setTransport((request) => {
    requests.push(request);
    // `respond` is replaced as soon as the transport is called. Tests call it right after
    // postComment() without waiting, so the request has to be sent before postComment first awaits
    // anything.
    return new Promise((resolve) => {
      respond = resolve;
    });
  });
  vi.spyOn(pageUi, "showBox").mockImplementation((box) => boxes.push(box));
  setModels(parts as never);
});
afterEach(() => {
  setTransport(null);
  setModels(null);
  vi.restoreAllMocks();
});

/**
 * Builds a record as if just read from the server. It has one pending file whose id is "1"
 * followed by the record's id, so record "1" has file "11" and record "2" has file "12".
 */
function record(id: string): RecordDiscussion {
  // Writes the id that tells the server, and here the tests, which record a request belongs to.
  const writeKey = (tree: CConfig) => tree.WriteQWord("", "WfID", run + id);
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

/**
 * The reply to a finished upload: a row with the id and name of the new file.
 */
const uploaded = (id: string) => ({ success: true as const, result: `,ID,QWORD,${id}\r\n,Name,STRING,late.txt` });
const idsOf = (rows: readonly string[][]) => rows.map(([id]) => id);

describe("posting a comment", () => {
  it("keeps text and files that were added in the meantime", async () => {
    const thread = new CDiscussEditor();
    const data = record("1");
    thread.showDiscussion(data);
    thread.editor.val("> done");
    thread.editor.togglePreview();
    const posted = thread.postComment();
    // A second tap while the first post is in flight must not send anything, so one request is
    // expected below.
    void thread.postComment();
    // Text and a file that arrive after the request was sent belong to the next comment.
    thread.editor.val("> done, and more");
    thread.SendFileSuccess(uploaded("99"));
    respond(ok);
    await posted;
    // The body is parsed back to see what was really sent: file "11" only, because "99" was
    // uploaded later.
    const sent = new CConfig();
    sent.fillFromIni(requests[0]!.body as string);
    expect([requests.length, sent.ReadString("", "Attachments"), sent.ReadQWord("", "WfID")]).toEqual([
      1,
      "11",
      `${run}1`,
    ]);
    // Only the posted text is cut from the start of the box: "> done, and more" without "> done"
    // leaves ", and more". Likewise file "11" is gone from the pending files and "99" stays.
    expect([thread.editor.GetValue(), idsOf(thread.state.pendingFiles)]).toEqual([", and more", ["99"]]);
    expect(thread.editor.bIsPreview).toBe(false);
    const [post] = data.iDiz.gDizData;
    // The new post is put into the caller's own record. Its text is escaped for HTML, and the
    // pending file has become its attachment.
    expect([post!.nSeq, post!.stContent, post!._stPostedBy, post!.gAtt.length]).toEqual([0, "&gt; done", "Kim", 1]);
  });

  it("each record has its own comment and files", async () => {
    const thread = new CDiscussEditor();
    const [first, second] = [record("1"), record("2")];
    thread.showDiscussion(first);
    thread.editor.val("for one");
    const posted = thread.postComment();
    // Taken while the first record is shown. The upload has to stay bound to that record even if
    // it ends after the thread shows another one.
    const { upload } = thread;
    thread.showDiscussion(second);
    expect([thread.editor.GetValue(), thread.state.isPosting]).toEqual(["", false]);
    // Begins with the very text that is being posted for the first record. If the response were
    // applied to the record on view, "for one" would be cut from here.
    thread.editor.val("for one and two");
    respond(ok);
    await posted;
    upload.options.sent?.(uploaded("99"), "");
    // File "11" went with the post, so only the late upload is left in the first record.
    expect([first.iDiz.gDizData.length, idsOf(first.iDiz.gPendingAtt)]).toEqual([1, ["99"]]);
    expect([thread.state.posts.length, idsOf(thread.state.pendingFiles)]).toEqual([0, ["12"]]);
    expect(thread.editor.GetValue()).toBe("for one and two");
    // only the comment that wasn't posted is still there
    thread.showDiscussion(record("1"));
    expect(thread.editor.GetValue()).toBe("");
    thread.showDiscussion(record("2"));
    expect(thread.editor.GetValue()).toBe("for one and two");
    // Showing the same record again must not use up its unsent text.
    thread.showDiscussion(record("2"));
    expect(thread.editor.GetValue()).toBe("for one and two");
  });

  it("the next page restores unsaved comments", async () => {
    const thread = new CDiscussEditor();
    for (const id of ["7", "8", "9"]) {
      thread.showDiscussion(record(id));
      thread.editor.val(`for ${id}`);
    }
    // An emptied comment must not come back from an earlier state on the next page.
    thread.showDiscussion(record("8"));
    thread.editor.val("");
    thread.showDiscussion(record("7"));
    // This post is never answered, as if the page ended while it was in flight. Its text must be
    // kept, because nobody knows whether it arrived.
    void thread.postComment();
    // Goes through JSON, so nothing but plain data can reach the next page.
    const saved = JSON.parse(JSON.stringify(collectUnsavedInput()));
    // The modules imported from here on are new instances without the threads of the old page.
    // They need their own models, and the restored input has to be set before a record is shown.
    vi.resetModules();
    const page = await import("./discuss-editor.ts");
    (await import("../app/models.ts")).setModels(parts as never);
    (await import("../app/unsaved-input.ts")).setRestoredInput(saved);
    const next = new page.CDiscussEditor();
    const texts = ["8", "9", "7"].map((id) => {
      next.showDiscussion(record(id));
      return next.editor.GetValue();
    });
    expect(texts).toEqual(["", "for 9", "for 7"]);
    // this comment had been posted, but the page ended before the response
    const { iDiz, ...rest } = record("7");
    // The server's list now contains the text, which proves that the post arrived. Offering it
    // again would invite a duplicate.
    iDiz.gDizData = [{ ...thread.CreateDizItem("for 7", [], 0), stContent: "for 7" }];
    next.showDiscussion({ ...rest, iDiz });
    expect(next.editor.GetValue()).toBe("");
  });

  it("a comment and a file in flight are shown in a new view of the record, and sent only once", async () => {
    const firstView = new CDiscussEditor();
    firstView.showDiscussion(record("1"));
    firstView.editor.val("on its way");
    const posted = firstView.postComment();
    const { upload } = firstView;
    // another view reads the record before the responses arrive
    const secondView = new CDiscussEditor();
    // A second reading of the same record, without the post and the upload that are still under
    // way.
    secondView.showDiscussion(record("1"));
    await secondView.postComment();
    expect([requests.length, secondView.state.isPosting]).toEqual([1, true]);
    // Both answers come through the first view, but the second one has to show them as well.
    upload.options.sent?.(uploaded("99"), "");
    respond(ok);
    await posted;
    const shown = () => [
      secondView.editor.GetValue(),
      secondView.state.posts.length,
      idsOf(secondView.state.pendingFiles),
    ];
    expect(shown()).toEqual(["", 1, ["99"]]);
    // a response without the changes, and one with them
    secondView.showDiscussion(record("1"));
    // This reading still lists file "11" as pending and has no post. What is already known to have
    // succeeded must win over such an outdated answer.
    expect(shown()).toEqual(["", 1, ["99"]]);
    const { iDiz, ...rest } = record("1");
    iDiz.gPendingAtt = [["99", "late.txt", ""]];
    iDiz.gDizData = [{ ...secondView.state.posts[0]!, stContent: "on its way" }];
    secondView.showDiscussion({ ...rest, iDiz });
    // Now the server's answer contains the post and the file itself, and neither may appear twice.
    expect(shown()).toEqual(["", 1, ["99"]]);
  });

  /** A record in which the server already has this post of the user. */
  const withPost = (stContent: string) => {
    // stContent is set once more, so that the post holds exactly the given text.
    const post = { ...new CDiscussEditor().CreateDizItem(stContent, [], 0), stContent };
    return { ...record("1"), iDiz: Object.assign(new CDiscuss(), { gDizData: [post] }) };
  };

  it("shows the post only once if the record is read before the response to the post", async () => {
    const thread = new CDiscussEditor();
    thread.showDiscussion({ ...record("1"), iDiz: new CDiscuss() });
    // keyboards add a space, which the server removes
    thread.editor.val("ok ");
    const posted = thread.postComment();
    // The record is read with the post in it before the post's own response. "ok " and "ok" must
    // be recognised as the same post, or the response would add a second one.
    thread.showDiscussion(withPost("ok"));
    respond(ok);
    await posted;
    expect(thread.state.posts.length).toBe(1);
  });

  it("a second comment with the same text has a new token if the server has stored the first one", async () => {
    const thread = new CDiscussEditor();
    thread.showDiscussion({ ...record("1"), iDiz: new CDiscuss() });
    // In the first round the server has stored the post although the reply was an error. Reading
    // the record shows that, so the next "ok" is a new comment and not a retry. With the old token
    // it would look like the same post.
    for (const reply of [networkErrorReply, ok]) {
      thread.editor.val("ok");
      const posted = thread.postComment();
      respond(reply);
      await posted;
      thread.showDiscussion(withPost("ok"));
    }
    const tokens = requests.map(({ body }) => /Token[^\r\n]*/.exec(body as string)![0]);
    expect(new Set(tokens).size).toBe(2);
  });

  it("the response doesn't disturb IME input", async () => {
    const thread = new CDiscussEditor();
    thread.showDiscussion(record("1"));
    const box = thread.editor.getTextBox();
    box.value = "first";
    const posted = thread.postComment();
    thread.editor.setComposing(true);
    box.value = "first nihao";
    // The caret stands in the middle of the word that is being composed. Changing the box now
    // would break the input, so the posted "first" stays until the composition ends.
    box.setSelectionRange(8, 8);
    respond(ok);
    await posted;
    expect(box.value).toBe("first nihao");
    box.value = "first 你好 and";
    box.setSelectionRange(8, 8);
    thread.editor.setComposing(false);
    // Only now are the five characters of "first" removed, and the caret moves back by as many,
    // from 8 to 3.
    expect([box.value, box.selectionStart]).toEqual([" 你好 and", 3]);
  });

  it("text and files stay after a failure", async () => {
    const thread = new CDiscussEditor();
    thread.showDiscussion(record("1"));
    thread.editor.val("text");
    for (const action of [thread.postComment(), thread.removePendingFile("11")]) {
      respond(networkErrorReply);
      // Waits at most 20 ms for an action, so one that stays open can't hold up the test.
      await Promise.race([action, new Promise((resolve) => setTimeout(resolve, 20))]);
    }
    expect([thread.editor.GetValue(), idsOf(thread.state.pendingFiles)]).toEqual(["text", ["11"]]);
  });

  it("a retry has the same token; a changed text and the next comment have new ones", async () => {
    const thread = new CDiscussEditor();
    thread.showDiscussion({ ...record("1"), iDiz: new CDiscuss() });
    // The four requests carry three tokens. The second "a" repeats a failed post and keeps its
    // token. "ab" is a changed text, and the last "ab" follows a success, so both get new ones.
    for (const [text, reply] of [
      ["a", networkErrorReply],
      ["a", networkErrorReply],
      ["ab", ok],
      ["ab", ok],
    ] as const) {
      thread.editor.val(text);
      const posted = thread.postComment();
      respond(reply);
      await posted;
    }
    const tokens = requests.map(({ body }) => /Token[^\r\n]*/.exec(body as string)![0]);
    expect([tokens[0] === tokens[1], new Set(tokens).size]).toEqual([true, 3]);
  });

  it("also shows posts that other users have written in the meantime", async () => {
    const thread = new CDiscussEditor();
    const stored = new CDiscuss();
    const data = {
      ...record("1"),
      iDiz: new CDiscuss(),
      // The thread calls this after a successful post to read the record again.
      read: async () => ({ bOk: true, value: { iDiz: stored } }) as const,
    };
    thread.showDiscussion(data);
    // Filled only after the record was shown, so these posts can reach the thread only through the
    // new reading.
    stored.gDizData = ["quicker", "<later>"].map((stContent, index) => ({
      ...thread.CreateDizItem("", [], index),
      stContent,
    }));
    // the server removes spaces at the end
    thread.editor.val("<later> ");
    const posted = thread.postComment();
    respond(ok);
    await posted;
    // The user's own post appears once, in the server's form and order: "<later> " was sent and
    // "<later>" came back.
    expect(thread.state.posts.map(({ stContent }) => stContent)).toEqual(["quicker", "<later>"]);
    // the posts were also written into the caller's record
    expect(data.iDiz.gDizData).toHaveLength(2);
  });

  it("ignores the response of an earlier refresh", async () => {
    const thread = new CDiscussEditor();
    const responses: ((texts: string[]) => void)[] = [];
    const read = () =>
      new Promise<{ bOk: true; value: { iDiz: CDiscuss } }>((resolve) => {
        // Keeps each reading open, so the test can answer them in the wrong order.
        responses.push((texts) => {
          const iDiz = new CDiscuss();
          iDiz.gDizData = texts.map((text, index) => ({ ...thread.CreateDizItem("", [], index), stContent: text }));
          resolve({ bOk: true, value: { iDiz } });
        });
      });
    thread.showDiscussion({ ...record("1"), iDiz: new CDiscuss(), read });
    const posts: Promise<void>[] = [];
    for (const text of ["one", "two"]) {
      thread.editor.val(text);
      posts.push(thread.postComment());
      respond(ok);
      // Waits until the reading after this post has begun. Thus responses[0] belongs to "one" and
      // responses[1] to "two".
      await vi.waitFor(() => expect(responses).toHaveLength(posts.length));
    }
    responses[1]!(["one", "two"]);
    // The older answer arrives last and lacks "two". If it were used, the second post would vanish
    // from the view.
    responses[0]!(["one"]);
    await Promise.all(posts);
    expect(thread.state.posts.map(({ stContent }) => stContent)).toEqual(["one", "two"]);
  });

  it("sends nothing without text and files", async () => {
    const thread = new CDiscussEditor();
    // The empty discussion matters: record("1") alone would bring a pending file.
    thread.showDiscussion({ ...record("1"), iDiz: new CDiscuss() });
    await thread.postComment();
    expect(requests).toEqual([]);
  });
});

describe("mentions", () => {
  it.each([
    ["hi @", 2, "hi @[007] Ann: "],
    ["@[001] Bo: and @an", 2, "@[001] Bo: and @[007] Ann: "],
    ["hi ", 2, "hi @[007] Ann: "],
    ["@", 5, "@[] : "],
  ])("%j", (text, user, result) => {
    const thread = new CDiscussEditor({ owner: {} });
    const box = thread.editor.getTextBox();
    // The caret is put before "|rest", which shows that the text behind it is kept and that the
    // caret ends right after the mention.
    box.value = `${text}|rest`;
    box.setSelectionRange(text.length, text.length);
    thread.insertMention(user);
    expect([box.value, box.selectionStart]).toEqual([`${result}|rest`, result.length]);
  });

  it("the list of people opens after an @ if the editor has an owner", () => {
    const asks = (owner: unknown, text: string, key: string) => {
      const thread = new CDiscussEditor({ owner });
      thread.editor.val(text);
      thread.editor.getTextBox().setSelectionRange(text.length, text.length);
      return thread.hasJustTypedAtSign(key);
    };
    // The second case has an "@" before the caret too, but it was left there by a deletion and not
    // typed, so the list stays closed.
    expect([asks({}, "a@", "@"), asks({}, "a@", "Backspace"), asks({}, "a", "a"), asks(undefined, "@", "@")]).toEqual([
      true,
      false,
      false,
      false,
    ]);
  });
});
