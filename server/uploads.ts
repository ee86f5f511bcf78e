/** Stores uploaded files and sends them to users who may read them. */
import { isUtf8 } from "node:buffer";
import { canOpenInPage } from "../src/attachments/mime-types.ts";
import type { CConfig } from "../src/core/config.ts";
import type { Company, Person, StoredFile } from "./company.ts";
import { memoizeByOwner } from "./memoize-by-owner.ts";
import { type ApiCall, Refusal, type Reply } from "./routes.ts";
import { makeTree } from "./trees.ts";

export type FileRow = [id: string, name: string, type: string];
/** True if the user may read the file. Called for each download, because permissions and owners change. */
export type FileReadCheck = (user: Person, fileId: string) => boolean;

/** Reads the file from a multipart form. */
function parseUpload({ rawBody, header }: ApiCall): Pick<StoredFile, "name" | "type" | "content"> {
  const boundary = /boundary="?([^";]+)/.exec(header("content-type") ?? "")?.[1];
  const headersEnd = rawBody.indexOf("\r\n\r\n");
  if (!boundary || headersEnd < 0) throw new Refusal("err.att.no_file", "", 400);
  const partHeaders = rawBody.subarray(0, headersEnd).toString();
  const contentEnd = rawBody.indexOf(`\r\n--${boundary}`, headersEnd);
  const name = /filename="((?:[^"\\]|\\.)*)"/.exec(partHeaders)?.[1] ?? "";
  const type = /^content-type:\s*(.+)$/im.exec(partHeaders)?.[1]?.trim() ?? "application/octet-stream";
  // browsers write quotes and line breaks in names as %22, %0D and %0A
  return {
    name: name.replace(/%(22|0D|0A)/g, decodeURIComponent),
    type,
    content: rawBody.subarray(headersEnd + 4, contentEnd),
  };
}

export function storeFile(
  company: Company,
  file: Pick<StoredFile, "name" | "type" | "content">,
  mayRead: FileReadCheck,
): FileRow {
  const id = company.createId();
  company.files.set(id, { ...file, id, mayRead: (user) => mayRead(user, id) });
  return [id, file.name, file.type];
}

/** Responses to a user's uploads by token. Clients repeat an upload with the same token if the response got lost. */
const uploadRepliesOf = memoizeByOwner((_user: Person) => new Map<string, Reply>());

/** Stores the uploaded file, and returns its id and name. `attach` adds it to its record. */
export function storeUpload(
  call: ApiCall,
  mayRead: FileReadCheck,
  attach: (row: FileRow, response: CConfig) => void,
): Reply {
  const token = call.header("x-token") ?? "";
  const repliesByToken = uploadRepliesOf(call.user);
  const earlierReply = repliesByToken.get(token);
  if (earlierReply) return earlierReply;
  const row = storeFile(call.company, parseUpload(call), mayRead);
  const [ID, Name, Type] = row;
  const tree = makeTree({ ID: BigInt(ID), Name, Type });
  attach(row, tree);
  const body = JSON.stringify({ success: true, result: tree.toCsv() });
  const reply = { headers: { "Content-Type": "application/json" }, body };
  if (token !== "") repliesByToken.set(token, reply);
  return reply;
}

const audioOrVideoPattern = /^(audio|video)\//i;

export function serveAttachment({ company, query, user }: ApiCall): Reply {
  const file = company.files.get(query.get("att_id") ?? "");
  if (!file?.mayRead(user)) throw new Refusal("err.att.not_exist", "", 404);
  const type = file.type.split(";")[0]!.trim();
  const isInline = canOpenInPage(type) && query.get("dl") !== "yes";
  // uploads don't name the encoding of a text, and browsers guess wrong
  const charsetParameter = type === "text/plain" ? `; charset=${isUtf8(file.content) ? "utf-8" : "gb18030"}` : "";
  const isPicture = /^image\/[\w.+-]+$/i.test(type);
  return {
    headers: {
      // with their own types, uploaded scripts and style sheets could be loaded by a page
      "Content-Type": canOpenInPage(type) || isPicture ? type + charsetParameter : "application/octet-stream",
      "Content-Disposition": `${isInline ? "inline" : "attachment"}; filename*=UTF-8''${encodeURIComponent(file.name)}`,
      // scripts in a file must not run with the reader's session; audio and video don't play in a sandbox
      "Content-Security-Policy": audioOrVideoPattern.test(type)
        ? "default-src 'none'; media-src 'self'"
        : "sandbox; default-src 'none'",
      // the browser has to revalidate: without a session it gets no file
      "Cache-Control": "private, no-cache",
      ETag: `"${file.id}"`,
    },
    body: file.content,
  };
}
