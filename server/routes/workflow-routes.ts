/** Routes for requests, schemes and to-dos. */
import { CConfig } from "../../src/core/config.ts";
import { makeServerTree, readColumns } from "../../src/core/record.ts";
import {
  approvalDecisionColumns,
  approvalStepNamesColumn,
  CPartWfs,
  newRequestColumns,
  requestQueryColumns,
  requestRowsColumn,
  SchemeRecord,
} from "../../src/workflow/model/records.ts";
import { approverCodeNames } from "../approval-path.ts";
import type { Company, Person } from "../company.ts";
import { createDiscussionRoutes } from "../discussions.ts";
import { writeRequest } from "../request-record.ts";
import { requestStoreOf, type StoredRequest } from "../requests.ts";
import type { ApiCall, Routes } from "../routes.ts";
import { type Scheme, summaryOf, writeSchemeInfo } from "../schemes.ts";
import { storeUpload } from "../uploads.ts";
import { addSampleRequests } from "../workflow-seeds.ts";

/**
 * Upper limit for one page of to-dos or requests, whatever the client asks for.
 */
const maxPageSize = 200;
/**
 * Turns milliseconds into microseconds as text: 1500 becomes "1500000", while 0 stays "0".
 */
const toMicrosecondsText = (time: number): string => (time === 0 ? "0" : String(time * 1000));

/**
 * Adds to the tree it is given and returns the same one, so a caller can put approver codes beside
 * the schemes.
 */
function writeSchemes(schemes: readonly Scheme[], tree: CConfig): CConfig {
  for (const { id, name, searchWords = "", type } of schemes) {
    // `stSp` joins the name and the search words. Trimming removes the space left over when a
    // scheme has no search words.
    makeServerTree(
      CPartWfs,
      { stName: name, stSp: `${name} ${searchWords}`.trim(), nType: type },
      tree.GainSubkey(`Content\\${id}`),
    );
  }
  return tree;
}

function writeApproverCodes({ header }: ApiCall, tree: CConfig): CConfig {
  // Any other locale, or none, gives the English names.
  const isChinese = header("x-locale") === "chs";
  const approverCodesWithNames = approverCodeNames.map(([code, en, chs]): [string, string] => [
    code,
    isChinese ? chs : en,
  ]);
  approvalStepNamesColumn.write(tree, approverCodesWithNames, true);
  return tree;
}

/**
 * Does no filtering or access check, so callers pass the page they want to send. The effective day
 * is the UTC date, such as "2026-12-22", or empty text if the time is 0.
 */
function writeRequestRows(requests: readonly StoredRequest[]): CConfig {
  const rows = requests.map((request) => ({
    ID: request.id,
    Applicant: request.applicant.id,
    Department: request.applicant.departmentId,
    State: request.state,
    Timestamp: toMicrosecondsText(request.changedAtMs),
    SubmitTime: toMicrosecondsText(request.submittedAtMs),
    NextApprover: request.approverId,
    NextTruestee: request.trusteeId,
    Type: request.scheme.type,
    Scheme: request.scheme.id,
    TargetUID: request.targetId,
    ExtInfo: summaryOf(request),
    EffectiveDay: request.effectiveAtMs === 0 ? "" : new Date(request.effectiveAtMs).toISOString().slice(0, 10),
  }));
  const tree = new CConfig();
  requestRowsColumn.write(tree, rows, true);
  return tree;
}

