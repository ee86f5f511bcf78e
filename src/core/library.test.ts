/*
 * Checks core helpers against fixed examples: a task queue, a message bus, keyword lookup,
 * language texts, SHA-1 digests, search rules and table sorting. The tests build their own objects
 * and don't depend on each other. Where the order of calls matters, they record the calls in an
 * array and compare it at the end.
 */
import { describe, expect, it } from "vitest";
import { CApiNexus } from "./api-nexus.ts";
import { CKeywordTree } from "./keyword-tree.ts";
import { CLangPack } from "./lang-pack.ts";
import { makePatternTest, makeSearchTest, SortTable } from "./library.ts";
import { HexHmacSha1, HexSha1, sha1AsBinaryString } from "./sha1.ts";
import { CTaskQueue } from "./task-queue.ts";

describe("task queue", () => {
  // Makes a task that logs its argument and then calls GoNext itself. Without that call, the queue
  // would stop after the first task.
  const note = (log: unknown[]) => (queue: CTaskQueue, name: unknown) => {
    log.push(name);
    queue.GoNext();
  };

  it("runs its tasks in order, then the finally callback once", () => {
    const log: unknown[] = [];
    const queue = new CTaskQueue(note(log), null, "c");
    queue.BatchPrependTasks([
      { task: note(log), args: "a" },
      { task: note(log), args: "b" },
    ]);
    queue.SetFinallyCallback((_, __, error) => log.push(["done", error]));
    queue.GoNext();
    // The queue is already finished here. This call must not add a second "done" to the log.
    queue.GoNext();
    expect(log).toEqual(["a", "b", "c", ["done", undefined]]);
  });

  it("passes an exception to the finally callback and keeps the remaining tasks", () => {
    const log: unknown[] = [];
    const queue = new CTaskQueue(() => {
      throw "broken";
    });
    queue.AppendTask(note(log), null, "later");
    queue.SetFinallyCallback((_, __, error) => log.push(error));
    queue.GoNext();
    // The exception stopped the queue before "later" ran, so another call is needed to continue.
    // The finally callback doesn't run again afterwards: otherwise the log would have a third
    // entry.
    queue.GoNext();
    expect(log).toEqual(["broken", "later"]);
    queue.AppendTask(() => {
      throw new Error("no finally callback");
    });
    expect(() => queue.GoNext()).toThrow("no finally callback");
  });

  it("keeps the variables until the finally callback has handled a thrown error", () => {
    const queue = new CTaskQueue(() => {});
    queue.SetVar("a", null);
    let seen: unknown;
    queue.SetFinallyCallback((tasks, _, error) => {
      // The second argument of GetVar is the default. It replaces the missing "b", but not "a",
      // whose stored value is null.
      seen = [tasks.GetVar("a", 5), tasks.GetVar("b", 5), tasks.m_tblVars, error];
    });
    queue.ThrowError("late");
    // The callback still saw the variables, but after ThrowError both the variables and the tasks
    // are gone.
    expect([seen, queue.IsVarExist("a"), queue.m_queTasks]).toEqual([[null, 5, { a: null }, "late"], false, []]);
  });
});

describe("message bus and keyword tree", () => {
  it("queues messages until a processor registers, and keeps the remaining ones if the processor throws", () => {
    const bus = new CApiNexus();
    const seen: unknown[] = [];
    // The result false means that the message was queued, because "Base" has no processor yet.
    expect([1, 2, 3].map((message) => bus.deliverOrQueueMessage("Base", message))).toEqual([false, false, false]);
    const failing = (message: number) => {
      seen.push(message);
      if (message === 2) throw new Error("no");
    };
    // Registering delivers the queued messages at once. Message 2 counts as delivered although its
    // processor throws, so the next processor gets only 3, which it logs as 30.
    expect(() => bus.registerMessageProcessor("Base", failing)).toThrow("no");
    bus.registerMessageProcessor("Base", (message: number) => seen.push(message * 10));
    expect([bus.deliverOrQueueMessage("Base", 4), seen]).toEqual([true, [1, 2, 30, 40]]);
    expect(() => bus.MakeCall("Other", 1)).toThrow("api = Other");
    // The failed call to "Other" must not leave a registration behind.
    expect(Object.keys(bus.registrationsByApiName)).toEqual(["Base"]);
  });

  it("doesn't deliver queued messages after a processor has cleared the queue", () => {
    const bus = new CApiNexus();
    const seen: number[] = [];
    for (const message of [1, 2]) bus.deliverOrQueueMessage("Base", message);
    bus.registerMessageProcessor("Base", (message: number) => {
      seen.push(message);
      // Clears the queue while its messages are being delivered: message 2 is still waiting and
      // must be dropped.
      bus.ClearBufferQueue();
    });
    expect(seen).toEqual([1]);
  });

  it("returns the value of the longest keyword with which a text begins", () => {
    const rights = new CKeywordTree();
    rights.SetItem("#gen.dmgr.doc.", 7);
    rights.SetItem("#gen.dmgr.doctree.", 1);
    // The value 0 is a real value here, unlike null. A text that begins with this keyword must
    // give 0, not the 1 of the shorter keyword.
    rights.SetItem("#gen.dmgr.doctree.x.", 0);
    const match = (key: string) => rights.valueOfLongestMatch(key);
    expect(
      ["#gen.dmgr.doctree.etl.", "#gen.dmgr.doc.query.", "#gen.dmgr.doctree.x.y", "#gen.ipub."].map(match),
    ).toEqual([1, 7, 0, null]);
    rights.SetItem("", 4);
    // "#gen" is the beginning of stored keywords but not a keyword itself, so it has a node but no
    // value. The unmatched "#gen.ipub." now gets the 4 of the empty keyword.
    expect([match("#gen.ipub."), rights.GetItem("#gen"), rights.HasNodeBeginWith("#gen")]).toEqual([4, null, true]);
  });
});

