/** Routes for requests, schemes and to-dos. */
import { CConfig } from "../../src/core/config.ts";
import { makeServerTree, readColumns } from "../../src/core/record.ts";
import {
  approvalStepNamesColumn,
  CPartWfs,
  decisionColumns,
  newRequestColumns,
  requestQueryColumns,
  requestRowsColumn,
  SchemeRecord,
} from "../../src/workflow/model/records.ts";
import { approverCodeNames as namesOfPaths } from "../approval-path.ts";
import type { Area, Call } from "../area.ts";
import type { Company, Person } from "../company.ts";
import { createDiscussionRoutes } from "../discussions.ts";
import { writeRequest } from "../request-record.ts";
import { requestStoreOf, type StoredRequest } from "../requests.ts";
import { type Scheme, schemeInfo, summaryOf } from "../schemes.ts";
import { storeUpload } from "../uploads.ts";
import { addSampleRequests } from "../workflow-seeds.ts";

const maxPageSize = 200;
/**
 * Turns milliseconds into a string of microseconds: 1500 becomes "1500000". Zero stands for "no
 * time" and stays "0".
 */
const micros = (time: number): string => (time === 0 ? "0" : String(time * 1000));

/**
 * Adds the schemes to the given tree and returns that same tree, so the routes can chain it with
 * writePaths, while the list writer below ignores the result.
 */
function writeSchemes(schemes: readonly Scheme[], tree: CConfig): CConfig {
  // The phrase is optional. Without one, stSp would end in a space, which trim removes.
  for (const { id, name, phrase = "", type } of schemes) {
    makeServerTree(
      CPartWfs,
      { stName: name, stSp: `${name} ${phrase}`.trim(), nType: type },
      tree.GainSubkey(`Content\\${id}`),
    );
  }
  return tree;
}

function writePaths({ header }: Call, tree: CConfig): CConfig {
  // Only the exact value "chs" selects the Chinese names. Any other locale, or none, gets the
  // English ones.
  const isChinese = header("x-locale") === "chs";
  const names = namesOfPaths.map(([code, en, chs]): [string, string] => [code, isChinese ? chs : en]);
  approvalStepNamesColumn.write(tree, names, true);
  return tree;
}

function writeList(requests: readonly StoredRequest[]): CConfig {
  // Each object is one row, whose keys are the names of the columns. EffectiveDay is the day in
  // UTC, so 86400000 gives "1970-01-02", and an unset time of 0 gives an empty string rather than
  // the first day of 1970.
  const list = requests.map((request) => ({
    ID: request.id,
    Applicant: request.applicant.id,
    Department: request.applicant.departmentId,
    State: request.state,
    Timestamp: micros(request.changedAtMs),
    SubmitTime: micros(request.submittedAtMs),
    NextApprover: request.approverId,
    NextTruestee: request.trusteeId,
    Type: request.scheme.type,
    Scheme: request.scheme.id,
    TargetUID: request.targetId,
    ExtInfo: summaryOf(request),
    EffectiveDay: request.effectiveAtMs === 0 ? "" : new Date(request.effectiveAtMs).toISOString().slice(0, 10),
  }));
  const tree = new CConfig();
  requestRowsColumn.write(tree, list, true);
  return tree;
}

