/** What belongs to the discussion of one record: its posts, the reply that was begun and what is on its way, whoever shows them. */
import { shallowReactive } from "vue";
import { attachmentUrl } from "../app/address.ts";
import { models } from "../app/models.ts";
import type { PendingUpload } from "../app/pending-uploads.ts";
import { refreshWithRetry } from "../app/retry.ts";
import { registerUnsavedInput } from "../app/unsaved-input.ts";
import { uploadedRow } from "../attachments/attachments.ts";
import { FileUpload, uploadUrl } from "../attachments/file-upload.ts";
import type { AttachmentRow } from "../attachments/show-attachment.ts";
import { LatestOnly } from "../core/latest-only.ts";
import { normalizeSpaces } from "../core/text.ts";
import type { Result } from "../model/service.ts";
import { CMarkDownEditor } from "../ui/markdown-editor.ts";
import { CDiscuss, type Post } from "./discuss.ts";

/** No answer is on its way for longer: what is read after that knows of everything before. */
const longestResponse = 70_000;

/** The post on its way. After a failure it may have arrived all the same: unchanged, it is tried again as the same one. */
interface PostAttempt {
  /** "" when there is none. */
  content: string;
  stToken: string;
  text: string;
  nPosts: number;
}
interface UnsavedReply {
  text: string;
  attempt: PostAttempt;
  /** On their way to it. Earlier clients kept none. */
  files?: PendingUpload[];
}
/** Begun and not posted, by their records. */
export type UnsavedReplies = Record<string, UnsavedReply>;

type Read = Promise<Result<{ iDiz: CDiscuss }>>;
interface RefreshArguments {
  iDiz: CDiscuss;
  read(): Read;
  now?: Read;
}

interface LocalChange {
  at: number;
  /** May meet a record that has it already. */
  apply(iDiz: CDiscuss): void;
}

const isText = ({ stContent }: Post, text: string): boolean => normalizeSpaces(stContent) === normalizeSpaces(text);
const isSame = (one: Post, other: Post, written: string): boolean =>
  one._nAuthorUID === other._nAuthorUID && (isText(one, written) || isText(one, other.stContent));

export class RecordThread {
  readonly state = shallowReactive({ posts: [] as Post[], pending: [] as AttachmentRow[], busy: false });
  readonly editor = new CMarkDownEditor({
    fnLoadPic: () =>
      this.state.pending
        .filter(([, , type]) => type.startsWith("image/"))
        .map(([id, text]) => ({ src: attachmentUrl(id), text, stUrl: `/KVB/GEN/ATT/Retrive?att_id=${id}` })),
  });
  attempt: PostAttempt = { content: "", stToken: "", text: "", nPosts: 0 };
  readonly record: string;
  /** One for all views of the record. */
  readonly upload: FileUpload;
  private iDiz = new CDiscuss();
  private localChanges: readonly LocalChange[] = [];
  private readonly reads = new LatestOnly();

  constructor(record: string, stAddAttUrl = "") {
    this.record = record;
    this.upload = new FileUpload({
      address: () => stAddAttUrl && uploadUrl(stAddAttUrl),
      sent: (answer) => this.addFile(uploadedRow(answer)),
    });
  }

  /** The record as it was just read, perhaps before the last answers came. */
  load(iDiz: CDiscuss): void {
    // a read that was overtaken knows less
    this.reads.cancel();
    this.iDiz = iDiz;
    this.localChanges = this.localChanges.filter(({ at }) => at > Date.now() - longestResponse);
    for (const { apply } of this.localChanges) apply(iDiz);
    this.show();
    this.clearArrivedPost();
  }

  /** What is read from now on has all that is known here, in the server's own words. `now` is on its way already. */
  readonly refresh = refreshWithRetry(async ({ iDiz, read, now }: RefreshArguments, isAgain) => {
    const known = this.localChanges;
    const isNewest = this.reads.start();
    const answer = await ((!isAgain && now) || read());
    if (!answer.bOk || !isNewest()) return answer;
    this.localChanges = this.localChanges.filter((one) => !known.includes(one));
    this.load(Object.assign(iDiz, answer.value.iDiz));
    return answer;
  });

  /** The page before may have ended before it heard that its post is there. */
  private clearArrivedPost(): void {
    const { text, nPosts } = this.attempt;
    const isIt = (post: Post) => isText(post, text) && post._nAuthorUID === models().GetAppMgr().GetLoginUserId();
    if (text === "" || this.state.busy || !this.state.posts.slice(nPosts).some(isIt)) return;
    this.editor.removePrefix(text);
    Object.assign(this.attempt, { content: "", text: "" });
  }

  private show(): void {
    this.state.posts = [...this.iDiz.gDizData];
    this.state.pending = [...this.iDiz.gPendingAtt];
  }

  private change(apply: LocalChange["apply"]): void {
    this.localChanges = [...this.localChanges, { at: Date.now(), apply }];
    apply(this.iDiz);
    this.show();
  }

  addFile(row: AttachmentRow): void {
    this.change(({ gPendingAtt, gDizData }) => {
      // a post whose answer got lost has taken it along
      const isPosted = gDizData.some(({ gAtt }) => gAtt.some(({ stId }) => stId === row[0]));
      if (!isPosted && !gPendingAtt.some(([id]) => id === row[0])) gPendingAtt.push(row);
    });
  }

  removePendingFiles(ids: readonly string[]): void {
    this.change((iDiz) => {
      iDiz.gPendingAtt = iDiz.gPendingAtt.filter(([id]) => !ids.includes(id));
    });
  }

  /** `written`: as the server has it. The record may have been read with it since it was sent. */
  addPost(make: (nSeq: number) => Post, written: string): void {
    const first = make(this.attempt.nPosts);
    this.change(({ gDizData }) => {
      const isThere = gDizData.slice(first.nSeq).some((post) => isSame(post, first, written));
      if (!isThere) gDizData.push(make(gDizData.length));
    });
  }
}

const threads = new Map<string, RecordThread>();
/** What the page before has left, until somebody opens its record. */
let unopened: UnsavedReplies | undefined;

function unsavedReplies(): UnsavedReplies {
  const open = [...threads].map(([record, { editor, attempt, upload }]): [string, UnsavedReply] => [
    record,
    { text: editor.GetValue(), attempt, files: [...upload.pending] },
  ]);
  const all = Object.entries({ ...unopened, ...Object.fromEntries(open) });
  const isBegun = ({ text, attempt, files = [] }: UnsavedReply) => text !== "" || attempt.content !== "" || files.length > 0;
  return Object.fromEntries(all.filter(([, reply]) => isBegun(reply)));
}

/** The same one for each view of a record. */
export function threadOf(record: string, stAddAttUrl: string): RecordThread {
  unopened ??= registerUnsavedInput("replies", unsavedReplies) ?? {};
  const thread = threads.get(record) ?? new RecordThread(record, stAddAttUrl);
  if (!threads.has(record)) {
    threads.set(record, thread);
    const reply = unopened[record];
    if (reply) {
      thread.attempt = reply.attempt;
      thread.editor.SetValue(reply.text);
      thread.upload.resume(reply.files);
    }
  }
  return thread;
}
