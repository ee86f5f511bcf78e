/** How requests, schemes and to-dos are written to and read from config trees, also by the practice server. */

import { attachments } from "../../attachments/attachments.ts";
import type { CConfig } from "../../core/config.ts";
import {
  bool,
  type Column,
  day,
  defineRecord,
  dword,
  nested,
  ownId,
  qword,
  rows,
  sentIfGiven,
  sentIfNonZero,
  subtree,
  text,
  time,
} from "../../core/record.ts";

/** Reads the id 0 as "". */
const withZeroAsEmpty = (id: Column<string>): Column<string> => ({
  ...id,
  read: (tree, name) => id.read(tree, name).replace(/^0$/, ""),
});
/** A time that the client reads as local time. Only the practice server writes it, as microseconds. */
const timeSentAsMicroseconds = (name: string): Column<string> => ({ ...time(name), write: qword(name).write });

/** A request, as in the response of POST /KVB/GEN/WFE/Get. */
export const requestColumns = {
  stId: withZeroAsEmpty(ownId()),
  stTimestamp: timeSentAsMicroseconds("Timestamp"),
  stReferencedBy: withZeroAsEmpty(qword("ReferencedBy")),
  stEffectiveDay: day("EffectiveDay"),
  nApplicant: dword("Applicant"),
  nNextApprover: dword("NextApprover"),
  nNextTruestee: dword("NextTruestee"),
  nTargetUID: dword("TargetUID"),
  nScheme: dword("Scheme"),
  nSchemeType: dword("SchemeType"),
  nState: dword("State", 1),
  nNextStep: dword("NextStep"),
  stRemarks: text("Remarks"),
  stExtInfo: text("ExtInfo"),
  stDraftComments: text("DraftComments"),
  bCanManage: bool("CanManage"),
  bCanRead: bool("CanRead"),
  bDizEnabled: bool("DizEnabled"),
  cfgScheme: subtree("Scheme Info"),
  cfgForm: subtree("Form"),
  cfgDraftForm: subtree("Draft Form"),
  cfgSupplements: subtree("Supplements"),
  gApprovals: rows(
    "Approvals",
    {
      stId: qword("ID"),
      stTime: timeSentAsMicroseconds("Timestamp"),
      nApprover: dword("Approver"),
      nDelegation: dword("Delegation"),
      stCause: text("Caused By"),
      stComments: text("Comments"),
      cfgForm: subtree("Form"),
    },
    2,
  ),
  iAttInfo: attachments(),
  cfgDiz: subtree("Diz"),
};

/** A row of POST /KVB/GEN/WFE/RetriveList. Third-party code reads the columns by position. */
export const requestRowColumns = {
  ID: qword("ID"),
  Applicant: dword("Applicant"),
  Department: text("Department"),
  State: dword("State"),
  Timestamp: timeSentAsMicroseconds("Timestamp"),
  SubmitTime: timeSentAsMicroseconds("SubmitTime"),
  NextApprover: dword("NextApprover"),
  NextTruestee: dword("NextTruestee"),
  Type: dword("Type"),
  Scheme: dword("Scheme"),
  TargetUID: dword("TargetUID"),
  ExtInfo: text("ExtInfo"),
  EffectiveDay: day("EffectiveDay"),
};
export const requestRowsColumn = rows("Content", requestRowColumns, 4);

/** The filter of the lists of requests. */
export const requestQueryColumns = {
  nExportFor: dword("ExportFor"),
  nWfType: sentIfNonZero(dword("WfType")),
  nWfScheme: sentIfNonZero(dword("WfScheme")),
  nState: sentIfNonZero(dword("State")),
  nRefBy: sentIfGiven(dword("RefBy")),
  nTarget: sentIfGiven(dword("Target")),
  stWfTypes: sentIfGiven(text("WfTypes")),
  nOffset: dword("Offset"),
  nLimit: dword("Limit"),
};

/** POST /KVB/GEN/WFE/Create. The response is that of "Get". The same token never creates a second request. */
export const newRequestColumns = {
  nWfsID: dword("Scheme"),
  nFromTmpl: sentIfGiven(qword("Template")),
  stToken: text("Token"),
};

/**
 * An approval or rejection, or its draft. "Step" is the step that the user saw: the server refuses the decision if the request
 * is at another step by now.
 */
export const approvalDecisionColumns = {
  nId: qword("ID"),
  nResult: sentIfGiven(dword("Result")),
  nStep: sentIfGiven(dword("Step")),
  stComments: text("Comments"),
  cfgFormData: subtree("Form"),
};

/** A row of GET /KVB/LCore/WFS/RetriveList. */
export class CPartWfs extends defineRecord({
  nId: { ...dword("ID"), sent: false, read: (_: CConfig, id: string) => Number(id) },
  stName: text("Name"),
  stSp: text("_SP"),
  nType: dword("Type"),
}) {}
/** The names of approval steps, also in the response of GET /KVB/LCore/WFS/RetriveList. */
export const approvalStepNamesColumn = rows("Ap", [text("Code"), text("Name")], 2);

/** A scheme, as in the response of POST /KVB/LCore/WFS/Get. */
export const SchemeRecord = defineRecord({
  nType: dword("Type"),
  bExtension: bool("Extension"),
  cfgColumns: subtree("Columns"),
  cfgCust: subtree("CUST"),
  cfgAp: subtree("Approver Path"),
});

/** A to-do, as a pushed event or as a row of the list. */
export const todoColumns = {
  stId: qword("ID"),
  stTime: timeSentAsMicroseconds("Timestamp"),
  nOwner: dword("Owner"),
  nType: dword("Type"),
  nTarget: dword("Target"),
  cfgContent: subtree("Content"),
};
export const todoPageColumns = { nTotal: dword("Total"), gTodos: rows("Content", todoColumns, 4) };

/** The content of a to-do about a request. */
export const requestTodoContentColumns = {
  nCause: dword("Caused By"),
  nScheme: dword("WfScheme"),
  stRequest: qword("WfID"),
};
export const requestTodoContentColumn = nested("Content", requestTodoContentColumns);

/** If a list of choices has this entry, the user may also enter other values. */
export const otherValuesAllowedMarker = "...";
