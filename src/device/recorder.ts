/** Voice clips: recorded until the user or the clock ends them. */
import { Directory } from "@capacitor/filesystem";
import { VoiceRecorder } from "@independo/capacitor-voice-recorder";
import type { Phone } from "../app/phone.ts";
import { rethrowLater } from "../core/rethrow.ts";
import { audioLength } from "./audio.ts";
import { SetPreventBackButton } from "./buttons.ts";
import { removeFile } from "./files.ts";
import { attempt, inTime, pageAddress } from "./native.ts";
import { isAllowed } from "./permissions.ts";

/** Shows that the phone listens; gives false when the user throws the clip away. */
export type RecordingScreen = (seconds: number) => Promise<boolean>;

const folder = { directory: Directory.Cache, subDirectory: "AudioRecords" };
const guard = "bRecordingPreventBackButton";
const lengths = new Map<string, number>();

/** A phone that begins late, when nobody waits for it any more, listens to nobody. */
async function startListening(): Promise<void> {
  const begun = VoiceRecorder.startRecording(folder);
  await inTime(begun).catch((error) => {
    void attempt(() => begun.then(() => VoiceRecorder.stopRecording()));
    throw error;
  });
}

/** Says whether its user wants to keep it; null when nothing was recorded. */
async function listen(show: RecordingScreen, seconds: number, isWanted: () => boolean): Promise<boolean | null> {
  SetPreventBackButton(guard, true);
  try {
    if (!(await isAllowed("RECORD_AUDIO"))) return null;
    await startListening();
    // without the screen nobody could end the recording
    const shown = isWanted() && show(seconds);
    return await Promise.resolve(shown).catch((error) => {
      rethrowLater(error);
      return false;
    });
  } finally {
    SetPreventBackButton(guard, false);
  }
}

export const recordWith =
  (show: RecordingScreen): NonNullable<Phone["record"]> =>
  async (seconds, isWanted = () => true) => {
    const isKept = await listen(show, seconds, isWanted);
    if (isKept === null) return null;
    const { uri, msDuration } = (await VoiceRecorder.stopRecording()).value;
    if (!uri) return null;
    if (!isKept) {
      await removeFile(uri);
      return null;
    }
    lengths.set(uri, msDuration / 1000);
    return { path: uri, name: decodeURIComponent(uri.slice(uri.lastIndexOf("/") + 1)) };
  };

export async function readFile(path: string): Promise<File | null> {
  const answer = await attempt(() => fetch(pageAddress(path)));
  if (!answer?.ok) return null;
  const content = await answer.blob();
  return new File([content], path.slice(path.lastIndexOf("/") + 1), { type: content.type });
}

export const measureClip = async (path: string): Promise<number | null> => lengths.get(path) ?? audioLength(path);

export async function deleteClip(path: string): Promise<void> {
  lengths.delete(path);
  await removeFile(path);
}
