/*
 * Checks how the push channel is chosen, and how tokens and event types are read from text, where
 * unusable input gives an empty string.
 */
import { expect, test } from "vitest";
import { GetPushPlatform, ParseLocalPushToken, readEventType, readPayload } from "./push.ts";

// The pattern with "MI" and "Build" is tried before "HUAWEI", so the second row, which matches
// both, gives 3.
test.each([
  ["Android 15; MI 9 Build/QKQ1", false, 3],
  ["Android 15; HUAWEI MI Build/1", false, 3],
  ["Android 10; HUAWEI ELE-L29", false, 2],
  ["iPhone; CPU iPhone OS 18", true, 1],
  ["Android 15; Pixel 9", false, 0],
])("the push channel of %s", (userAgent, isApple, platform) => {
  expect(GetPushPlatform(userAgent, isApple)).toBe(platform);
});

test("reads tokens and payloads, also malformed ones", () => {
  expect(ParseLocalPushToken("token:STRING=abcdef\r\ntimestamp:DWORD=5\r\n")).toBe("abcdef");
  expect(["", "nothing\u0000", "other:STRING=x"].map(ParseLocalPushToken)).toEqual(["", "", ""]);
  const pushed = "Type:STRING=todo.add\r\n";
  expect(readEventType(readPayload(pushed))).toBe("todo.add");
  // a JSON list with raw line breaks in its strings
  expect(readEventType(readPayload(`[{"Args":"${pushed}"}]`))).toBe("todo.add");
  expect(readEventType(readPayload("[broken"))).toBe("");
});
