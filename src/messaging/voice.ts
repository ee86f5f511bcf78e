/** Voice messages: recorded and measured by the phone, sent as a file that says how long it is. */
import { phone } from "../app/phone.ts";
import { CConfig } from "../core/config.ts";
import { GetNowDateTime, TimeFormat } from "../core/date-time.ts";
import { shared } from "../core/shared-work.ts";
import { makeToken } from "../core/text.ts";
import { fileSender, type SendFile } from "../discussion/file-upload.ts";
import { wish } from "../ui/wish.ts";

const longest = 60;

/** A recording that has not arrived yet, as plain JSON: nobody can choose it again, so the phone keeps its file. */
export interface Clip {
  stTo: string;
  stToken: string;
  path: string;
  name: string;
  seconds: number;
}

/** The phone has one microphone: a second tap gets the same clip. Nothing when the user gave up, or when it cannot be measured. */
export const recordClip = shared(async (stTo: string): Promise<Clip | null> => {
  const recorded = await phone()
    ?.record?.(longest, wish())
    .catch(() => null);
  const seconds = recorded && (await phone()?.measureClip?.(recorded.path));
  return recorded && typeof seconds === "number" ? { ...recorded, seconds, stTo, stToken: makeToken() } : null;
});

/** null when the phone no longer has it. */
export async function clipFile({ path, name }: Clip): Promise<File | null> {
  const content = await phone()?.readClip?.(path);
  return content ? new File([content], name, { type: "audio/mpeg" }) : null;
}

export function clipSender(file: File, url: string, { seconds, stToken }: Clip): SendFile {
  const length = new CConfig();
  length.WriteDWord("", "Duration", Math.round(seconds));
  return fileSender(file, url, {
    token: stToken,
    headers: { Connection: "close", "X-Supplements": encodeURIComponent(length.SaveIni()) },
    nameNow: () => `${GetNowDateTime({ stFormat: TimeFormat.YYYYMMDDHHMMSS })}.m4a`,
  });
}
