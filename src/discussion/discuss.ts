/** The discussion of a record: its posts, and the requests that change them. */
import { makeAttachmentRowsColumn } from "../attachments/attachments.ts";
import type { AttachmentRow } from "../attachments/show-attachment.ts";
import { CConfig } from "../core/config.ts";
import { formatStoredTime, TimeFormat, unsetTime } from "../core/date-time.ts";
import { dword, qword, readColumns, rows, text } from "../core/record.ts";
import { makeToken } from "../core/text.ts";
import { type AjaxOptions, CBaseModel } from "../net/base-model.ts";

/** Columns of a record's subkey "Diz". The practice server uses them, too. */
export const discussionColumns = {
  gPosts: rows(
    "Posts",
    {
      stTitle: text("Title"),
      stContent: text("Content"),
      _stPostedBy: text("Posted By"),
      _nAuthorUID: dword("Author"),
      stTime: qword("Timestamp", String(unsetTime)),
      gAtt: makeAttachmentRowsColumn("Attachments"),
    },
    3,
  ),
  gPendingAtt: makeAttachmentRowsColumn("Pending"),
};

export interface PostAttachment {
  stId: string;
  stName: string;
  stType: string;
  nOwnerSeq: number;
  nSeq: number;
}

export interface Post {
  nSeq: number;
  stTitle: string;
  stContent: string;
  /**
   * True if the text is already escaped, because the post was written on this page. The server's texts aren't escaped.
   */
  bIsEscaped?: boolean;
  _stPostedBy: string;
  _nAuthorUID: number;
  _stTimestamp: string;
  gAtt: PostAttachment[];
}

export const toPostAttachments = (list: readonly AttachmentRow[], nOwnerSeq: number): PostAttachment[] =>
  list.map(([stId, stName, stType], nSeq) => ({ stId, stName, stType, nOwnerSeq, nSeq }));

export class CDiscuss {
  gDizData: Post[]; // the posts
  gPendingAtt: AttachmentRow[]; // uploaded files that no post contains yet

  constructor(tree = new CConfig()) {
    const { gPosts, gPendingAtt } = readColumns(discussionColumns, tree);
    this.gPendingAtt = gPendingAtt;
    this.gDizData = gPosts.map(({ stTime, gAtt, ...post }, nSeq) => ({
      ...post,
      nSeq,
      _stTimestamp: formatStoredTime(stTime, TimeFormat.YMDHM),
      gAtt: toPostAttachments(gAtt, nSeq),
    }));
  }
}

type AjaxCallback = AjaxOptions["fnCallBack"];

interface NewPost {
  stTitle: string;
  stContent: string;
  /** Ids of the uploaded files that belong to the post. Files that are uploaded later stay pending. */
  gstAttID?: string[];
  /** Pass the same token for a retry, so that the server stores the post only once. */
  stToken?: string;
  stUrl: string;
  fnBeforePost?: (tree: CConfig) => void;
}

export class CDiscussMgr extends CBaseModel {
  /** Sends a comment. */
  PostDizMsg(post: NewPost, fnCallBack?: AjaxCallback, iCallbackScope?: unknown) {
    const requestTree = new CConfig();
    requestTree.WriteString("", "Title", post.stTitle);
    requestTree.WriteString("", "Content", post.stContent);
    requestTree.WriteString("", "Token", post.stToken ?? makeToken());
    if (post.gstAttID) requestTree.WriteString("", "Attachments", post.gstAttID.join(","));
    post.fnBeforePost?.(requestTree);
    return this.Ajax({ stUrl: post.stUrl, stMethod: "POST", cfgSendData: requestTree, fnCallBack, iCallbackScope });
  }

  /** Removes a file that was uploaded for a comment. */
  DelWorkFlowDizAtt(
    attachment: { nAttID: string; stUrl: string; fnBeforeDelAtt?: (tree: CConfig) => void },
    fnCallBack?: AjaxCallback,
    iCallbackScope?: unknown,
  ) {
    const requestTree = new CConfig();
    requestTree.WriteQWord("", "AttID", attachment.nAttID);
    attachment.fnBeforeDelAtt?.(requestTree);
    return this.Ajax({
      stUrl: attachment.stUrl,
      stMethod: "DELETE",
      cfgSendData: requestTree,
      fnCallBack,
      iCallbackScope,
    });
  }
}
