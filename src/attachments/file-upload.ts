/** The one way for files to the server. */
import { shallowReactive } from "vue";
import { GetXhrQueryString, serverUrl } from "../app/address.ts";
import { ShowInfo } from "../app/boxes.ts";
import { GetLocale } from "../app/locale.ts";
import { lpk } from "../app/lpk.ts";
import { type PendingUpload, PendingUploads } from "../app/pending-uploads.ts";
import { phone } from "../app/phone.ts";
import { timeoutErrorId } from "../app/reply.ts";
import { shareInFlight } from "../core/shared-work.ts";
import { escapeHtml, makeToken } from "../core/text.ts";
import { sendInSession } from "../net/exchange.ts";
import { foreignHtmlError } from "../net/foreign-html.ts";
import { type Reply, timeoutReply } from "../net/transport.ts";
import { GetMimetypeByFileName } from "./mime-types.ts";

export interface UploadAnswer {
  success: true;
  /** A config tree in CSV form. */
  result: string;
}

/** Sends a file, to the same address however often; null when that has failed, and the user has read why. */
export type SendFile = () => Promise<UploadAnswer | null>;

interface FileDetails {
  /** Tells the server more about the file. */
  headers?: Record<string, string>;
  /** By which the server knows it when it comes once more; made here without it. */
  token?: string;
  /** Names the file anew at each try. */
  nameNow?(): string;
  /** The one that the server expects of a browser, although this is the phone app. */
  isAsInBrowser?: boolean;
  /** Whoever has other words for a failure than a box of its own; done when they have been read. */
  tell?(text: string): Promise<void>;
}

export interface UploadOptions extends FileDetails {
  /** 0: the back camera, 1: the front one. */
  camera?: number;
  picturesOnly?: boolean;
  /** Asked at the tap. */
  mayChoose?(): boolean;
  /** Where a file goes that has just been chosen: `uploadUrl` of its record's place; null for nowhere. */
  address?(): string | null | Promise<string | null>;
  /** `url` is where it went: the page may show another record by now. */
  sent?(answer: UploadAnswer, url: string): void;
  failed?(file: File, again: SendFile): void;
  /** In place of the three, for whoever sends files in a way of their own; says whether it has arrived. */
  sendInstead?(file: File): Promise<boolean>;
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
  if (reply === timeoutReply) return lpk(timeoutErrorId);
  if (reply.status === 0) return refused;
  // the answer may stand in a page of our own
  const foreign = reply.text.includes('"success"') ? "" : foreignHtmlError(reply);
  if (foreign || reply.status === 200) return foreign && lpk(foreign);
  const key = reply.header("X-HelpID") ?? refusals[reply.status] ?? (reply.text === "" ? "err.network" : "");
  return key && lpk(key);
}

const withType = (file: File): File =>
  file.type ? file : new File([file], file.name, { type: GetMimetypeByFileName(file.name) });

export const uploadUrl = (url: string): string =>
  `${url}${url.includes("?") ? "" : GetXhrQueryString()}&locale=${GetLocale()}&result_format=ext`;