export default function createWorkflowRoutes(company: Company): Routes {
  const requestStore = requestStoreOf(company);
  addSampleRequests(requestStore);
  // Writes the same content as the RetriveList route for schemes, but into an existing tree. A
  // change to one of them probably belongs in both.
  company.listWriters.WFS = (call, tree) => {
    writeSchemes(requestStore.schemes, tree);
    writeApproverCodes(call, tree);
  };
  company.listWriters.Todo = ({ user }, tree) => {
    requestStore.todoStore.writeTodosOf(user, tree);
  };

  // A scheme without `mayApply` is offered to everyone. This narrows just the list for applicants;
  // the other scheme lists contain all schemes.
  const listOfferedSchemes = ({ user }: ApiCall) =>
    requestStore.schemes.filter(({ mayApply }) => !mayApply || mayApply(user));
  const requestIdIn = ({ body }: ApiCall) => body.ReadQWord("", "ID");
  const readForm = ({ body }: ApiCall) => body.getSubkeyOrEmpty("Form");
  // Shared by approving and by saving a draft decision, so both read the same fields. A missing
  // result becomes -1, while `??` keeps a result of 0 as it is.
  const readDecision = ({ body }: ApiCall) => {
    const { nResult, nStep, stComments, cfgFormData } = readColumns(approvalDecisionColumns, body);
    return { result: nResult ?? -1, step: nStep, comments: stComments, form: cfgFormData };
  };

  return {
    "GET /KVB/LCore/WFS/RetriveList": (call) =>
      writeApproverCodes(call, writeSchemes(requestStore.schemes, new CConfig())),
    "GET /KVB/LCore/WFS/RetriveListForApplicant": (call) => writeSchemes(listOfferedSchemes(call), new CConfig()),
    "POST /KVB/LCore/WFS/Get": ({ body }) => {
      const scheme = requestStore.findScheme(body.ReadDWord("", "ID"));
      return makeServerTree(SchemeRecord, {
        nType: scheme.type,
        bExtension: scheme.extension ?? false,
        cfgColumns: scheme.columns,
        cfgCust: scheme.options,
        cfgAp: writeSchemeInfo(scheme).getSubkeyOrEmpty("Approver Path"),
      });
    },

    "POST /KVB/LCore/Todo/RetriveList": ({ user, body }) => {
      // 20 entries unless the client names a limit; a limit of 500 is cut to 200.
      const limit = Math.min(body.ReadDWord("", "Limit", 20), maxPageSize);
      return requestStore.todoStore.writeTodosOf(user, new CConfig(), body.ReadDWord("", "Offset"), limit);
    },

    "POST /KVB/GEN/WFE/RetriveList": ({ user, body }) => {
      const query = readColumns(requestQueryColumns, body);
      // `||` treats a limit of 0 like a missing one, so both give 20.
      const limit = Math.min(query.nLimit || 20, maxPageSize);
      // The page is cut from the full list of matches: offset 40 with limit 20 returns the entries
      // at positions 40 to 59.
      return writeRequestRows(requestStore.listRequests(user, query).slice(query.nOffset, query.nOffset + limit));
    },
    "POST /KVB/GEN/WFE/Get": (call) => {
      const request = requestStore.findRequest(requestIdIn(call), call.user);
      // Reading has a side effect here: with this flag, to-dos about changes to the request are
      // removed. Without it, the call leaves them in place.
      if (call.body.ReadBool("", "WithPermInfo")) requestStore.removeTodosAboutRequestChanges(call, request);
      return writeRequest(request, call.user);
    },
    "POST /KVB/GEN/WFE/Create": (call) => {
      const { nWfsID, nFromTmpl, stToken } = readColumns(newRequestColumns, call.body);
      return writeRequest(requestStore.createRequest(call, nWfsID, nFromTmpl, stToken), call.user);
    },
    "PUT /KVB/GEN/WFE/SaveDraft": (call) => {
      // The braces drop the store's result, so this route returns nothing, unlike Submit, which
      // passes its result on.
      requestStore.saveDraft(call, requestIdIn(call), readForm(call));
    },
    "POST /KVB/GEN/WFE/Submit": (call) => requestStore.submitRequest(call, requestIdIn(call), readForm(call)),
    "POST /KVB/GEN/WFE/Approve": (call) => {
      requestStore.decideRequest(call, requestIdIn(call), readDecision(call));
    },
    "PUT /KVB/GEN/WFE/SaveApproveDraft": (call) => {
      requestStore.saveDraftDecision(call, requestIdIn(call), readDecision(call));
    },
    "DELETE /KVB/GEN/WFE/Remove": (call) => {
      requestStore.removeRequest(call, requestIdIn(call));
    },
    "PUT /KVB/GEN/WFE/SetRefBy": (call) => {
      requestStore.linkPrecursor(call, call.body.ReadQWord("", "Cited"), call.body.ReadQWord("", "RefBy"));
    },

    "POST /KVB/GEN/WFE/ATT/AddTo": (call) => {
      // The id comes from the query string here, whereas the route for removing a file takes it
      // from the body.
      const request = requestStore.findOwnDraft(call.query.get("wf_id") ?? "", call.user);
      // Asks the store at each check instead of fixing a list of readers at upload, so the answer
      // can follow the state of the request.
      const mayRead = (user: Person) => requestStore.mayRead(user, request);
      // The row is added to the draft's files, where the remove route looks for it by its first
      // element, the file's id.
      return storeUpload(call, mayRead, (row) => request.files.push(row));
    },
    "DELETE /KVB/GEN/WFE/ATT/Remove": ({ body, user }) => {
      const request = requestStore.findOwnDraft(body.ReadQWord("", "WfID"), user);
      // Searches this draft's files only, so the id of a file that belongs elsewhere finds nothing
      // and deletes nothing.
      const index = request.files.findIndex(([file]) => file === body.ReadQWord("", "AttID"));
      // The check for a negative index matters: `splice(-1, 1)` would take out the last file. A
      // file that is found leaves both the draft and the company's files.
      for (const [file] of index < 0 ? [] : request.files.splice(index, 1)) company.files.delete(file);
    },
    ...createDiscussionRoutes({
      apiPath: "/KVB/GEN/WFE/DIZ",
      recordIdKey: "WfID",
      recordIdParameter: "wf_id",
      // Looks up the request for the calling user each time, as the notification does, so both go
      // through the store's own lookup rather than a saved reference.
      threadOf: (id, user) => requestStore.findRequest(id, user).thread,
      notificationFor: (id, user) => {
        const { applicant, approverId, decisions, scheme } = requestStore.findRequest(id, user);
        // Covers the applicant, the current approver and those who have decided. An id can occur
        // more than once, for example if the current approver also made an earlier decision.
        const recipientIds = [applicant.id, approverId, ...decisions.map((one) => one.approverId)];
        // Same type and argument as the "WF/Diz" sample message, so a change to this shape affects
        // the samples too.
        return { recipientIds, stType: "WF/Diz", args: { WfScheme: scheme.id } };
      },
    }),
  };
}
