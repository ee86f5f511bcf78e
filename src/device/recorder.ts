/** Records voice clips until the user or the time limit ends them. */
import { Directory } from "@capacitor/filesystem";
import { VoiceRecorder } from "@independo/capacitor-voice-recorder";
import { ShowError } from "../app/boxes.ts";
import { lpk } from "../app/lpk.ts";
import type { Phone } from "../app/phone.ts";
import { rethrowLater } from "../core/rethrow.ts";
import { measureAudioSeconds } from "./audio.ts";
import { setBackButtonBlocked } from "./buttons.ts";
import { removeFile } from "./downloads.ts";
import { attempt, urlOfPhoneFile, withTimeout } from "./native.ts";
import { requestPermission } from "./permissions.ts";

/** Shows the running recording. Resolves when it ends; false if the user discards it. */
export type ShowRecordingScreen = (seconds: number) => Promise<boolean>;

const recordingFolder = { directory: Directory.Cache, subDirectory: "AudioRecords" };
const backButtonLockName = "bRecordingPreventBackButton";
/** Lengths of the recorded clips in seconds, by path. */
const clipSecondsByPath = new Map<string, number>();

async function startRecording(): Promise<void> {
  const recordingStartPromise = VoiceRecorder.startRecording(recordingFolder);
  await withTimeout(recordingStartPromise).catch((error) => {
    // if the recording starts after the timeout, stop it: there is no screen on which the user could end it
    void attempt(() => recordingStartPromise.then(() => VoiceRecorder.stopRecording()));
    throw error;
  });
}

/** Returns whether the user wants to keep the recording; null if they don't allow the microphone. */
async function recordUntilScreenCloses(
  show: ShowRecordingScreen,
  seconds: number,
  isLatest: () => boolean,
): Promise<boolean | null> {
  setBackButtonBlocked(backButtonLockName, true);
  try {
    if (!(await requestPermission("RECORD_AUDIO"))) return null;
    await startRecording().catch((error) => {
      if (isLatest()) throw error;
    });
    const shouldKeepRecording = isLatest() && show(seconds);
    return await Promise.resolve(shouldKeepRecording).catch((error) => {
      rethrowLater(error);
      return false;
    });
  } finally {
    setBackButtonBlocked(backButtonLockName, false);
  }
}

async function recordClip(show: ShowRecordingScreen, seconds: number, isLatest: () => boolean) {
  const shouldKeep = await recordUntilScreenCloses(show, seconds, isLatest);
  if (shouldKeep === null) return null;
  // no timeout, because saving a long recording may take a while
  const recordingPromise = VoiceRecorder.stopRecording();
  if (!shouldKeep) {
    const recordingUri = (await attempt(() => recordingPromise))?.value.uri;
    if (recordingUri) await removeFile(recordingUri);
    return null;
  }
  const { uri, msDuration } = (await recordingPromise).value;
  if (!uri) throw new Error("The recorder has saved no file");
  clipSecondsByPath.set(uri, msDuration / 1000);
  return { path: uri, name: decodeURIComponent(uri.slice(uri.lastIndexOf("/") + 1)) };
}

export const makeRecorder =
  (show: ShowRecordingScreen): NonNullable<Phone["record"]> =>
  async (seconds, isLatest = () => true) => {
    try {
      return await recordClip(show, seconds, isLatest);
    } catch {
      // recording fails, for example, during a phone call, which uses the microphone
      ShowError(lpk("Error"), lpk("phone.no_recording"));
      return null;
    }
  };

export async function readClip(path: string): Promise<File | null> {
  const response = await attempt(() => fetch(urlOfPhoneFile(path)));
  if (!response?.ok) return null;
  const content = await response.blob();
  return new File([content], path.slice(path.lastIndexOf("/") + 1), { type: content.type });
}

export const measureClipSeconds = async (path: string): Promise<number | null> =>
  clipSecondsByPath.get(path) ?? measureAudioSeconds(path);

export async function deleteClip(path: string): Promise<void> {
  clipSecondsByPath.delete(path);
  await removeFile(path);
}
