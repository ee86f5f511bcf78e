/** The one way for files to the server. */
import { GetXhrQueryString, place, serverUrl } from "../app/address.ts";
import { ShowInfo } from "../app/boxes.ts";
import { GetLocale } from "../app/context.ts";
import { lpk } from "../app/lpk.ts";
import { phone } from "../app/phone.ts";
import { screens } from "../app/screens.ts";
import { CTaskQueue } from "../core/task-queue.ts";
import { escapeMarkup } from "../core/text.ts";
import { send } from "../net/transport.ts";
import { GetMimetypeByFileName } from "./mime-types.ts";

export interface UploadAnswer {
  success: true;
  /** A config tree in CSV form. */
  result: string;
}

interface FailedUpload {
  fnUpload(o: { bIsReupload: true; fnUploadSuccess?: (result: UploadAnswer) => void }): Promise<void>;
  iFile: File;
}

export interface UploadOptions {
  stUrl?: string;
  nCameraDirection?: number;
  /** Exactly false stops the pick. */
  fnBeforeClickCb?(upload: CFileUpload): unknown;
  /** The upload goes on when this moves the queue on. */
  fnBeforeChangeCb?(queue: CTaskQueue): void;
  fnSuccessCb?(answer: { result: UploadAnswer }): void;
  fnFailureCb?(failure: FailedUpload): void;
  fnCbScope?: unknown;
}

const refused = "Failed to load resource: net::ERR_CONNECTION_REFUSED";

type Response = { success: true; iResObj: UploadAnswer } | { success: false; stErrorDisInfo: string };

export class CFileUpload {
  stUrl: string;
  readonly options: UploadOptions;

  constructor(options: UploadOptions) {
    this.options = options;
    this.stUrl = options.stUrl ?? "";
  }

  GetMimetypeByFileName = GetMimetypeByFileName;

  FormatUrl(url: string, { bAddQueryString = true } = {}): string {
    if (!bAddQueryString) return url;
    const query = url.includes("?") ? "" : GetXhrQueryString();
    return `${url}${query}&locale=${GetLocale()}&result_format=ext`;
  }

  SetUrl(url: string, o?: { bAddQueryString?: boolean }): void {
    this.stUrl = this.FormatUrl(url, o);
  }

  /** May a pick begin? */
  canPick(): boolean {
    return this.options.fnBeforeClickCb?.call(this.options.fnCbScope ?? this, this) !== false;
  }

  /** On a phone: from its library or camera. */
  async pickOnPhone(source: "library" | "camera"): Promise<void> {
    const file = await phone()?.pickFile(source, this.options.nCameraDirection ?? 0);
    if (file) await this.upload(file);
  }

  /** Sends a chosen file as soon as the owner has said where to. */
  upload(file: File): Promise<void> {
    return new Promise((resolve) => {
      const queue = new CTaskQueue();
      if (this.options.fnBeforeChangeCb) {
        queue.AppendTask((own: CTaskQueue) => this.options.fnBeforeChangeCb!.call(this, own));
      }
      // a second try goes where the first one went, whatever the owner shows by then
      queue.AppendTask(() => void this.attempt(file, this.stUrl).then(resolve));
      queue.GoNext();
    });
  }

  private async attempt(
    file: File,
    url: string,
    again?: { fnUploadSuccess?: (result: UploadAnswer) => void },
  ): Promise<void> {
    const { fnSuccessCb, fnFailureCb, fnCbScope } = this.options;
    const answer = await this.post(file, url);
    if (answer.success) {
      if (again) again.fnUploadSuccess?.(answer.iResObj);
      else fnSuccessCb?.call(fnCbScope ?? this, { result: answer.iResObj });
      return;
    }
    this.ShowError(answer.stErrorDisInfo, () => {
      if (again) return;
      fnFailureCb?.call(this, { fnUpload: (o) => this.attempt(file, url, o), iFile: file });
    });
  }

  private async post(file: File, url: string): Promise<Response> {
    screens.loadMask.Show();
    try {
      const type = file.type || GetMimetypeByFileName(file.name);
      // reading first: a file that has gone since it was picked fails here, not in the middle of the request
      const content = new Blob([await file.arrayBuffer()], { type });
      const body = new FormData();
      body.append(place.isNative ? "file" : "fileupload", content, file.name);
      const reply = await send({ method: "POST", url: serverUrl(url), body });
      return this.GetResponse(reply.status === 0 ? refused : reply.text);
    } catch (error) {
      return { success: false, stErrorDisInfo: String(error) };
    } finally {
      screens.loadMask.Hide();
    }
  }

  GetResponse(text: string): Response {
    const [start, end] = [text.indexOf("{"), text.lastIndexOf("}")];
    const data = start >= 0 && end > start ? text.slice(start, end + 1) : text;
    try {
      const answer = JSON.parse(data) as { success?: boolean; helpid?: string };
      if (answer.success === true) return { success: true, iResObj: answer as UploadAnswer };
      return { success: false, stErrorDisInfo: answer.helpid ? lpk(answer.helpid) : data };
    } catch {
      return { success: false, stErrorDisInfo: data };
    }
  }

  ShowError(text: string, done: () => void): void {
    if (text === "") done();
    else ShowInfo(lpk("Error"), escapeMarkup(text), done);
  }
}
