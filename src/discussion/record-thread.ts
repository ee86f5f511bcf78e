/** The discussion of one record: its posts, the unsaved comment and its files. All views of the record share it. */
import { shallowReactive } from "vue";
import { attachmentUrl } from "../app/address.ts";
import { models } from "../app/models.ts";
import type { PendingUpload } from "../app/pending-uploads.ts";
import { refreshWithRetry } from "../app/retry.ts";
import { registerAndRestoreInput } from "../app/unsaved-input.ts";
import { uploadedRow } from "../attachments/attachments.ts";
import { FileUpload, uploadUrl } from "../attachments/file-upload.ts";
import type { AttachmentRow } from "../attachments/show-attachment.ts";
import { LatestOnly } from "../core/latest-only.ts";
import { normalizeSpaces } from "../core/text.ts";
import type { Result } from "../model/service.ts";
import { CMarkDownEditor } from "../ui/markdown-editor.ts";
import { CDiscuss, type Post } from "./discuss.ts";

/** Longest time until a response arrives. Each response contains the local changes that are older than this. */
const maxResponseTimeMs = 70_000;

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

type DiscussionRequest = Promise<Result<{ iDiz: CDiscuss }>>;
interface RefreshArguments {
  iDiz: CDiscuss;
  read(): DiscussionRequest;
  requestInFlight?: DiscussionRequest;
}

/** A new post, or an added or removed file. */
interface LocalChange {
  changedAt: number;
  /** Runs again after each response that may lack the change. Must do nothing if the record already contains it. */
  apply(iDiz: CDiscuss): void;
}

const hasSameText = ({ stContent }: Post, text: string): boolean =>
  normalizeSpaces(stContent) === normalizeSpaces(text);
const isSamePost = (post: Post, newPost: Post, unescapedText: string): boolean =>
  post._nAuthorUID === newPost._nAuthorUID &&
  (hasSameText(post, unescapedText) || hasSameText(post, newPost.stContent));

export class RecordThread {
  readonly state = shallowReactive({ posts: [] as Post[], pendingFiles: [] as AttachmentRow[], isPosting: false });
  readonly editor = new CMarkDownEditor({
    fnLoadPic: () =>
      this.state.pendingFiles
        .filter(([, , type]) => type.startsWith("image/"))
        .map(([id, text]) => ({ src: attachmentUrl(id), text, stUrl: `/KVB/GEN/ATT/Retrive?att_id=${id}` })),
  });
  lastPostAttempt: PostAttempt = { content: "", stToken: "", text: "", nPosts: 0 };
  readonly recordKey: string;
  readonly upload: FileUpload;
  private discussion = new CDiscuss();
  private localChanges: readonly LocalChange[] = [];
  private readonly refreshTracker = new LatestOnly();

  constructor(record: string, stAddAttUrl = "") {
    this.recordKey = record;
    this.upload = new FileUpload({
      address: () => stAddAttUrl && uploadUrl(stAddAttUrl),
      sent: (result) => this.addPendingFile(uploadedRow(result)),
    });
  }

  /** Shows a record that has just been read. It may lack the latest changes of this page, so they are applied again. */
  showDiscussion(iDiz: CDiscuss): void {
    // ignore the response of an earlier refresh
    this.refreshTracker.cancel();
    this.discussion = iDiz;
    this.localChanges = this.localChanges.filter(({ changedAt }) => changedAt > Date.now() - maxResponseTimeMs);
    for (const { apply } of this.localChanges) apply(iDiz);
    this.copyDiscussionToState();
    this.clearEditorIfPosted();
  }

  /**
   * Loads the record again. The response contains all local changes that were made before. `requestInFlight` is a request for
   * the record that has already been sent.
   */
  readonly refresh = refreshWithRetry(async ({ iDiz, read, requestInFlight }: RefreshArguments, isRetry) => {
    const earlierChanges = this.localChanges;
    const isLatestRefresh = this.refreshTracker.start();
    const refreshResult = await ((!isRetry && requestInFlight) || read());
    if (!refreshResult.bOk || !isLatestRefresh()) return refreshResult;
    this.localChanges = this.localChanges.filter((change) => !earlierChanges.includes(change));
    this.showDiscussion(Object.assign(iDiz, refreshResult.value.iDiz));
    return refreshResult;
  });

