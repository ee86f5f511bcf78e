/** The one way for files to the server. */
import { shallowReactive } from "vue";
import { GetXhrQueryString, serverUrl } from "../app/address.ts";
import { ShowInfo } from "../app/boxes.ts";
import { GetLocale } from "../app/context.ts";
import { unanswered } from "../app/early.ts";
import { lpk } from "../app/lpk.ts";
import { phone } from "../app/phone.ts";
import { CTaskQueue } from "../core/task-queue.ts";
import { escapeMarkup, makeToken } from "../core/text.ts";
import { sendInSession } from "../net/exchange.ts";
import { pageInstead } from "../net/page-instead.ts";
import { noAnswer, type Reply } from "../net/transport.ts";
import { GetMimetypeByFileName } from "./mime-types.ts";

export interface UploadAnswer {
  success: true;
  /** A config tree in CSV form. */
  result: string;
}

export interface SentFile {
  result: UploadAnswer;
  /** Where the file went: the page may show another record by now. */
  stUrl: string;
}

interface Again {
  bIsReupload: true;
  fnUploadSuccess?: (result: UploadAnswer) => void;
}

export interface FailedUpload {
  /** Sends the same file to the same address again. */
  fnUpload(again: Again): Promise<void>;
  iFile: File;
}

export interface UploadOptions {
  /** The element whose taps begin a choice, in pages without our components. */
  stDomId?: string;
  stUrl?: string;
  bCreateRegist?: boolean;
  /** false: in the phone app too, files are chosen as in a browser. */
  bUseNativeFileSystem?: boolean;
  /** 0: the back camera, 1: the front one. */
  nCameraDirection?: number;
  bPicturesOnly?: boolean;
  /** Tells the server more about the file. */
  iHeader?: Record<string, string>;
  /** Names the file anew at each try. */
  fnNameCb?(): string;
  /** Exactly false stops the choice. */
  fnBeforeClickCb?(upload: CFileUpload): unknown;
  /** The upload goes on when this moves the queue on. */
  fnBeforeChangeCb?(queue: CTaskQueue): void;
  fnSuccessCb?(sent: SentFile): void;
  fnFailureCb?(failure: FailedUpload): void;
  fnCbScope?: unknown;
}

type Response = { success: true; iResObj: UploadAnswer } | { success: false; stErrorDisInfo: string };

const refused = "Failed to load resource: net::ERR_CONNECTION_REFUSED";

/** What a server or a proxy refuses without a word of its own. */
const refusals: Record<number, string> = {
  401: "err.websvo.invalid_session",
  413: "err.websvo.too_large",
  600: "err.websvo.busy",
};

function reasonOf(reply: Reply): string {
  if (reply === noAnswer) return lpk(unanswered);
  if (reply.status === 0) return refused;
  // the answer may stand in a page of our own
  const foreign = reply.text.includes('"success"') ? "" : pageInstead(reply);
  if (foreign || reply.status === 200) return foreign && lpk(foreign);
  const key = reply.header("X-HelpID") ?? refusals[reply.status] ?? (reply.text === "" ? "err.network" : "");
  return key && lpk(key);
}

const withType = (file: File): File =>
  file.type ? file : new File([file], file.name, { type: GetMimetypeByFileName(file.name) });

export class CFileUpload implements UploadOptions {
  /** How many files are on their way. */
  readonly state = shallowReactive({ sending: 0 });
  stUrl = "";
  stDomId = "";
  bCreateRegist = true;
  bUseNativeFileSystem = true;
  nCameraDirection = 0;
  bPicturesOnly = false;
  iHeader: UploadOptions["iHeader"];
  fnNameCb: UploadOptions["fnNameCb"];
  fnBeforeClickCb: UploadOptions["fnBeforeClickCb"];
  fnBeforeChangeCb: UploadOptions["fnBeforeChangeCb"];
  fnSuccessCb: UploadOptions["fnSuccessCb"];
  fnFailureCb: UploadOptions["fnFailureCb"];
  fnCbScope: unknown;
  private underWay: Promise<unknown> = Promise.resolve();
  private isChoosing = false;

