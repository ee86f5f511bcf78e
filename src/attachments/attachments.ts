/** A record's list of attachments. */

import { attachmentUrl } from "../app/address.ts";
import { addAliases } from "../core/aliases.ts";
import { CConfig } from "../core/config.ts";
import { type Column, key, rows, text } from "../core/record.ts";
import type { AttachmentRow } from "./show-attachment.ts";

/** Column for attachments that are stored in the subkeys `<path>\<id>`. */
export const makeAttachmentRowsColumn = (path: string) => rows(path, [key(), text("Name"), text("Type")]);

export class CAttMgr {
  private attachmentRows: AttachmentRow[];
  /** Ids of files that were uploaded after the record had been read. */
  private readonly uploadedIds = new Set<string>();

  constructor(tree?: CConfig) {
    this.attachmentRows = tree ? makeAttachmentRowsColumn("").read(tree, "") : [];
  }

  /** Returns a copy, because callers may append to it. */
  GetAttInfo(): AttachmentRow[] {
    return this.attachmentRows.map((row) => [...row]);
  }

  /**
   * Adds an uploaded file. If the record has been read since the upload, it already has the file: then replaces its
   * row.
   */
  AddAtt(uploaded: AttachmentRow | string): void {
    const row = typeof uploaded === "string" ? uploadedRow({ result: uploaded }) : uploaded;
    this.RemoveAtt(row[0]);
    this.attachmentRows.push(row);
    this.uploadedIds.add(row[0]);
  }

  RemoveAtt(id: string): void {
    this.attachmentRows = this.attachmentRows.filter((row) => row[0] !== id);
  }

  GetItemById(id: string): AttachmentRow | undefined {
    return this.attachmentRows.find((row) => row[0] === id);
  }

  /** Returns only the files that were added here, not those that came with the record. */
  getUploadedRows(): AttachmentRow[] {
    return this.GetAttInfo().filter(([id]) => this.uploadedIds.has(id));
  }

  /** Returns all pictures, or only the one with this id. */
  GetAttImg(onlyId?: string): { src: string; text: string }[] {
    return this.attachmentRows
      .filter(([id, , type]) => type.startsWith("image/") && (onlyId === undefined || id === onlyId))
      .map(([id, name]) => ({ src: attachmentUrl(id), text: name }));
  }
}

addAliases(CAttMgr, {
  GetCurAddAttInfo: "getUploadedRows",
});

export const attachments = (path = "Attachments"): Column<CAttMgr> => ({
  // makes the column for a record's attachments, which aren't sent with it: each upload is a separate request
  sent: false,
  has: (tree) => tree.IsSubkeyExist(path),
  read: (tree) => new CAttMgr(tree.getSubkeyOrEmpty(path)),
  write: (tree, files, isServer) => makeAttachmentRowsColumn(path).write(tree, files.GetAttInfo(), isServer),
});

/** Reads the new attachment from the server's response to its upload. */
export function uploadedRow(uploadResponse: { result: string }): AttachmentRow {
  const attachmentTree = new CConfig();
  attachmentTree.fillFromCsv(uploadResponse.result);
  return [
    attachmentTree.ReadQWord("", "ID"),
    attachmentTree.ReadString("", "Name"),
    attachmentTree.ReadString("", "Type"),
  ];
}
