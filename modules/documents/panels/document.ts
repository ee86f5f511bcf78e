/*
 * Holds the state of one opened document and loads it as soon as the panel is constructed. The
 * title passed in shows first, then the loaded values replace it. Closing doesn't cancel the
 * request; it only silences its error.
 */
import { shallowReactive } from "vue";
import { models, showFailure } from "#client";
import { documentModel } from "../managers.ts";
import type { CDoc } from "../records.ts";

/** A document to read. The page opens before the text has loaded. */
export class DocumentPanel {
  readonly documentId: string;
  readonly state: { title: string; document: CDoc | null; author: string };
  private isClosed = false;

  constructor(nDocId: string, title: string) {
    this.documentId = nDocId;
    this.state = shallowReactive({ title, document: null, author: "" });
    void this.loadDocument();
  }

  async loadDocument(): Promise<void> {
    const result = await documentModel().getDocumentMgr().read(this.documentId);
    if (!result.bOk) {
      if (!this.isClosed) showFailure("gen_dmgr.err.set.doc.loadcfg", result);
      return;
    }
    const document = result.value;
    // The name is awaited before the state changes, so text and author appear together.
    const authorName = await models().GetUserMgr().fetchName(document.nAuthor);
    Object.assign(this.state, { title: document.stTitle, document, author: authorName });
  }

  close(): void {
    this.isClosed = true;
  }
}
