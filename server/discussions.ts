/** Discussions of requests, notices and other records. */
import type { CConfig } from "../src/core/config.ts";
import { writeColumns } from "../src/core/record.ts";
import { discussionColumns } from "../src/discussion/discuss.ts";
import type { Person } from "./company.ts";
import { messageStoreOf } from "./routes/messages.ts";
import { type ApiCall, Refusal, type Routes } from "./routes.ts";
import type { ValueTree } from "./trees.ts";
import { type FileReadCheck, type FileRow, storeUpload } from "./uploads.ts";

interface StoredPost {
  stTitle: string;
  stContent: string;
  _stPostedBy: string;
  _nAuthorUID: number;
  stTime: string;
  gAtt: FileRow[];
}

interface NewPost {
  title?: string;
  content: string;
  /** Ids of the uploaded files to attach. By default, all that the author hasn't posted yet. */
  files?: readonly string[];
  /** Prevents duplicates: clients repeat a post with the same token if the response got lost. */
  token?: string;
}

/** Message about a new post, sent in its author's name. */
interface PostNotification {
  /** Recipients besides the authors of earlier posts. */
  recipientIds: readonly number[];
  stType: string;
  args: ValueTree;
}

/** The posts of a record, and the files that each user has uploaded but not posted yet. */
export class DiscussionThread {
  private readonly posts: StoredPost[] = [];
  private readonly pendingFilesByUser = new Map<number, FileRow[]>();
  private readonly receivedPostTokens = new Set<string>();
  private readonly mayRead: (user: Person) => boolean;

  constructor(mayRead: (user: Person) => boolean) {
    this.mayRead = mayRead;
  }

  /** Returns a function that decides who may read the sender's files. Until a file is posted, only the sender may. */
  makeFileReadCheck(sender: Person): FileReadCheck {
    const isPostedFile = (id: string) => this.posts.some(({ gAtt }) => gAtt.some(([file]) => file === id));
    return (user, id) => this.mayRead(user) && (user === sender || isPostedFile(id));
  }

  get authorIds(): number[] {
    return this.posts.map(({ _nAuthorUID }) => _nAuthorUID);
  }

  /** Adds a post. Returns false if it was already there, because the client has repeated the call. */
  addPost(author: Person, { title = "", content, files, token = "" }: NewPost): boolean {
    const tokenKey = `${author.id} ${token}`;
    if (token !== "" && this.receivedPostTokens.has(tokenKey)) return false;
    const pendingFiles = this.pendingFilesOf(author);
    const attachments = pendingFiles.filter(([id]) => files?.includes(id) ?? true);
    if (content === "" && attachments.length === 0) throw new Refusal("err.diz.empty", "", 400);
    this.receivedPostTokens.add(tokenKey);
    const timeMicros = String(Date.now() * 1000);
    const { name, id } = author;
    this.posts.push({
      stTitle: title,
      stContent: content,
      _stPostedBy: name,
      _nAuthorUID: id,
      stTime: timeMicros,
      gAtt: attachments,
    });
    const remainingFiles = pendingFiles.filter((row) => !attachments.includes(row));
    this.pendingFilesByUser.set(id, remainingFiles);
    return true;
  }

  addPendingFile(user: Person, row: FileRow): void {
    this.pendingFilesByUser.set(user.id, [...this.pendingFilesOf(user), row]);
  }

  removePendingFile(user: Person, id: string): boolean {
    const remainingFiles = this.pendingFilesOf(user).filter((row) => row[0] !== id);
    const isRemoved = remainingFiles.length < this.pendingFilesOf(user).length;
    this.pendingFilesByUser.set(user.id, remainingFiles);
    return isRemoved;
  }

  writeTo(tree: CConfig, reader: Person): CConfig {
    return writeColumns(
      discussionColumns,
      tree,
      { gPosts: this.posts, gPendingAtt: this.pendingFilesOf(reader) },
      true,
    );
  }

  private pendingFilesOf({ id }: Person): FileRow[] {
    return this.pendingFilesByUser.get(id) ?? [];
  }
}

function notifyParticipants(
  call: ApiCall,
  thread: DiscussionThread,
  { recipientIds, stType, args }: PostNotification,
): void {
  const otherParticipantIds = new Set(
    [...recipientIds, ...thread.authorIds].filter((id) => id !== 0 && id !== call.user.id),
  );
  // without a session, the events also go to the author's own page, which has to show the new messages
  const callWithoutSession = { ...call, session: "" };
  for (const participantId of otherParticipantIds)
    messageStoreOf(call.company).sendMessage(callWithoutSession, String(participantId), { stType, args });
}

/** Returns the routes for the discussions of one type of record, such as notices. */
export function createDiscussionRoutes(options: {
  /** Beginning of the routes' paths, for example "/KVB/GEN/WFE/DIZ". */
  apiPath: string;
  /** Name of the record's id in the body of a request, for example "WfID". */
  recordIdKey: string;
  /** Name of the record's id in the address of an upload, for example "wf_id". */
  recordIdParameter: string;
  /** Returns the discussion of a record. Throws if the user may not read the record. */
  threadOf(id: string, user: Person): DiscussionThread;
  notificationFor?(id: string, user: Person): PostNotification;
}): Routes {
  const findThread = ({ body, user }: ApiCall) => options.threadOf(body.ReadQWord("", options.recordIdKey), user);
  return {
    [`POST ${options.apiPath}/PostMsg`]: (call) => {
      const { body, user } = call;
      const thread = findThread(call);
      const isNewPost = thread.addPost(user, {
        title: body.ReadString("", "Title"),
        content: body.ReadString("", "Content"),
        files: body.IsValueExist("", "Attachments") ? body.ReadString("", "Attachments").split(",") : undefined,
        token: body.ReadString("", "Token"),
      });
      if (isNewPost && options.notificationFor)
        notifyParticipants(call, thread, options.notificationFor(body.ReadQWord("", options.recordIdKey), user));
    },
    [`POST ${options.apiPath}/AddPendAtt`]: (call) => {
      const thread = options.threadOf(call.query.get(options.recordIdParameter) ?? "", call.user);
      return storeUpload(call, thread.makeFileReadCheck(call.user), (row) => thread.addPendingFile(call.user, row));
    },
    [`DELETE ${options.apiPath}/RemovePendAtt`]: (call) => {
      const fileId = call.body.ReadQWord("", "AttID");
      if (findThread(call).removePendingFile(call.user, fileId)) call.company.files.delete(fileId);
    },
  };
}
