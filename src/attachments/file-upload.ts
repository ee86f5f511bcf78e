/** Lets the user choose files, uploads them, and shows errors. */
import { shallowReactive } from "vue";
import { makeCacheBustingQuery, serverUrl } from "../app/address.ts";
import { ShowInfo } from "../app/boxes.ts";
import { GetLocale } from "../app/locale.ts";
import { lpk } from "../app/lpk.ts";
import { type PendingUpload, PendingUploads } from "../app/pending-uploads.ts";
import { phone } from "../app/phone.ts";
import { timeoutErrorId } from "../app/reply.ts";
import { shareInFlight } from "../core/shared-work.ts";
import { escapeHtml, makeToken } from "../core/text.ts";
import { sendInSession } from "../net/exchange.ts";
import { findProxyErrorId } from "../net/proxy-page.ts";
import { type Reply, timeoutReply } from "../net/transport.ts";
import { GetMimetypeByFileName } from "./mime-types.ts";

export interface UploadResult {
  success: true;
  /** A config tree in CSV form. */
  result: string;
}

/**
 * Uploads a file. After a failure, returns null as soon as the user has closed the error box. Another call is a retry.
 */
export type SendFile = () => Promise<UploadResult | null>;

interface FileSendOptions {
  headers?: Record<string, string>;
  /** The server stores a file only once for each token. By default, a new token is made. */
  token?: string;
  /** Called for each try. By default, the file keeps its name. */
  makeFileName?(): string;
  /** If true, the phone app uses the browser's file dialog, and the same form field as a browser. */
  useBrowserDialog?: boolean;
  /** Replaces the error box. Resolves when the user has read the text. */
  showError?(text: string): Promise<void>;
}

export interface UploadOptions extends FileSendOptions {
  /** 0: the back camera, 1: the front one. */
  camera?: number;
  picturesOnly?: boolean;
  /** Called when the user taps. If it returns false, no file can be chosen. */
  mayChoose?(): boolean;
  /** Called for each chosen file. Must return an address made by `uploadUrl`, or null to cancel the upload. */
  address?(): string | null | Promise<string | null>;
  /** `url` is the address of the upload. It identifies the record, because the page may already show another one. */
  sent?(result: UploadResult, url: string): void;
  failed?(file: File, retry: SendFile): void;
  /** Used instead of `address`, `sent` and `failed`. Returns true if the file has been uploaded. */
  customSend?(file: File): Promise<boolean>;
}

type UploadResponse = { success: true; iResObj: UploadResult } | { success: false; stErrorDisInfo: string };

const connectionRefusedText = "Failed to load resource: net::ERR_CONNECTION_REFUSED";

/** Keys of the error texts for responses without an `X-HelpID`, by status. */
const errorIdsByStatus: Record<number, string> = {
  401: "err.websvo.invalid_session",
  413: "err.websvo.too_large",
  600: "err.websvo.busy",
};

function errorTextOf(reply: Reply): string {
  if (reply === timeoutReply) return lpk(timeoutErrorId);
  if (reply.status === 0) return connectionRefusedText;
  // the server may wrap its response in HTML
  const proxyErrorId = reply.text.includes('"success"') ? "" : findProxyErrorId(reply);
  if (proxyErrorId || reply.status === 200) return proxyErrorId && lpk(proxyErrorId);
  const errorId =
    reply.header("X-HelpID") ?? errorIdsByStatus[reply.status] ?? (reply.text === "" ? "err.network" : "");
  return errorId && lpk(errorId);
}

const addMissingType = (file: File): File =>
  file.type ? file : new File([file], file.name, { type: GetMimetypeByFileName(file.name) });

/** Adds the parameters that each upload needs to the address. */
export const uploadUrl = (recordUrl: string): string =>
  `${recordUrl}${recordUrl.includes("?") ? "" : makeCacheBustingQuery()}&locale=${GetLocale()}&result_format=ext`;

/** Reads the JSON of a response, which may be wrapped in HTML. */
export function parseUploadResponse(text: string): UploadResponse {
  const [start, end] = [text.indexOf("{"), text.lastIndexOf("}")];
  const jsonText = start >= 0 && end > start ? text.slice(start, end + 1) : text;
  try {
    const response = JSON.parse(jsonText) as { success?: boolean; helpid?: string };
    if (response.success === true) return { success: true, iResObj: response as UploadResult };
    return { success: false, stErrorDisInfo: `<br/>${response.helpid ? lpk(response.helpid) : jsonText}` };
  } catch {
    return { success: false, stErrorDisInfo: jsonText };
  }
}

function toUploadResponse(reply: Reply): UploadResponse {
  const response = parseUploadResponse(reply.text);
  if (response.success || reply.text.includes('"helpid"')) return response;
  return { success: false, stErrorDisInfo: errorTextOf(reply) || response.stErrorDisInfo };
}

/** Resolves when the user has closed the box. The text may come from a proxy, so only `<br/>` is treated as markup. */
export async function showUploadError(text: string): Promise<void> {
  if (text === "") return;
  // a timeout isn't shown as an error, because the server may have stored the file
  const boxTitle = lpk(text === lpk(timeoutErrorId) ? "Message" : "Error");
  const errorMarkup = text.split("<br/>").map(escapeHtml).join("<br/>");
  await new Promise<void>((resolve) => ShowInfo(boxTitle, errorMarkup, () => resolve()));
}

export const shouldUsePhonePicker = ({ useBrowserDialog }: FileSendOptions): boolean =>
  phone() !== null && !useBrowserDialog;

