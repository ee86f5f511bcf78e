// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import { exposePhoneGlobals } from "./app-native.ts";

vi.mock("../../device/downloads.ts", async (original) => ({
  ...(await original<object>()),
  downloadIfNeeded: async () => "file:///1.mp3",
  rememberTemporaryFile: async () => {},
}));

it.each([
  ["ended", ["playing", "finished"]],
  ["error", ["playing", "failed"]],
])("tells third-party code whether a sound has ended or failed: %s", async (type, expected) => {
  const sounds: HTMLAudioElement[] = [];
  vi.stubGlobal("Audio", function play() {
    sounds.push({ play: async () => {}, pause() {} } as HTMLAudioElement);
    return sounds[0];
  });
  await exposePhoneGlobals();
  const calls: string[] = [];
  const { appNative } = globalThis as unknown as { appNative: { PlayAudio(options: object): Promise<void> } };
  await appNative.PlayAudio({
    attId: type,
    fnCb: () => calls.push("playing"),
    fnPlayFinishCb: () => calls.push("finished"),
    fnPlayErrorCb: () => calls.push("failed"),
  });
  (sounds[0] as unknown as Record<string, (event: object) => void>)[`on${type}`]!({ type });
  expect(calls).toEqual(expected);
});
