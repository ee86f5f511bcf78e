/** Voice messages: recorded and measured by the phone, sent as a file that says how long it is. */
import { phone } from "../app/phone.ts";
import { StartRecording } from "../app/phone-tools.ts";
import { CConfig } from "../core/config.ts";
import { GetNowDateTime, TimeFormat } from "../core/date-time.ts";
import { CTaskQueue } from "../core/task-queue.ts";
import { CFileUpload, type UploadOptions } from "../discussion/file-upload.ts";

export const sendUrl = (to: string): string => `/KVB/GEN/IM/SendAtt?to_id=${to}`;

export interface Clip {
  path: string;
  file: File;
  seconds: number;
}

/** Nothing when the user gave up, or when the clip cannot be read and measured. */
export async function recordClip(): Promise<Clip | null> {
  const queue = await new Promise<CTaskQueue>((done) => void StartRecording(new CTaskQueue(done as never)));
  const recorded = queue.GetVar<{ path: string; name: string }>("iRecordingResult");
  if (!queue.GetVar("bIsRecordingOk") || !recorded) return null;
  const { path, name } = recorded;
  const content = await phone()?.readClip?.(path);
  const seconds = content && (await phone()?.measureClip?.(path));
  if (!content || typeof seconds !== "number") return null;
  return { path, file: new File([content], name, { type: "audio/mpeg" }), seconds };
}

export function sendClip(
  { file, seconds }: Clip,
  stConJId: string,
  o: Pick<UploadOptions, "fnSuccessCb" | "fnFailureCb">,
): void {
  const length = new CConfig();
  length.WriteDWord("", "Duration", Math.round(seconds));
  const upload = new CFileUpload({
    ...o,
    iHeader: { Connection: "close", "X-Supplements": encodeURIComponent(length.SaveIni()) },
    fnNameCb: () => `${GetNowDateTime({ stFormat: TimeFormat.YYYYMMDDHHMMSS })}.m4a`,
  });
  upload.SetUrl(sendUrl(stConJId));
  void upload.upload(file);
}