  /** Removes the unsaved comment if it has been posted. This happens if a page was reloaded before the response. */
  private clearEditorIfPosted(): void {
    const { text, nPosts } = this.lastPostAttempt;
    const isPostOfLastAttempt = (post: Post) =>
      hasSameText(post, text) && post._nAuthorUID === models().getLoggedInUserMgr().GetLoginUserId();
    if (text === "" || this.state.isPosting || !this.state.posts.slice(nPosts).some(isPostOfLastAttempt)) return;
    this.editor.removePrefix(text);
    Object.assign(this.lastPostAttempt, { content: "", text: "" });
  }

  private copyDiscussionToState(): void {
    this.state.posts = [...this.discussion.gDizData];
    this.state.pendingFiles = [...this.discussion.gPendingAtt];
  }

  private applyLocalChange(apply: LocalChange["apply"]): void {
    this.localChanges = [...this.localChanges, { changedAt: Date.now(), apply }];
    apply(this.discussion);
    this.copyDiscussionToState();
  }

  addPendingFile(row: AttachmentRow): void {
    this.applyLocalChange(({ gPendingAtt, gDizData }) => {
      // a post whose response got lost may already contain the file
      const isFileInPost = gDizData.some(({ gAtt }) => gAtt.some(({ stId }) => stId === row[0]));
      if (!isFileInPost && !gPendingAtt.some(([id]) => id === row[0])) gPendingAtt.push(row);
    });
  }

  removePendingFiles(ids: readonly string[]): void {
    this.applyLocalChange((iDiz) => {
      iDiz.gPendingAtt = iDiz.gPendingAtt.filter(([id]) => !ids.includes(id));
    });
  }

  /** Adds the new post, unless the record already contains it. `unescapedText` is the text that the user has typed. */
  addPost(makePost: (nSeq: number) => Post, unescapedText: string): void {
    const newPost = makePost(this.lastPostAttempt.nPosts);
    this.applyLocalChange(({ gDizData }) => {
      const isAlreadyPosted = gDizData.slice(newPost.nSeq).some((post) => isSamePost(post, newPost, unescapedText));
      if (!isAlreadyPosted) gDizData.push(makePost(gDizData.length));
    });
  }
}

const threadsByRecord = new Map<string, RecordThread>();
/** Comments that an earlier page has saved, and whose records haven't been opened yet. */
let restoredComments: UnsavedComments | undefined;

function collectUnsavedComments(): UnsavedComments {
  const unsavedCommentsInOpenThreads = [...threadsByRecord].map(
    ([record, { editor, lastPostAttempt, upload }]): [string, UnsavedComment] => [
      record,
      { text: editor.GetValue(), attempt: lastPostAttempt, files: [...upload.pendingUploads] },
    ],
  );
  const allComments = Object.entries({ ...restoredComments, ...Object.fromEntries(unsavedCommentsInOpenThreads) });
  const hasContent = ({ text, attempt, files = [] }: UnsavedComment) =>
    text !== "" || attempt.content !== "" || files.length > 0;
  return Object.fromEntries(allComments.filter(([, comment]) => hasContent(comment)));
}

export function getOrCreateThread(record: string, stAddAttUrl: string): RecordThread {
  restoredComments ??= registerAndRestoreInput("replies", collectUnsavedComments) ?? {};
  const thread = threadsByRecord.get(record) ?? new RecordThread(record, stAddAttUrl);
  if (!threadsByRecord.has(record)) {
    threadsByRecord.set(record, thread);
    const comment = restoredComments[record];
    if (comment) {
      thread.lastPostAttempt = comment.attempt;
      thread.editor.SetValue(comment.text);
      thread.upload.resumeUploads(comment.files);
    }
  }
  return thread;
}
