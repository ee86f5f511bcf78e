/** Discussions of requests, notices and other records. */
import type { CConfig } from "../src/core/config.ts";
import { writeColumns } from "../src/core/record.ts";
import { discussionColumns } from "../src/discussion/discuss.ts";
import { type Area, type Call, Refusal } from "./area.ts";
import { messageStoreOf } from "./areas/messages.ts";
import type { Person } from "./company.ts";
import type { ValueTree } from "./trees.ts";
import { type FileRow, type ReadCheck, takeUpload } from "./uploads.ts";

interface ServedPost {
  stTitle: string;
  stContent: string;
  _stPostedBy: string;
  _nAuthorUID: number;
  stTime: string;
  gAtt: FileRow[];
}

interface GivenPost {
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
  people: readonly number[];
  stType: string;
  args: ValueTree;
}

/** The posts of a record, and the files that each user has uploaded but not posted yet. */
export class Thread {
  private readonly posts: ServedPost[] = [];
  private readonly pending = new Map<number, FileRow[]>();
  private readonly tokens = new Set<string>();
  private readonly mayRead: (user: Person) => boolean;

  constructor(mayRead: (user: Person) => boolean) {
    this.mayRead = mayRead;
  }

  /** Returns a function that decides who may read the sender's files. Until a file is posted, only the sender may. */
  readCheckFor(sender: Person): ReadCheck {
    const isPosted = (id: string) => this.posts.some(({ gAtt }) => gAtt.some(([file]) => file === id));
    return (user, id) => this.mayRead(user) && (user === sender || isPosted(id));
  }

  get authors(): number[] {
    return this.posts.map(({ _nAuthorUID }) => _nAuthorUID);
  }

  /** Adds a post. Returns false if it was already there, because the client has repeated the call. */
  post(author: Person, { title = "", content, files, token = "" }: GivenPost): boolean {
    const key = `${author.id} ${token}`;
    if (token !== "" && this.tokens.has(key)) return false;
    const pending = this.pendingOf(author);
    const gAtt = pending.filter(([id]) => files?.includes(id) ?? true);
    if (content === "" && gAtt.length === 0) throw new Refusal("err.diz.empty", "", 400);
    this.tokens.add(key);
    const stTime = String(Date.now() * 1000);
    const { name, id } = author;
    this.posts.push({ stTitle: title, stContent: content, _stPostedBy: name, _nAuthorUID: id, stTime, gAtt });
    const remaining = pending.filter((row) => !gAtt.includes(row));
    this.pending.set(id, remaining);
    return true;
  }

  addPending(user: Person, row: FileRow): void {
    this.pending.set(user.id, [...this.pendingOf(user), row]);
  }

  removePending(user: Person, id: string): boolean {
    const remaining = this.pendingOf(user).filter((row) => row[0] !== id);
    const isRemoved = remaining.length < this.pendingOf(user).length;
    this.pending.set(user.id, remaining);
    return isRemoved;
  }

  write(tree: CConfig, reader: Person): CConfig {
    return writeColumns(discussionColumns, tree, { gPosts: this.posts, gPendingAtt: this.pendingOf(reader) }, true);
  }

  private pendingOf({ id }: Person): FileRow[] {
    return this.pending.get(id) ?? [];
  }
}

function notifyParticipants(call: Call, thread: Thread, { people, stType, args }: PostNotification): void {
  const others = new Set([...people, ...thread.authors].filter((id) => id !== 0 && id !== call.user.id));
  // without a session, the events also go to the author's own page, which has to show the new messages
  const acting = { ...call, session: "" };
  for (const other of others) messageStoreOf(call.company).sendMessage(acting, String(other), { stType, args });
}

/** Returns the routes for the discussions of one type of record, such as notices. */
export function discussionCalls(o: {
  /** Beginning of the routes' paths, for example "/KVB/GEN/WFE/DIZ". */
  path: string;
  /** Name of the record's id in the body of a request, for example "WfID". */
  key: string;
  /** Name of the record's id in the address of an upload, for example "wf_id". */
  query: string;
  /** Returns the discussion of a record. Throws if the user may not read the record. */
  threadOf(id: string, user: Person): Thread;
  notificationFor?(id: string, user: Person): PostNotification;
}): Area {
  const threadIn = ({ body, user }: Call) => o.threadOf(body.ReadQWord("", o.key), user);
  return {
    [`POST ${o.path}/PostMsg`]: (call) => {
      const { body, user } = call;
      const thread = threadIn(call);
      const isNew = thread.post(user, {
        title: body.ReadString("", "Title"),
        content: body.ReadString("", "Content"),
        files: body.IsValueExist("", "Attachments") ? body.ReadString("", "Attachments").split(",") : undefined,
        token: body.ReadString("", "Token"),
      });
      if (isNew && o.notificationFor)
        notifyParticipants(call, thread, o.notificationFor(body.ReadQWord("", o.key), user));
    },
    [`POST ${o.path}/AddPendAtt`]: (call) => {
      const thread = o.threadOf(call.query.get(o.query) ?? "", call.user);
      return takeUpload(call, thread.readCheckFor(call.user), (row) => thread.addPending(call.user, row));
    },
    [`DELETE ${o.path}/RemovePendAtt`]: (call) => {
      const file = call.body.ReadQWord("", "AttID");
      if (threadIn(call).removePending(call.user, file)) call.company.files.delete(file);
    },
  };
}
