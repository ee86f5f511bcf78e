/** Uploads for third-party modules, which may run steps on a task queue before a file is sent. */
import { AttPanel as OwnAttPanel } from "../../attachments/attachment-panel.ts";
import {
  FileUpload,
  parseUploadResponse,
  shouldUsePhonePicker,
  showUploadError,
  type UploadResult,
  uploadUrl,
} from "../../attachments/file-upload.ts";
import { GetMimetypeByFileName, getMimeTypesByExtension } from "../../attachments/mime-types.ts";
import { RequestQueue } from "./task-queue.ts";

interface SentFile {
  result: UploadResult;
  /** Address to which the file was sent. It names the file's record, as the page may show another record by now. */
  stUrl: string;
}

export interface FailedUpload {
  /** Sends the same file to the same address again. */
  fnUpload(again: { bIsReupload: true; fnUploadSuccess?(result: UploadResult): void }): Promise<void>;
  iFile: File;
}

export class CFileUpload extends FileUpload {
  stDomId = ""; // id of the element whose tap opens the file dialog
  stUrl = ""; // address to which files are sent
  bCreateRegist = true; // calls `RegistFileUpload` in the constructor
  bUseNativeFileSystem = true; // false: also uses the browser's file dialog in the phone app
  nCameraDirection = 0; // 0: the back camera, 1: the front one
  iHeader?: Record<string, string>;
  /** Called before the file dialog opens. Returning false cancels it. */
  fnBeforeClickCb?: (upload: CFileUpload) => unknown;
  /** Called before the upload. Must call `queue.GoNext()` to continue. */
  fnBeforeChangeCb?: (queue: RequestQueue) => void;
  fnSuccessCb?: (sent: SentFile) => void;
  fnFailureCb?: (failure: FailedUpload | CFileUpload) => void;
  fnCbScope: unknown; // `this` in the callbacks
  readonly imgMimetype = getMimeTypesByExtension();

  constructor(options: Partial<CFileUpload> = {}) {
    super({
      useBrowserDialog: options.bUseNativeFileSystem === false,
      camera: options.nCameraDirection,
      headers: options.iHeader,
      mayChoose: () => this.fnBeforeClickCb?.call(this.callbackScope, this) !== false,
      address: () => this.stUrl,
      sent: (result, stUrl) => this.fnSuccessCb?.call(this.callbackScope, { result, stUrl }),
      failed: (iFile, send) => {
        const retryUpload: FailedUpload["fnUpload"] = async ({ fnUploadSuccess }) => {
          const response = await send();
          if (response) fnUploadSuccess?.(response);
        };
        this.fnFailureCb?.call(this, { fnUpload: retryUpload, iFile });
      },
    });
    Object.assign(this, options);
    if (this.stDomId && this.bCreateRegist) this.RegistFileUpload();
  }

  private get callbackScope(): unknown {
    return this.fnCbScope ?? this;
  }

  GetMimetypeByFileName = GetMimetypeByFileName;
  GetResponse = parseUploadResponse;

  FormatUrl = (url: string, { bAddQueryString = true } = {}): string => (bAddQueryString ? uploadUrl(url) : url);

  SetUrl(url: string, options?: { bAddQueryString?: boolean }): void {
    this.stUrl = this.FormatUrl(url, options);
  }

  ShowError(text: string, { fnCb }: { fnCb?: () => unknown } = {}): void {
    void showUploadError(text).then(fnCb ?? (() => this.fnFailureCb?.call(this.callbackScope, this)));
  }

  override async upload(chosen: File): Promise<boolean> {
    await new Promise<void>((resolve) => {
      const queue = new RequestQueue(() => resolve());
      if (this.fnBeforeChangeCb) queue.PrependTask(() => this.fnBeforeChangeCb?.(queue));
      queue.GoNext();
    });
    return super.upload(chosen);
  }

  /** Lets users choose a file with a tap on the element. */
  RegistFileUpload(): void {
    if (shouldUsePhonePicker(this.options)) this.RegistFileUploadForNativeFileSystem();
    else this.RegistFileUploadForFormData();
  }

  /** Opens the phone app's file picker after a tap on the element. */
  RegistFileUploadForNativeFileSystem(): void {
    document.getElementById(this.stDomId)?.addEventListener("click", () => this.chooseFile(() => {}));
  }

  /** Puts an invisible label over the element. A tap on it opens the file dialog. */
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
    input.addEventListener("change", () => this.uploadChosenFile(input));
  }
}

interface AttPanelOptions {
  fnBeforeChangeCb?(upload: CFileUpload, queue: RequestQueue): void;
  /** Called after an upload. Without this function, attachments can't be added. */
  fnSendFileSuccess?(sent: SentFile): void;
  fnRemoveCb?(id: string, removed: () => void): void;
}

export class AttPanel extends OwnAttPanel {
  constructor({ fnBeforeChangeCb, fnSendFileSuccess, fnRemoveCb }: AttPanelOptions = {}) {
    const upload: CFileUpload = new CFileUpload({
      fnBeforeChangeCb: (queue) => fnBeforeChangeCb?.(upload, queue),
      fnSuccessCb: fnSendFileSuccess,
    });
    super({
      upload: fnSendFileSuccess && upload,
      remove: (id) => new Promise((resolve) => fnRemoveCb?.(id, () => resolve(true))),
    });
  }
}
