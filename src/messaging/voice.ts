/** Voice messages: recorded and measured by the phone, sent as a file that says how long it is. */
import type { PendingUpload } from "../app/pending-uploads.ts";
import { phone } from "../app/phone.ts";
import { CConfig } from "../core/config.ts";
import { GetNowDateTime, TimeFormat } from "../core/date-time.ts";
import { shareInFlight } from "../core/shared-work.ts";
import { makeToken } from "../core/text.ts";
import { fileSender, type SendFile } from "../discussion/file-upload.ts";
import { answerTap } from "../ui/lazy-view.ts";

const longest = 60;

/** A file that has not arrived yet, as plain JSON. */
export interface MessageUpload extends PendingUpload {
  stTo: string;
  /** Of a recording. */
  seconds?: number;
}

/** The phone has one microphone: a second tap gets the same clip. Nothing when the user gave up, or when it cannot be measured. */
export const recordClip = shareInFlight(async (stTo: string): Promise<MessageUpload | null> => {
  const recorded = await answerTap(async (isWanted) => phone()?.record?.(longest, isWanted)).catch(() => null);
  const seconds = recorded && (await phone()?.measureClip?.(recorded.path));
  return recorded && typeof seconds === "number" ? { ...recorded, seconds, stTo, stToken: makeToken() } : null;
});

/** A recording tells how long it is. */
export function senderOf(file: File, url: string, { seconds, stToken: token }: MessageUpload): SendFile {
  if (seconds === undefined) return fileSender(file, url, { token });
  const length = new CConfig();
  length.WriteDWord("", "Duration", Math.round(seconds));
  return fileSender(file, url, {
    token,
    headers: { Connection: "close", "X-Supplements": encodeURIComponent(length.SaveIni()) },
    nameNow: () => `${GetNowDateTime({ stFormat: TimeFormat.YYYYMMDDHHMMSS })}.m4a`,
  });
}
