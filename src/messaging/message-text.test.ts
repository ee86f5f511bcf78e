/*
 * Checks how messages are classified and how their times, file names and read flags are shown.
 * Messages are built from a few fields plus an argument tree, and the current day is passed in, so
 * the results don't depend on the clock.
 */
import { expect, it } from "vitest";
import { makeTree, type ValueTree } from "../../server/trees.ts";
import { CImMsg } from "./conversation.ts";
import { computeReadFlags, fileNameOf, formatMessageTime, messageKindOf } from "./message-text.ts";

/**
 * By default a message goes from user 1 to user 2, so it is user 1's own message outside a group.
 */
const message = (given: Partial<CImMsg>, args: ValueTree = {}) =>
  new CImMsg("1", makeTree(args)).AssignFrom({ nFrom: 1, stTo: "2", ...given });

it.each([
  ["2026-12-23 08:05:59", "08:05"],
  ["2026-01-02 08:05:59", "01-02 08:05"],
  ["2025-12-23 08:05:59", "2025-12-23 08:05"],
  ["", ""],
  ["0", ""],
])("the time %j shows as %j", (time, shown) => {
  expect(formatMessageTime(time, "2026-12-23")).toBe(shown);
});

// The two audio rows differ only in the duration, which decides between voice and file.
it.each<[string, ValueTree, string]>([
  ["", {}, "text"],
  ["ATT", { Type: "image/png" }, "picture"],
  ["ATT", { Type: "audio/mpeg", Supplements: { Duration: 3 } }, "voice"],
  ["ATT", { Type: "audio/mpeg" }, "file"],
  ["GRP", {}, "line"],
  ["WF/Diz", {}, "line"],
  ["TEMPSYS", {}, "system"],
])("a message of type %j with %j is a %s", (stType, args, kind) => {
  expect(messageKindOf(message({ stType }, args))).toBe(kind);
});

// U+202E would make this name look like "billexe.pdf".
it("file names can't hide their extension by changing the writing direction", () => {
  expect(fileNameOf(message({ stType: "ATT" }, { Name: "bill\u202efdp.exe" }))).toBe("billfdp.exe");
});

it("the count of unread messages marks that many of the user's latest ones as unread", () => {
  const own = [message({}), message({}), message({})];
  // The other side's message stands between the own ones to show that it isn't counted.
  const all = [own[0]!, message({ nFrom: 2, stTo: "1" }), own[1]!, own[2]!];
  const flags = (unread: number) => [...computeReadFlags(all, unread, 1).values()].map((flag) => flag.slice(3));
  // With 5 unread but only 3 own messages, all are unread.
  expect([flags(0), flags(1), flags(5)]).toEqual([
    ["Read", "Read", "Read"],
    ["Read", "Read", "Unread"],
    ["Unread", "Unread", "Unread"],
  ]);
  const inGroup = message({ stTo: "727415193600000001" });
  expect(computeReadFlags([inGroup], 1, 1).size).toBe(0);
});
