/** Voice messages: recorded and measured by the phone, sent as a file that says how long it is. */
import { phone } from "../app/phone.ts";
import { CConfig } from "../core/config.ts";
import { GetNowDateTime, TimeFormat } from "../core/date-time.ts";
import { fileSender, type SendFile } from "../discussion/file-upload.ts";
import { wish } from "../ui/wish.ts";

const longest = 60;

export interface Clip {
  path: string;
  file: File;
  seconds: number;
}

/** Nothing when the user gave up, or when the clip cannot be read and measured. */
export async function recordClip(): Promise<Clip | null> {
  const recorded = await phone()
    ?.record?.(longest, wish())
    .catch(() => null);
  if (!recorded) return null;
  const { path, name } = recorded;
  const content = await phone()?.readClip?.(path);
  const seconds = content && (await phone()?.measureClip?.(path));
  if (!content || typeof seconds !== "number") return null;
  return { path, file: new File([content], name, { type: "audio/mpeg" }), seconds };
}

/** It stays on the phone until it has arrived. */
export function clipSender({ path, file, seconds }: Clip, url: string): SendFile {
  const length = new CConfig();
  length.WriteDWord("", "Duration", Math.round(seconds));
  const send = fileSender(file, url, {
    headers: { Connection: "close", "X-Supplements": encodeURIComponent(length.SaveIni()) },
    nameNow: () => `${GetNowDateTime({ stFormat: TimeFormat.YYYYMMDDHHMMSS })}.m4a`,
  });
  return async () => {
    const answer = await send();
    if (answer) void phone()?.deleteClip?.(path);
    return answer;
  };
}
