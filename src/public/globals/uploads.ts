/** Uploads as modules of others make them: what they do about a chosen file is a step on a task queue. */
import { AttPanel as OwnAttPanel } from "../../discussion/attachment-panel.ts";
import {
  FileUpload,
  isOnPhone,
  readUploadAnswer,
  tellUploadFailure,
  type UploadAnswer,
  uploadUrl,
} from "../../discussion/file-upload.ts";
import { GetMimetypeByFileName, mimeTypesByExtension } from "../../discussion/mime-types.ts";
import { RequestQueue } from "./task-queue.ts";

interface SentFile {
  result: UploadAnswer;
  /** Where the file went: the page may show another record by now. */
  stUrl: string;
}

export interface FailedUpload {
  /** Sends the same file to the same address again. */
  fnUpload(again: { bIsReupload: true; fnUploadSuccess?(result: UploadAnswer): void }): Promise<void>;
  iFile: File;
}

export class CFileUpload extends FileUpload {
  /** The element whose taps begin a choice. */
  stDomId = "";
  stUrl = "";
  bCreateRegist = true;
  /** false: in the phone app too, files are chosen as in a browser. */
  bUseNativeFileSystem = true;
  /** 0: the back camera, 1: the front one. */
  nCameraDirection = 0;
  iHeader?: Record<string, string>;
  /** Exactly false stops the choice. */
  fnBeforeClickCb?: (upload: CFileUpload) => unknown;
  /** The upload goes on when this moves the queue on. */
  fnBeforeChangeCb?: (queue: RequestQueue) => void;
  fnSuccessCb?: (sent: SentFile) => void;
  fnFailureCb?: (failure: FailedUpload | CFileUpload) => void;
  fnCbScope: unknown;
  readonly imgMimetype = mimeTypesByExtension();

  constructor(given: Partial<CFileUpload> = {}) {
    super({
      isAsInBrowser: given.bUseNativeFileSystem === false,
      camera: given.nCameraDirection,
      headers: given.iHeader,
      mayChoose: () => this.fnBeforeClickCb?.call(this.scope, this) !== false,
      address: () => this.stUrl,
      sent: (result, stUrl) => this.fnSuccessCb?.call(this.scope, { result, stUrl }),
      failed: (iFile, send) => {
        const fnUpload: FailedUpload["fnUpload"] = async ({ fnUploadSuccess }) => {
          const answer = await send();
          if (answer) fnUploadSuccess?.(answer);
        };
        this.fnFailureCb?.call(this, { fnUpload, iFile });
      },
    });
    Object.assign(this, given);
    if (this.stDomId && this.bCreateRegist) this.RegistFileUpload();
  }

  private get scope(): never {
    return (this.fnCbScope ?? this) as never;
  }

  GetMimetypeByFileName = GetMimetypeByFileName;
  GetResponse = readUploadAnswer;

  FormatUrl = (url: string, { bAddQueryString = true } = {}): string => (bAddQueryString ? uploadUrl(url) : url);

  SetUrl(url: string, o?: { bAddQueryString?: boolean }): void {
    this.stUrl = this.FormatUrl(url, o);
  }

  ShowError(text: string, { fnCb }: { fnCb?: () => unknown } = {}): void {
    void tellUploadFailure(text).then(fnCb ?? (() => this.fnFailureCb?.call(this.scope, this)));
  }

  override async upload(chosen: File): Promise<boolean> {
    await new Promise<void>((goOn) => {
      const queue = new RequestQueue(() => goOn());
      if (this.fnBeforeChangeCb) queue.PrependTask(() => this.fnBeforeChangeCb?.(queue));
      queue.GoNext();
    });
    return super.upload(chosen);
  }

  RegistFileUpload(): void {
    if (isOnPhone(this.options)) this.RegistFileUploadForNativeFileSystem();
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
      if (!this.options.mayChoose?.()) event.preventDefault();
    });
    input.addEventListener("click", (event) => event.stopPropagation());
    input.addEventListener("change", () => this.takeChosen(input));
  }
}

interface AttachmentOptions {
  fnBeforeChangeCb?(upload: CFileUpload, queue: RequestQueue): void;
  /** Without it the attachments are only shown. */
  fnSendFileSuccess?(sent: SentFile): void;
  fnRemoveCb?(id: string, removed: () => void): void;
}

export class AttPanel extends OwnAttPanel {
  constructor({ fnBeforeChangeCb, fnSendFileSuccess, fnRemoveCb }: AttachmentOptions = {}) {
    const upload: CFileUpload = new CFileUpload({
      fnBeforeChangeCb: (queue) => fnBeforeChangeCb?.(upload, queue),
      fnSuccessCb: fnSendFileSuccess,
    });
    super({
      upload: fnSendFileSuccess && upload,
      remove: (id) => new Promise((answer) => fnRemoveCb?.(id, () => answer(true))),
    });
  }
}
