/*
 * Checks with fake timers that timeouts alone end the work on stored uploads when the database
 * stays silent.
 */
import { afterEach, expect, it, vi } from "vitest";
import { type Models, setModels } from "./models.ts";
import { PendingUploads, removePendingUploads } from "./pending-uploads.ts";

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

it("a database that never responds blocks neither uploads nor logout", async () => {
  vi.useFakeTimers();
  // No event ever fires on this plain object, so opening stays pending.
  vi.stubGlobal("indexedDB", { open: () => ({}) });
  setModels({ getLoggedInUserMgr: () => ({ GetLoginUserId: () => 1 }) } as unknown as Models);
  const upload = { stToken: "t", name: "a.png" };
  const uploads = new PendingUploads();
  uploads.addAndStore(upload, new File(["x"], "a.png"));
  const read = uploads.restoreFile(upload);
  const loggedOut = removePendingUploads(1);
  await vi.advanceTimersByTimeAsync(2000);
  await loggedOut;
  // Reading tries two keys in turn, each for up to 10 seconds, so null comes after about 20.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await read).toBeNull();
});