  constructor(options: UploadOptions) {
    Object.assign(this, options);
    if (this.stDomId && this.bCreateRegist) this.RegistFileUpload();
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

  // ---- choosing ----

  private get isOnPhone(): boolean {
    return phone() !== null && this.bUseNativeFileSystem;
  }

  private canChoose(): boolean {
    return this.fnBeforeClickCb?.call(this.fnCbScope ?? this, this) !== false;
  }

  /** A tap: the phone asks for the source, a browser opens its own choice of files. */
  start(browse: () => void): void {
    if (!this.canChoose()) return;
    if (this.isOnPhone) void this.chooseOnPhone();
    else browse();
  }

  private async chooseOnPhone(): Promise<void> {
    // a second tap on the way to the menu opens no second one
    if (this.isChoosing) return;
    this.isChoosing = true;
    try {
      const file = await this.pickOnPhone();
      this.isChoosing = false;
      if (file) await this.upload(file);
    } catch (error) {
      this.ShowError(String(error), { fnCb: () => {} });
    } finally {
      this.isChoosing = false;
    }
  }

  private async pickOnPhone(): Promise<File | null | undefined> {
    const { choose } = await import("../ui/choose.ts");
    const source = await choose([
      { value: "library" as const, text: lpk("Select a file") },
      { value: "camera" as const, text: lpk("Take a photo") },
    ]);
    return source && phone()?.pickFile(source, this.nCameraDirection);
  }

  /** What was chosen in a browser; the same file can be chosen again. */
  takeChosen(input: HTMLInputElement): void {
    const file = input.files?.[0];
    input.value = "";
    if (file) void this.upload(file);
  }

  RegistFileUpload(): void {
    if (this.isOnPhone) this.RegistFileUploadForNativeFileSystem();
    else this.RegistFileUploadForFormData();
  }

  RegistFileUploadForNativeFileSystem(): void {
    document.getElementById(this.stDomId)?.addEventListener("click", () => this.start(() => {}));
  }

  /** An unseen label lies over the element and opens the choice. */
  RegistFileUploadForFormData(): void {
    const element = document.getElementById(this.stDomId);
    if (!element) return;
    const id = `${this.stDomId}_FileUpload`;
    const label = Object.assign(document.createElement("label"), { htmlFor: id, textContent: "select a file..." });
    const input = Object.assign(document.createElement("input"), { id, type: "file", hidden: true });
    Object.assign(label.style, { position: "absolute", inset: "0", overflow: "hidden", opacity: "0" });
    element.style.position = "relative";
    element.append(label, input);
    label.addEventListener("click", (event) => {
      event.stopPropagation();
      if (!this.canChoose()) event.preventDefault();
    });
    input.addEventListener("click", (event) => event.stopPropagation());
    input.addEventListener("change", () => this.takeChosen(input));
  }

  // ---- sending ----

  /** Sends a chosen file as soon as the owner has said where to. */
  upload(chosen: File): Promise<void> {
    const file = withType(chosen);
    if (this.bPicturesOnly && !file.type.startsWith("image/")) {
      this.ShowError(lpk("err.att.no_picture"), { fnCb: () => {} });
      return Promise.resolve();
    }
    return new Promise((resolve, reject) => {
      const queue = new CTaskQueue();
      if (this.fnBeforeChangeCb) queue.AppendTask((own: CTaskQueue) => this.fnBeforeChangeCb!.call(this, own));
      // a second try goes where the first one went, whatever the owner shows by then
      queue.AppendTask(() => void this.attempt(file, this.stUrl, makeToken()).then(resolve, reject));
      queue.GoNext();
    });
  }

  /** When nothing is on its way any more. */
  settled = async (): Promise<void> => {
    while (this.state.sending > 0) await this.underWay;
  };

  private async attempt(file: File, stUrl: string, token: string, again?: Again): Promise<void> {
    const request = this.post(file, stUrl, token);
    this.underWay = Promise.allSettled([this.underWay, request]);
    const answer = await request;
    if (!answer.success) {
      const failure: FailedUpload = { fnUpload: (o) => this.attempt(file, stUrl, token, o), iFile: file };
      this.ShowError(answer.stErrorDisInfo, { fnCb: () => !again && this.fnFailureCb?.call(this, failure) });
    } else if (again) {
      again.fnUploadSuccess?.(answer.iResObj);
    } else {
      this.fnSuccessCb?.call(this.fnCbScope ?? this, { result: answer.iResObj, stUrl });
    }
  }

  private async post(file: File, url: string, token: string): Promise<Response> {
    this.state.sending += 1;
    try {
      // a file that has gone since it was chosen says so here; the request would only break off
      await file.slice(0, 1).arrayBuffer();
      const body = new FormData();
      body.append(this.isOnPhone ? "file" : "fileupload", file, this.fnNameCb?.() ?? file.name);
      const headers = { ...this.iHeader, "X-Token": token };
      const request = { method: "POST", url: serverUrl(url), headers, body };
      return this.answerOf(await sendInSession(() => request));
    } catch (error) {
      return { success: false, stErrorDisInfo: String(error) };
    } finally {
      this.state.sending -= 1;
    }
  }

  private answerOf(reply: Reply): Response {
    const answer = this.GetResponse(reply.text);
    // our server gives the reason in its answer
    if (answer.success || reply.text.includes('"helpid"')) return answer;
    return { success: false, stErrorDisInfo: reasonOf(reply) || answer.stErrorDisInfo };
  }

  /** The answer may be wrapped in a page. */
  GetResponse(text: string): Response {
    const [start, end] = [text.indexOf("{"), text.lastIndexOf("}")];
    const data = start >= 0 && end > start ? text.slice(start, end + 1) : text;
    try {
      const answer = JSON.parse(data) as { success?: boolean; helpid?: string };
      if (answer.success === true) return { success: true, iResObj: answer as UploadAnswer };
      return { success: false, stErrorDisInfo: `<br/>${answer.helpid ? lpk(answer.helpid) : data}` };
    } catch {
      return { success: false, stErrorDisInfo: data };
    }
  }

  /** Servers and proxies write these texts: only line breaks are markup in them. */
  ShowError(text: string, { fnCb }: { fnCb?: () => unknown } = {}): void {
    const done = fnCb ?? (() => this.fnFailureCb?.call(this.fnCbScope ?? this, this as unknown as FailedUpload));
    if (text === "") done();
    // what may have been done is no error
    else
      ShowInfo(
        lpk(text === lpk(unanswered) ? "Message" : "Error"),
        text.split("<br/>").map(escapeMarkup).join("<br/>"),
        done,
      );
  }
}