async function postFile(file: File, url: string, token: string, options: FileSendOptions): Promise<UploadResponse> {
  try {
    // throws if the file has been deleted since it was chosen: the request would only fail without a reason
    await file.slice(0, 1).arrayBuffer();
    const formData = new FormData();
    formData.append(shouldUsePhonePicker(options) ? "file" : "fileupload", file, options.makeFileName?.() ?? file.name);
    const request = {
      method: "POST",
      url: serverUrl(url),
      headers: { ...options.headers, "X-Token": token },
      body: formData,
    };
    return toUploadResponse(await sendInSession(() => request));
  } catch (error) {
    return { success: false, stErrorDisInfo: String(error) };
  }
}

export function makeFileSender(file: File, url: string, options: FileSendOptions = {}): SendFile {
  // all tries have the same token, because the server may have stored the file although its response got lost
  const uploadToken = options.token ?? makeToken();
  return async () => {
    const response = await postFile(addMissingType(file), url, uploadToken, options);
    if (response.success) return response.iResObj;
    await (options.showError ?? showUploadError)(response.stErrorDisInfo);
    return null;
  };
}

/** Uploads the files that the user chooses with a `FilePick`. */
export class FileUpload {
  readonly state = shallowReactive({
    /** Number of files in flight. */
    sending: 0,
  });
  readonly options: UploadOptions;
  /** Saved with the unsaved input, so that the next page can continue these uploads by `resume`. */
  readonly pendingUploads = new PendingUploads();
  private allUploadsPromise: Promise<unknown> = Promise.resolve();
  private failedUploadCount = 0;

  constructor(options: UploadOptions = {}) {
    this.options = options;
  }

  /**
   * Call this when the user taps. In a browser, it calls `openDialog`. In the phone app, it offers library and camera.
   */
  chooseFile(openDialog: () => void): void {
    if (this.options.mayChoose?.() === false) return;
    if (shouldUsePhonePicker(this.options)) void this.uploadFromPhone();
    else openDialog();
  }

  private readonly uploadFromPhone = shareInFlight(async () => {
    const file = await this.pickFileOnPhone().catch((error) => showUploadError(String(error)));
    if (file) void this.upload(file);
  });

  private async pickFileOnPhone(): Promise<File | null | undefined> {
    const { chooseFromSheet } = await import("../ui/choose.ts");
    const fileSource = await chooseFromSheet([
      { value: "library" as const, text: lpk("Select a file") },
      { value: "camera" as const, text: lpk("Take a photo") },
    ]);
    return fileSource && phone()?.pickPhotoOrVideo(fileSource, this.options.camera ?? 0);
  }

  /** Uploads the file of an `<input type="file">`. */
  uploadChosenFile(input: HTMLInputElement): void {
    const file = input.files?.[0];
    // otherwise the browser fires no event if the user chooses the same file again
    input.value = "";
    if (file) void this.upload(file);
  }

  /** Returns true if the file has been uploaded. */
  upload(chosen: File): Promise<boolean> {
    return this.trackUpload(this.startUpload(addMissingType(chosen)));
  }

  /** Continues uploads that were interrupted by a reload. */
  resumeUploads(uploads: Iterable<PendingUpload> = []): void {
    for (const upload of uploads) void this.trackUpload(this.resumeUpload(upload));
  }

  private async startUpload(file: File): Promise<boolean> {
    const { picturesOnly, customSend } = this.options;
    if (picturesOnly && !file.type.startsWith("image/")) {
      void showUploadError(lpk("err.att.no_picture"));
      return false;
    }
    if (customSend) return customSend(file);
    const pendingUpload = { stToken: makeToken(), name: file.name };
    this.pendingUploads.addAndStore(pendingUpload, file);
    return this.uploadAndRunCallbacks(pendingUpload, file);
  }

  private async resumeUpload(upload: PendingUpload): Promise<boolean> {
    const file = await this.pendingUploads.restoreFile(upload);
    if (file) return this.uploadAndRunCallbacks(upload, file);
    await (this.options.showError ?? showUploadError)(`${upload.name}<br/>${lpk("err.att.no_file")}`);
    return false;
  }

  private async uploadAndRunCallbacks(upload: PendingUpload, file: File): Promise<boolean> {
    const { address, sent, failed } = this.options;
    try {
      const url = await address?.();
      if (!url) return false;
      const sendFile = makeFileSender(file, url, { ...this.options, token: upload.stToken });
      const uploadResult = await sendFile();
      if (uploadResult) sent?.(uploadResult, url);
      else failed?.(file, sendFile);
      return uploadResult !== null;
    } finally {
      this.pendingUploads.forget(upload);
    }
  }

  /** Counts an upload as in flight as soon as its file is chosen, because the record may have to be created first. */
  private trackUpload(upload: Promise<boolean>): Promise<boolean> {
    const runningUpload = this.countRunningUpload(upload);
    this.allUploadsPromise = Promise.allSettled([this.allUploadsPromise, runningUpload]);
    return runningUpload;
  }

  private async countRunningUpload(upload: Promise<boolean>): Promise<boolean> {
    this.state.sending += 1;
    let isUploaded = false;
    try {
      isUploaded = await upload;
      return isUploaded;
    } finally {
      this.state.sending -= 1;
      if (!isUploaded) this.failedUploadCount += 1;
    }
  }

  /** Waits until no upload is in flight. Returns false if one has failed since the call. */
  waitForUploads = async (): Promise<boolean> => {
    const { failedUploadCount } = this;
    while (this.state.sending > 0) await this.allUploadsPromise;
    return failedUploadCount === this.failedUploadCount;
  };
}
