/** The discussion of one record: its posts, the unsaved comment and its files. All views of the record share it. */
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

/** Longest time in ms until a response arrives. Each response contains the local changes that are older than this. */
const maxResponseTime = 70_000;

/** The last try to post. If it has failed and the user posts the same content again, the retry has the same token. */
interface PostAttempt {
  /** Ids of the files and the text; "" after a success. */
  content: string;
  stToken: string;
  text: string;
  /** Number of posts before the try. */
  nPosts: number;
}
interface UnsavedComment {
  text: string;
  attempt: PostAttempt;
  /** Missing if an earlier version of the client has saved the comment. */
  files?: PendingUpload[];
}
/** Comments that haven't been posted, by record. */
export type UnsavedComments = Record<string, UnsavedComment>;

type Read = Promise<Result<{ iDiz: CDiscuss }>>;
interface RefreshArguments {
  iDiz: CDiscuss;
  read(): Read;
  inFlight?: Read;
}

/** A new post, or an added or removed file. */
interface LocalChange {
  changedAt: number;
  /** Runs again after each response that may lack the change. Must do nothing if the record already contains it. */
  apply(iDiz: CDiscuss): void;
}

const isText = ({ stContent }: Post, text: string): boolean => normalizeSpaces(stContent) === normalizeSpaces(text);
const isSame = (post: Post, newPost: Post, unescapedText: string): boolean =>
  post._nAuthorUID === newPost._nAuthorUID && (isText(post, unescapedText) || isText(post, newPost.stContent));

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
  readonly upload: FileUpload;
  private iDiz = new CDiscuss();
  private localChanges: readonly LocalChange[] = [];
  private readonly refreshes = new LatestOnly();

  constructor(record: string, stAddAttUrl = "") {
    this.record = record;
    this.upload = new FileUpload({
      address: () => stAddAttUrl && uploadUrl(stAddAttUrl),
      sent: (result) => this.addFile(uploadedRow(result)),
    });
  }

  /** Shows a record that has just been read. It may lack the latest changes of this page, so they are applied again. */
  load(iDiz: CDiscuss): void {
    // ignore the response of an earlier refresh
    this.refreshes.cancel();
    this.iDiz = iDiz;
    this.localChanges = this.localChanges.filter(({ changedAt }) => changedAt > Date.now() - maxResponseTime);
    for (const { apply } of this.localChanges) apply(iDiz);
    this.show();
    this.clearPostedComment();
  }

  /**
   * Loads the record again. The response contains all local changes that were made before. `inFlight` is a request for
   * the record that has already been sent.
   */
  readonly refresh = refreshWithRetry(async ({ iDiz, read, inFlight }: RefreshArguments, isRetry) => {
    const earlierChanges = this.localChanges;
    const isLatest = this.refreshes.start();
    const result = await ((!isRetry && inFlight) || read());
    if (!result.bOk || !isLatest()) return result;
    this.localChanges = this.localChanges.filter((change) => !earlierChanges.includes(change));
    this.load(Object.assign(iDiz, result.value.iDiz));
    return result;
  });

  /** Removes the unsaved comment if it has been posted. This happens if a page was reloaded before the response. */
  private clearPostedComment(): void {
    const { text, nPosts } = this.attempt;
    const isPosted = (post: Post) => isText(post, text) && post._nAuthorUID === models().GetAppMgr().GetLoginUserId();
    if (text === "" || this.state.busy || !this.state.posts.slice(nPosts).some(isPosted)) return;
    this.editor.removePrefix(text);
    Object.assign(this.attempt, { content: "", text: "" });
  }

  private show(): void {
    this.state.posts = [...this.iDiz.gDizData];
    this.state.pending = [...this.iDiz.gPendingAtt];
  }

  private change(apply: LocalChange["apply"]): void {
    this.localChanges = [...this.localChanges, { changedAt: Date.now(), apply }];
    apply(this.iDiz);
    this.show();
  }

  addFile(row: AttachmentRow): void {
    this.change(({ gPendingAtt, gDizData }) => {
      // a post whose response got lost may already contain the file
      const isPosted = gDizData.some(({ gAtt }) => gAtt.some(({ stId }) => stId === row[0]));
      if (!isPosted && !gPendingAtt.some(([id]) => id === row[0])) gPendingAtt.push(row);
    });
  }

  removePendingFiles(ids: readonly string[]): void {
    this.change((iDiz) => {
      iDiz.gPendingAtt = iDiz.gPendingAtt.filter(([id]) => !ids.includes(id));
    });
  }

  /** Adds the new post, unless the record already contains it. `unescapedText` is the text that the user has typed. */
  addPost(makePost: (nSeq: number) => Post, unescapedText: string): void {
    const first = makePost(this.attempt.nPosts);
    this.change(({ gDizData }) => {
      const isThere = gDizData.slice(first.nSeq).some((post) => isSame(post, first, unescapedText));
      if (!isThere) gDizData.push(makePost(gDizData.length));
    });
  }
}

const threads = new Map<string, RecordThread>();
/** Comments that an earlier page has saved, and whose records haven't been opened yet. */
let unopened: UnsavedComments | undefined;

function collectUnsavedComments(): UnsavedComments {
  const open = [...threads].map(([record, { editor, attempt, upload }]): [string, UnsavedComment] => [
    record,
    { text: editor.GetValue(), attempt, files: [...upload.pending] },
  ]);
  const all = Object.entries({ ...unopened, ...Object.fromEntries(open) });
  const hasContent = ({ text, attempt, files = [] }: UnsavedComment) =>
    text !== "" || attempt.content !== "" || files.length > 0;
  return Object.fromEntries(all.filter(([, reply]) => hasContent(reply)));
}

export function threadOf(record: string, stAddAttUrl: string): RecordThread {
  unopened ??= registerUnsavedInput("replies", collectUnsavedComments) ?? {};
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