/** The answer may be wrapped in a page. */
export function readUploadAnswer(text: string): Response {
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

function answerOf(reply: Reply): Response {
  const answer = readUploadAnswer(reply.text);
  // our server gives the reason in its answer
  if (answer.success || reply.text.includes('"helpid"')) return answer;
  return { success: false, stErrorDisInfo: reasonOf(reply) || answer.stErrorDisInfo };
}

/** Until the user has read it. Servers and proxies write these texts: only line breaks are markup in them. */
export async function tellUploadFailure(text: string): Promise<void> {
  if (text === "") return;
  // what may have been done is no error
  const title = lpk(text === lpk(timeoutErrorId) ? "Message" : "Error");
  const markup = text.split("<br/>").map(escapeHtml).join("<br/>");
  await new Promise<void>((read) => ShowInfo(title, markup, () => read()));
}

export const isOnPhone = ({ isAsInBrowser }: FileDetails): boolean => phone() !== null && !isAsInBrowser;

async function post(file: File, url: string, token: string, o: FileDetails): Promise<Response> {
  try {
    // a file that has gone since it was chosen says so here; the request would only break off
    await file.slice(0, 1).arrayBuffer();
    const body = new FormData();
    body.append(isOnPhone(o) ? "file" : "fileupload", file, o.nameNow?.() ?? file.name);
    const request = { method: "POST", url: serverUrl(url), headers: { ...o.headers, "X-Token": token }, body };
    return answerOf(await sendInSession(() => request));
  } catch (error) {
    return { success: false, stErrorDisInfo: String(error) };
  }
}

export function fileSender(file: File, url: string, o: FileDetails = {}): SendFile {
  // the server may have it already when an answer got lost
  const token = o.token ?? makeToken();
  return async () => {
    const answer = await post(withType(file), url, token, o);
    if (answer.success) return answer.iResObj;
    await (o.tell ?? tellUploadFailure)(answer.stErrorDisInfo);
    return null;
  };
}

/** What stands behind a `FilePick`: one choice of files, and their way to its owner's place on the server. */
export class FileUpload {
  /** How many files are on their way. */
  readonly state = shallowReactive({ sending: 0 });
  readonly options: UploadOptions;
  /** For the next page, which sends them on. */
  readonly pending = new PendingUploads();
  private underWay: Promise<unknown> = Promise.resolve();
  private failures = 0;

  constructor(options: UploadOptions = {}) {
    this.options = options;
  }

  /** A tap: the phone asks for the source, a browser opens its own choice of files. */
  start(browse: () => void): void {
    if (this.options.mayChoose?.() === false) return;
    if (isOnPhone(this.options)) void this.chooseOnPhone();
    else browse();
  }

  /** A second tap on the way to the menu opens no second one. */
  private readonly chooseOnPhone = shareInFlight(async () => {
    const file = await this.pickOnPhone().catch((error) => tellUploadFailure(String(error)));
    if (file) void this.upload(file);
  });

  private async pickOnPhone(): Promise<File | null | undefined> {
    const { choose } = await import("../ui/choose.ts");
    const source = await choose([
      { value: "library" as const, text: lpk("Select a file") },
      { value: "camera" as const, text: lpk("Take a photo") },
    ]);
    return source && phone()?.pickFile(source, this.options.camera ?? 0);
  }

  /** What was chosen in a browser; the same file can be chosen again. */
  takeChosen(input: HTMLInputElement): void {
    const file = input.files?.[0];
    input.value = "";
    if (file) void this.upload(file);
  }

  /** Counts from the choice on: its owner may first have to make the record that the file belongs to. */
  upload(chosen: File): Promise<boolean> {
    return this.begin(this.sendChosen(withType(chosen)));
  }

  /** What was on its way as the page before ended. The server may have it already. */
  sendOn(all: Iterable<PendingUpload> = []): void {
    for (const kept of all) void this.begin(this.sendKept(kept));
  }

  private begin(sending: Promise<boolean>): Promise<boolean> {
    const work = this.count(sending);
    this.underWay = Promise.allSettled([this.underWay, work]);
    return work;
  }

  private async sendChosen(file: File): Promise<boolean> {
    const { picturesOnly, sendInstead } = this.options;
    if (picturesOnly && !file.type.startsWith("image/")) {
      void tellUploadFailure(lpk("err.att.no_picture"));
      return false;
    }
    if (sendInstead) return sendInstead(file);
    const kept = { stToken: makeToken(), name: file.name };
    this.pending.start(kept, file);
    return this.send(kept, file);
  }

  private async sendKept(kept: PendingUpload): Promise<boolean> {
    const file = await this.pending.resume(kept);
    if (file) return this.send(kept, file);
    await (this.options.tell ?? tellUploadFailure)(`${kept.name}<br/>${lpk("err.att.no_file")}`);
    return false;
  }

  private async send(kept: PendingUpload, file: File): Promise<boolean> {
    const { address, sent, failed } = this.options;
    try {
      const url = await address?.();
      if (!url) return false;
      const send = fileSender(file, url, { ...this.options, token: kept.stToken });
      const answer = await send();
      if (answer) sent?.(answer, url);
      else failed?.(file, send);
      return answer !== null;
    } finally {
      this.pending.finish(kept);
    }
  }

  private async count(work: Promise<boolean>): Promise<boolean> {
    this.state.sending += 1;
    let hasArrived = false;
    try {
      hasArrived = await work;
      return hasArrived;
    } finally {
      this.state.sending -= 1;
      if (!hasArrived) this.failures += 1;
    }
  }

  /** When nothing is on its way any more: whether all has gone well since the question. */
  settled = async (): Promise<boolean> => {
    const { failures } = this;
    while (this.state.sending > 0) await this.underWay;
    return failures === this.failures;
  };
}
