/** Voice messages. The phone records them, and they are uploaded as files with their duration in a header. */
import type { PendingUpload } from "../app/pending-uploads.ts";
import { phone } from "../app/phone.ts";
import { makeFileSender, type SendFile } from "../attachments/file-upload.ts";
import { CConfig } from "../core/config.ts";
import { GetNowDateTime, TimeFormat } from "../core/date-time.ts";
import { shareInFlight } from "../core/shared-work.ts";
import { makeToken } from "../core/text.ts";
import { runCancellable } from "../ui/lazy-view.ts";

const maxRecordingSeconds = 60;

/** A file or recording that hasn't arrived yet. Saved as JSON with the unsaved input. */
export interface MessageUpload extends PendingUpload {
  stTo: string;
  /** Duration of a recording. Missing for files. */
  seconds?: number;
}

/** Records a voice message. Returns null if there is nothing to send. Concurrent calls share one recording. */
export const recordVoiceMessage = shareInFlight(async (stTo: string): Promise<MessageUpload | null> => {
  const recording = await runCancellable(async (isLatest) => phone()?.record?.(maxRecordingSeconds, isLatest));
  const seconds = recording && (await phone()?.measureClipSeconds?.(recording.path));
  return recording && typeof seconds === "number" ? { ...recording, seconds, stTo, stToken: makeToken() } : null;
});

export function makeMessageFileSender(file: File, url: string, { seconds, stToken: token }: MessageUpload): SendFile {
  if (seconds === undefined) return makeFileSender(file, url, { token });
  const durationTree = new CConfig();
  durationTree.WriteDWord("", "Duration", Math.round(seconds));
  return makeFileSender(file, url, {
    token,
    headers: { Connection: "close", "X-Supplements": encodeURIComponent(durationTree.toIni()) },
    makeFileName: () => `${GetNowDateTime({ stFormat: TimeFormat.YYYYMMDDHHMMSS })}.m4a`,
  });
}
