/** Files that pages send, and the threads that records carry. */
import { CConfig } from "../src/core/config.ts";
import { writeColumns } from "../src/core/record.ts";
import { dizColumns } from "../src/discussion/discuss.ts";
import type { Call, Reply } from "./area.ts";
import { Refusal } from "./area.ts";
import type { Company, Person, StoredFile } from "./company.ts";

type FileRow = [id: string, name: string, type: string];

/** The one file of a form. */
function fileOf({ raw, header }: Call): Omit<StoredFile, "id"> {
  const boundary = /boundary="?([^";]+)/.exec(header("content-type") ?? "")?.[1];
  const headEnd = raw.indexOf("\r\n\r\n");
  if (!boundary || headEnd < 0) throw new Refusal("err.att.no_file", "", 400);
  const head = raw.subarray(0, headEnd).toString();
  const end = raw.indexOf(`\r\n--${boundary}`, headEnd);
  const name = /filename="((?:[^"\\]|\\.)*)"/.exec(head)?.[1] ?? "";
  const type = /^content-type:\s*(.+)$/im.exec(head)?.[1]?.trim() ?? "application/octet-stream";
  // browsers write quotes and line breaks in names as %22, %0D and %0A
  return { name: name.replace(/%(22|0D|0A)/g, decodeURIComponent), type, content: raw.subarray(headEnd + 4, end) };
}

/** Keeps the file that came and tells the page what became of it. */
export function takeUpload(call: Call, keep: (row: FileRow) => void): Reply {
  const file = { id: call.company.nextId(), ...fileOf(call) };
  call.company.files.set(file.id, file);
  keep([file.id, file.name, file.type]);
  const tree = new CConfig();
  tree.WriteQWord("", "ID", file.id);
  tree.WriteString("", "Name", file.name);
  tree.WriteString("", "Type", file.type);
  const body = JSON.stringify({ success: true, result: tree.SaveCsv() });
  return { headers: { "Content-Type": "application/json" }, body };
}

export function sendFile(company: Company, query: URLSearchParams): Reply {
  const file = company.files.get(query.get("att_id") ?? "");
  if (!file) throw new Refusal("err.att.not_exist", "", 404);
  const isSaved = query.get("dl") === "yes" || /html|[/+]xml|javascript/i.test(file.type);
  const disposition = `${isSaved ? "attachment" : "inline"}; filename*=UTF-8''${encodeURIComponent(file.name)}`;
  const headers = {
    "Content-Type": file.type,
    "Content-Disposition": disposition,
    "Cache-Control": "private, max-age=86400",
  };
  return { headers, body: file.content };
}

interface ServedPost {
  stTitle: string;
  stContent: string;
  _stPostedBy: string;
  _nAuthorUID: number;
  stTime: string;
  gAtt: FileRow[];
}

/** A record's discussion: each user has pending files of their own. */
export class Thread {
  private readonly posts: ServedPost[] = [];
  private readonly pending = new Map<number, FileRow[]>();

  /** With the pending files that the page names, or all of them. */
  post(author: Person, stTitle: string, stContent: string, files: string | null): void {
    const named = files?.split(",");
    const pending = this.pending.get(author.id) ?? [];
    const gAtt = pending.filter(([id]) => named?.includes(id) ?? true);
    if (stContent === "" && gAtt.length === 0) throw new Refusal("err.diz.empty", "", 400);
    const stTime = String(Date.now() * 1000);
    this.posts.push({ stTitle, stContent, _stPostedBy: author.name, _nAuthorUID: author.id, stTime, gAtt });
    this.pending.set(
      author.id,
      pending.filter((row) => !gAtt.includes(row)),
    );
  }

  addPending(user: Person, row: FileRow): void {
    this.pending.set(user.id, [...(this.pending.get(user.id) ?? []), row]);
  }

  removePending(user: Person, id: string): void {
    this.pending.set(
      user.id,
      (this.pending.get(user.id) ?? []).filter((row) => row[0] !== id),
    );
  }

  write(tree: CConfig, reader: Person): void {
    writeColumns(dizColumns, tree, { gPosts: this.posts, gPendingAtt: this.pending.get(reader.id) ?? [] }, true);
  }
}
