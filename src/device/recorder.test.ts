import { VoiceRecorder } from "@independo/capacitor-voice-recorder";
import { expect, test, vi } from "vitest";
import { IsPreventBackButton } from "./buttons.ts";
import { recordWith } from "./recorder.ts";

vi.mock("./native.ts", async (original) => ({ ...(await original<object>()), hasPlugin: () => false }));
vi.mock("@independo/capacitor-voice-recorder", () => ({
  VoiceRecorder: {
    startRecording: vi.fn(async () => ({ value: true })),
    stopRecording: vi.fn(async () => ({ value: { msDuration: 0 } })),
  },
}));

test("the phone stops listening when the screen that shows it cannot open", async () => {
  vi.useFakeTimers();
  const record = recordWith(() => Promise.reject(new Error("The file is empty")));
  expect(await record(60)).toBeNull();
  expect(VoiceRecorder.stopRecording).toHaveBeenCalledOnce();
  // the failure is told like any other of the page
  expect(() => vi.runAllTimers()).toThrow("The file is empty");
  vi.useRealTimers();
});

test("nothing opens over what has come while the phone was asked to listen", async () => {
  vi.mocked(VoiceRecorder.stopRecording).mockClear();
  const show = vi.fn(async () => true);
  expect(await recordWith(show)(60, () => false)).toBeNull();
  expect([show.mock.calls.length, vi.mocked(VoiceRecorder.stopRecording).mock.calls.length]).toEqual([0, 1]);
});

test("what was said is kept, however long the phone takes to end the recording, and holds nobody meanwhile", async () => {
  vi.useFakeTimers();
  const end = new Promise((resolve) =>
    setTimeout(resolve, 10_000, { value: { uri: "file:///a.m4a", msDuration: 7000 } }),
  );
  vi.mocked(VoiceRecorder.stopRecording).mockReturnValueOnce(end as never);
  const recorded = recordWith(async () => true)(60);
  await vi.advanceTimersByTimeAsync(9000);
  expect(IsPreventBackButton()).toBe(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect(await recorded).toEqual({ path: "file:///a.m4a", name: "a.m4a" });
  vi.useRealTimers();
});

test("a phone that begins to listen late is stopped, and holds nobody meanwhile", async () => {
  vi.useFakeTimers();
  vi.mocked(VoiceRecorder.stopRecording).mockClear();
  let begin = (_: { value: boolean }): void => {};
  vi.mocked(VoiceRecorder.startRecording).mockReturnValue(new Promise((resolve) => (begin = resolve)));
  const recorded = expect(recordWith(async () => true)(60)).rejects.toThrow();
  await vi.runAllTimersAsync();
  await recorded;
  expect([IsPreventBackButton(), vi.mocked(VoiceRecorder.stopRecording).mock.calls.length]).toEqual([false, 0]);
  begin({ value: true });
  await vi.runAllTimersAsync();
  expect(VoiceRecorder.stopRecording).toHaveBeenCalledOnce();
  vi.useRealTimers();
});
