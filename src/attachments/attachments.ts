/** The list of a record's attachments, without the screens that show them. */
import { attachmentUrl } from "../app/address.ts";
import { CConfig } from "../core/config.ts";
import { type Column, key, rows, text } from "../core/record.ts";
import type { AttachmentRow } from "./show-attachment.ts";

/** "Attachments\\<id>" of a record. */
export const attachmentRows = (path: string) => rows(path, [key(), text("Name"), text("Type")]);

export class CAttMgr {
  private rows: AttachmentRow[];
  /** The ids of those that came after the record had been read. */
  private readonly added = new Set<string>();

  constructor(tree?: CConfig) {
    this.rows = tree ? attachmentRows("").read(tree, "") : [];
  }

  /** Callers may append to what they get. */
  GetAttInfo(): AttachmentRow[] {
    return this.rows.map((row) => [...row]);
  }

  /** What an upload answered, or its row. The list may have been read from the server since the file was sent. */
  AddAtt(uploaded: AttachmentRow | string): void {
    const row = typeof uploaded === "string" ? uploadedRow({ result: uploaded }) : uploaded;
    this.RemoveAtt(row[0]);
    this.rows.push(row);
    this.added.add(row[0]);
  }

  RemoveAtt(id: string): void {
    this.rows = this.rows.filter((row) => row[0] !== id);
  }

  GetItemById(id: string): AttachmentRow | undefined {
    return this.rows.find((row) => row[0] === id);
  }

  GetCurAddAttInfo(): AttachmentRow[] {
    return this.GetAttInfo().filter(([id]) => this.added.has(id));
  }

  /** All pictures, or the one of an attachment. */
  GetAttImg(wanted?: string): { src: string; text: string }[] {
    return this.rows
      .filter(([id, , type]) => type.startsWith("image/") && (wanted === undefined || id === wanted))
      .map(([id, name]) => ({ src: attachmentUrl(id), text: name }));
  }
}

/** The files of a record, which come and go by calls of their own. */
export const attachments = (path = "Attachments"): Column<CAttMgr> => ({
  sent: false,
  has: (tree) => tree.IsSubkeyExist(path),
  read: (tree) => new CAttMgr(tree.ObtainSubkeyIfExist(path)),
  write: (tree, files, server) => attachmentRows(path).write(tree, files.GetAttInfo(), server),
});

/** The attachment that an upload's answer describes, a tree in CSV form. */
export function uploadedRow({ result }: { result: string }): AttachmentRow {
  const tree = new CConfig();
  tree.OpenCsv(result);
  return [tree.ReadQWord("", "ID"), tree.ReadString("", "Name"), tree.ReadString("", "Type")];
}