describe("language pack", () => {
  it("returns the key if the title is missing, also for keys such as 'constructor'", () => {
    const pack = new CLangPack({ a: { Title: ["A", ""], Tip: ["tip"] }, plain: "text" });
    // Every object inherits a member "constructor", so the lookup must consider own keys only. The
    // entry "plain" is a string instead of an object and counts as missing too.
    expect(["a", "b", "plain", "constructor"].map((key) => pack.GetTitle(key))).toEqual([
      "A",
      "b",
      "plain",
      "constructor",
    ]);
    // An empty title at index 1 is a valid text and is returned as it is. Index 2 doesn't exist,
    // so the key replaces it. A missing tip is "" instead of the key.
    expect([pack.GetTitle("a", 1), pack.GetTitle("a", 2), pack.GetTip("a"), pack.GetTip("b")]).toEqual([
      "",
      "a",
      "tip",
      "",
    ]);
  });

  it("merges everything except the header", () => {
    const pack = new CLangPack({ _HEADER: { Name: "English" }, a: { Title: ["old"] } });
    // With false, existing entries win. The header is skipped in either mode, so the pack keeps
    // its own name.
    pack.Merge({ _HEADER: { Name: "x" }, a: { Title: ["new"] } }, false);
    expect([pack.GetTitle("a"), pack.GetLpkName()]).toEqual(["old", "English"]);
    pack.Merge({ a: { Title: ["new"] } });
    expect(pack.GetTitle("a")).toBe("new");
  });
});

describe("login digests", () => {
  it("answers a challenge as the server expects", () => {
    // The digest has one character per byte, 20 in all, and serves as the HMAC key in this form,
    // not as hexadecimal text.
    const digest = sha1AsBinaryString("alice:AB12:secret");
    expect(digest.length).toBe(20);
    expect(HexHmacSha1(digest, "0123456789abcdef")).toBe("5e8e6dc67716f9b41081c6cb7d29d3002b70b891");
  });

  it("uses the low byte of each character, and hashes keys longer than a block", () => {
    // The low byte of U+4E2D is 2D, the code of "-", so both texts have the same hash.
    expect(HexSha1("\u4e2d")).toBe(HexSha1("-"));
    expect(HexSha1("abc", true)).toBe("A9993E364706816ABA3E25717850C26C9CD0D89D");
    // 80 bytes exceed the 64-byte block of SHA-1, so HMAC has to hash the key first.
    const longKey = "\u00aa".repeat(80);
    expect(HexHmacSha1(longKey, "Test Using Larger Than Block-Size Key - Hash Key First")).toBe(
      "aa4ae5e15272d00e95705637ce8a3b55ed402112",
    );
  });
});

describe("search rule, sorting and text", () => {
  // Rules match anywhere in the text and ignore case. A ? stands for exactly one character, and a
  // backslash makes a wildcard literal. Other special characters such as . and ( are literal too,
  // unless the rule begins with a slash.
  it.each([
    ["zh", "Li Zhao", true],
    ["z*g", "Zhang", true],
    ["a?c", "ac", false],
    ["\\*", "a*b", true],
    ["\\*", "ab", false],
    ["a.c", "abc", false],
    ["(", "f(x)", true],
    ["/^a", "cab", false],
    ["", "anything", true],
  ])("rule %s on %s: %s", (rule, text, found) => {
    expect(makePatternTest(rule)(text)).toBe(found);
  });

  it("searches for an invalid rule as plain text", () => {
    // After trimming, the slash announces a regular expression, but "(B" is not a valid one. The
    // search then uses the whole text "/(b" in lower case, including the slash.
    expect(["a/(b", "ab"].map(makeSearchTest(" /(B"))).toEqual([true, false]);
  });

  it("sorts by several columns", () => {
    const rows = [
      [2, "b"],
      [1, "a"],
      [1, "c"],
    ];
    // Sorts the array in place. The second column decides only between the two rows with 1, in
    // descending order.
    SortTable(rows, [{ col: 0 }, { col: 1, desc: true }]);
    expect(rows).toEqual([
      [1, "c"],
      [1, "a"],
      [2, "b"],
    ]);
  });
});