export default function workflowArea(company: Company): Area {
  const requests = requestStoreOf(company);
  addSampleRequests(requests);
  // Registers writers on the company, so that code outside this area can add schemes, approver
  // names and to-dos to a tree of its own. They fill the tree they are given and return nothing.
  company.listWriters.WFS = (call, tree) => {
    writeSchemes(requests.schemes, tree);
    writePaths(call, tree);
  };
  company.listWriters.Todo = ({ user }, tree) => {
    requests.todoStore.writeTodosOf(user, tree);
  };

  // A scheme without mayApply is offered to everybody.
  const offered = ({ user }: Call) => requests.schemes.filter(({ mayApply }) => !mayApply || mayApply(user));
  const id = ({ body }: Call) => body.ReadQWord("", "ID");
  const formIn = ({ body }: Call) => body.ObtainSubkeyIfExist("Form");
  const decided = ({ body }: Call) => {
    const { nResult, nStep, stComments, cfgFormData } = readColumns(decisionColumns, body);
    // A missing result becomes -1, so it can't be mistaken for a result of 0, which `??` keeps.
    // The step is passed on as it was read.
    return { result: nResult ?? -1, step: nStep, comments: stComments, form: cfgFormData };
  };

  return {
    "GET /KVB/LCore/WFS/RetriveList": (call) => writePaths(call, writeSchemes(requests.schemes, new CConfig())),
    "GET /KVB/LCore/WFS/RetriveListForApplicant": (call) => writeSchemes(offered(call), new CConfig()),
    "POST /KVB/LCore/WFS/Get": ({ body }) => {
      const scheme = requests.findScheme(body.ReadDWord("", "ID"));
      // The approver path is taken from the scheme's info tree, while the other fields come from
      // the scheme itself, under the names that SchemeRecord expects.
      const cfgAp = schemeInfo(scheme).ObtainSubkeyIfExist("Approver Path");
      const { type: nType, extension: bExtension = false, columns: cfgColumns, options: cfgCust } = scheme;
      return makeServerTree(SchemeRecord, { nType, bExtension, cfgColumns, cfgCust, cfgAp });
    },

    "POST /KVB/LCore/Todo/RetriveList": ({ user, body }) => {
      // The default of 20 applies if the call gives no limit. Larger requests are cut to the
      // maximum: 500 becomes 200.
      const limit = Math.min(body.ReadDWord("", "Limit", 20), maxPageSize);
      return requests.todoStore.writeTodosOf(user, new CConfig(), body.ReadDWord("", "Offset"), limit);
    },

    "POST /KVB/GEN/WFE/RetriveList": ({ user, body }) => {
      const query = readColumns(requestQueryColumns, body);
      // Unlike the default in the to-do list, `||` also replaces a limit of 0 by 20.
      const limit = Math.min(query.nLimit || 20, maxPageSize);
      // The page is cut after the query has run: offset 40 and limit 20 return matches 40 to 59.
      // An offset past the end gives an empty list.
      return writeList(requests.listRequests(user, query).slice(query.nOffset, query.nOffset + limit));
    },
    "POST /KVB/GEN/WFE/Get": (call) => {
      const request = requests.findRequest(id(call), call.user);
      // With WithPermInfo, reading has a side effect: it also removes the request's news to-dos.
      // Without it, the call only reads.
      if (call.body.ReadBool("", "WithPermInfo")) requests.removeNewsTodos(call, request);
      return writeRequest(request, call.user);
    },
    "POST /KVB/GEN/WFE/Create": (call) => {
      const { nWfsID, nFromTmpl, stToken } = readColumns(newRequestColumns, call.body);
      // The token goes to the store, because repeated calls aren't handled here as they are for
      // messages.
      return writeRequest(requests.create(call, nWfsID, nFromTmpl, stToken), call.user);
    },
    "PUT /KVB/GEN/WFE/SaveDraft": (call) => {
      requests.saveDraft(call, id(call), formIn(call));
    },
    "POST /KVB/GEN/WFE/Submit": (call) => requests.submit(call, id(call), formIn(call)),
    "POST /KVB/GEN/WFE/Approve": (call) => {
      requests.decide(call, id(call), decided(call));
    },
    "PUT /KVB/GEN/WFE/SaveApproveDraft": (call) => {
      requests.saveDraftDecision(call, id(call), decided(call));
    },
    "DELETE /KVB/GEN/WFE/Remove": (call) => {
      requests.removeRequest(call, id(call));
    },
    "PUT /KVB/GEN/WFE/SetRefBy": (call) => {
      requests.linkPrecursor(call, call.body.ReadQWord("", "Cited"), call.body.ReadQWord("", "RefBy"));
    },

    "POST /KVB/GEN/WFE/ATT/AddTo": (call) => {
      // Looked up before the upload is stored, so if this throws, no file is added. The id comes
      // from the query, since the body is the file.
      const request = requests.findOwnDraft(call.query.get("wf_id") ?? "", call.user);
      // Asks the store anew on each call, so the answer follows the request's state at that time.
      const mayRead = (user: Person) => requests.mayRead(user, request);
      return storeUpload(call, mayRead, (row) => request.files.push(row));
    },
    "DELETE /KVB/GEN/WFE/ATT/Remove": ({ body, user }) => {
      const request = requests.findOwnDraft(body.ReadQWord("", "WfID"), user);
      const index = request.files.findIndex(([file]) => file === body.ReadQWord("", "AttID"));
      // The check for -1 is needed, because splice(-1, 1) would remove the last file. If the file
      // isn't in this draft, nothing is deleted, so a repeated call does no harm and can't reach
      // files of other requests.
      for (const [file] of index < 0 ? [] : request.files.splice(index, 1)) company.files.delete(file);
    },
    ...createDiscussionRoutes({
      apiPath: "/KVB/GEN/WFE/DIZ",
      recordIdKey: "WfID",
      recordIdParameter: "wf_id",
      threadOf: (id, user) => requests.findRequest(id, user).thread,
      notificationFor: (id, user) => {
        const { applicant, approverId, decisions, scheme } = requests.findRequest(id, user);
        // Recipients are the applicant, the current approver and everybody who has already
        // decided. Someone with two decisions is listed twice.
        const recipientIds = [applicant.id, approverId, ...decisions.map((one) => one.approver)];
        return { recipientIds, stType: "WF/Diz", args: { WfScheme: scheme.id } };
      },
    }),
  };
}
