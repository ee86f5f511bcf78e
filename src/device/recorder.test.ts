/*
 * Tests the recorder against a mocked plugin: screens that fail, users who leave, slow saving, and
 * starts that fail or come too late. In each of these cases the caller gets a clip or null, not a
 * rejection. Several tests also check that the back button is released, and that a recording which
 * has begun is stopped.
 */
import { VoiceRecorder } from "@independo/capacitor-voice-recorder";
import { beforeEach, expect, test, vi } from "vitest";
import { pageUi } from "../app/page-ui.ts";
import { isBackButtonBlocked } from "./buttons.ts";
import { makeRecorder } from "./recorder.ts";

// Without the plugin, the microphone permission counts as granted, so the mock below needs only
// start and stop. The other functions stay real, because the recorder uses their timeouts.
vi.mock("./native.ts", async (original) => ({ ...(await original<object>()), hasPlugin: () => false }));
// By default, stopping returns no `uri`, so a discarded recording has no file to remove.
vi.mock("@independo/capacitor-voice-recorder", () => ({
  VoiceRecorder: {
    startRecording: vi.fn(async () => ({ value: true })),
    stopRecording: vi.fn(async () => ({ value: { msDuration: 0 } })),
  },
}));

let boxes: string[];
beforeEach(() => {
  boxes = [];
  pageUi.showBox = ({ markup }) => void boxes.push(markup);
});

test("the recording stops if its screen can't open", async () => {
  vi.useFakeTimers();
  // The failure of the screen counts as discarding the recording. The error itself is thrown
  // later, from a timer.
  const record = makeRecorder(() => Promise.reject(new Error("The file is empty")));
  expect(await record(60)).toBeNull();
  expect(VoiceRecorder.stopRecording).toHaveBeenCalledOnce();
  // the page's general error handler reports it
  expect(() => vi.runAllTimers()).toThrow("The file is empty");
  vi.useRealTimers();
});

test("the recording screen doesn't open if the user has left the view in the meantime", async () => {
  vi.mocked(VoiceRecorder.stopRecording).mockClear();
  const show = vi.fn(async () => true);
  // The recording has already started when `isLatest` returns false, so it must be stopped
  // although no screen was shown.
  expect(await makeRecorder(show)(60, () => false)).toBeNull();
  expect([show.mock.calls.length, vi.mocked(VoiceRecorder.stopRecording).mock.calls.length]).toEqual([0, 1]);
});

test("a recording is returned even if the phone needs a long time to save it; the back button works during this time", async () => {
  vi.useFakeTimers();
  const end = new Promise((resolve) =>
    setTimeout(resolve, 10_000, { value: { uri: "file:///a.m4a", msDuration: 7000 } }),
  );
  vi.mocked(VoiceRecorder.stopRecording).mockReturnValueOnce(end as never);
  const recorded = makeRecorder(async () => true)(60);
  // Saving takes 10 seconds and is still pending after 9, but the lock on the back button ended
  // with the screen.
  await vi.advanceTimersByTimeAsync(9000);
  expect(isBackButtonBlocked()).toBe(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect(await recorded).toEqual({ path: "file:///a.m4a", name: "a.m4a" });
  vi.useRealTimers();
});

test.each([
  ["shows an error", true, ["phone.no_recording"]],
  ["shows no error if the user has left the view in the meantime", false, []],
])("a recording that can't start, for example during a phone call, %s", async (_, isLatest, expected) => {
  // If `isLatest` returns true, the error is passed on and shown; otherwise it is swallowed, and
  // the result is null.
  vi.mocked(VoiceRecorder.startRecording).mockRejectedValueOnce(new Error("MICROPHONE_BEING_USED"));
  expect(await makeRecorder(async () => true)(60, () => isLatest)).toBeNull();
  expect([boxes, isBackButtonBlocked()]).toEqual([expected, false]);
});

test("a recording that starts after the timeout is stopped; the back button works even before", async () => {
  vi.useFakeTimers();
  vi.mocked(VoiceRecorder.stopRecording).mockClear();
  let resolveStart = (_: { value: boolean }): void => {};
  vi.mocked(VoiceRecorder.startRecording).mockReturnValue(new Promise((resolve) => (resolveStart = resolve)));
  const recorded = makeRecorder(async () => true)(60);
  // Lets the start time out while its promise is still pending.
  await vi.runAllTimersAsync();
  expect(await recorded).toBeNull();
  expect([isBackButtonBlocked(), vi.mocked(VoiceRecorder.stopRecording).mock.calls.length]).toEqual([false, 0]);
  // The handler of the timeout still waits for this promise, and stops the recording as soon as it
  // begins.
  resolveStart({ value: true });
  await vi.runAllTimersAsync();
  expect(VoiceRecorder.stopRecording).toHaveBeenCalledOnce();
  vi.useRealTimers();
});
