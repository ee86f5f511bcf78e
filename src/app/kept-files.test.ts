/*
 * Checks with fake timers that waits for a silent database end by themselves: the removal at
 * logout after 2 seconds, a read with null after at most 30 more.
 */
import { afterEach, expect, it, vi } from "vitest";
import { LeavingFiles, removeKeptFiles } from "./kept-files.ts";
import { type Models, setModels } from "./models.ts";

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

it("a database that never answers holds up nobody, least of all who logs out", async () => {
  vi.useFakeTimers();
  // This request never calls onsuccess or onerror, so only the time limits end the waits.
  vi.stubGlobal("indexedDB", { open: () => ({}) });
  setModels({ GetAppMgr: () => ({ GetLoginUserId: () => 1 }) } as unknown as Models);
  const kept = { stToken: "t", name: "a.png" };
  const files = new LeavingFiles();
  files.begin(kept, new File(["x"], "a.png"));
  const read = files.goOn(kept);
  const loggedOut = removeKeptFiles(1);
  await vi.advanceTimersByTimeAsync(2000);
  await loggedOut;
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await read).toBeNull();
});
