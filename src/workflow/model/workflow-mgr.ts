import { moduleHooks } from "../../app/hook-registry.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { addAliases } from "../../core/aliases.ts";
import { CConfig } from "../../core/config.ts";
import { WriteValueByType } from "../../core/config-values.ts";
import { LatestOnly } from "../../core/latest-only.ts";
import { FormatBigId } from "../../core/numbers.ts";
import { bool, qword, type ValuesOf, writeColumns } from "../../core/record.ts";
import { runSafely } from "../../core/rethrow.ts";
import { type Callback, type Operation, type RequestOptions, type Result, Service } from "../../model/service.ts";
import type { PrecursorQuery } from "../forms/field.ts";
import {
  approvalDecisionColumns,
  newRequestColumns,
  requestQueryColumns,
  type requestRowColumns,
  requestRowsColumn,
} from "./records.ts";
import { CWorkFlow } from "./workflow.ts";

export interface WorkflowListQuery extends PrecursorQuery {
  nWfScheme?: number;
  bShowLoadMask?: boolean;
}

export interface FormSubmission {
  nWfID: string;
  cfgFormData: CConfig;
  gFormData?: { stSubKey: string; stName: string; nType: number; stValue: unknown }[];
}

export interface ApprovalDecision {
  nId: string;
  nResult?: number;
  stComments: string;
  cfgFormData: CConfig;
}

/** Columns that depend on the request's type. Computed again if a module registers the type after the list has loaded. */
export function makeDisplayTexts({ Type, Scheme, ExtInfo, ID }: ValuesOf<typeof requestRowColumns>) {
  const summaryFormatter = moduleHooks.summaryFormatterOf(Type);
  const describeExtraInfo = () => summaryFormatter?.fnTransCb({ nWftId: Type, stExtInfo: ExtInfo, stWfeId: ID }).stDesc;
  return {
    TypeDisValue: moduleHooks.GetWftEntityById(Type)?.stName ?? "",
    SchemeDisValue: models().GetWFSMgr().GetNameById(Scheme),
    ExtInfoDesc: (ExtInfo !== "" && runSafely(describeExtraInfo)) || "",
    bAlignRight: summaryFormatter?.bAlignRight ?? false,
  };
}

/** Third-party code reads the 23 columns by position, so their order must stay. */
const makeListRow = (row: ValuesOf<typeof requestRowColumns>, SequenceId: number) => ({
  SequenceId,
  ...row,
  ApplicantDisValue: models().GetUserMgr().GetUserNameById(row.Applicant),
  TargetUIDDisValue: models().GetUserMgr().GetUserNameById(row.TargetUID),
  ...makeDisplayTexts(row),
  IdDisplayValue: row.ID,
  // filled in by third-party pages that show the list
  StateDisValue: "",
  NextOperDisavlue: "",
});
export type RequestRow = ReturnType<typeof makeListRow>;

type CallbackAndOptions = [fnCb?: Callback | null, scope?: unknown, options?: RequestOptions];

const requestLoadColumns = { stId: qword("ID"), bWithRights: bool("WithPermInfo") };

/** Loads and saves requests. One is the current request; others can be loaded without changing it. */
export class CWorkFlowMgr extends Service {
  apiPath = "/KVB/GEN/WFE";
  private currentRequest = new CWorkFlow();
  private readonly requestLoadTracker = new LatestOnly();
  private lastSubmitResponse = new CConfig();

  GetCurWf(startNewRequest = false): CWorkFlow {
    if (startNewRequest) {
      this.requestLoadTracker.cancel();
      this.currentRequest = CWorkFlow.createFor(models().getLoggedInUserMgr().GetLoginUserId());
    }
    return this.currentRequest;
  }

  /** A copy of this manager in which the given request is always the current one. */
  copyWithCurrentRequest(request: CWorkFlow): CWorkFlowMgr {
    return Object.create(this, { currentRequest: { value: request, writable: true } });
  }

  /** Makes the request the current one, unless another one was opened meanwhile. */
  GetById(id: string, ...rest: CallbackAndOptions): Promise<Result<CWorkFlow>> {
    const isLatestLoad = this.requestLoadTracker.start();
    const loadRequest = this.defineRequest("POST Get", requestLoadColumns, (response) => {
      const request = new CWorkFlow(id, response);
      if (isLatestLoad()) this.currentRequest = request;
      return request;
    });
    return loadRequest({ stId: id, bWithRights: true }, ...rest);
  }

  /** Loads a request, with the user's rights, and doesn't change the current request. */
  loadRequestWithRights(id: string, options?: RequestOptions): Promise<Result<CWorkFlow>> {
    const loadRequest = this.defineRequest("POST Get", requestLoadColumns, (response) => new CWorkFlow(id, response));
    return loadRequest({ stId: id, bWithRights: true, ...options });
  }

  setCurrentRequest(workflow: CWorkFlow): void {
    this.requestLoadTracker.cancel();
    this.currentRequest = workflow;
  }

  /** Loads a request, without the user's rights. The callback's first argument is the request, or an empty one after a failure. */
  LoadEntityById(id: string, ...rest: CallbackAndOptions): Promise<Result<CWorkFlow>> {
    const loadRequest = this.defineRequest(
      "POST Get",
      requestLoadColumns,
      (response) => new CWorkFlow(id, response),
      new CWorkFlow(),
    );
    return loadRequest({ stId: id, bWithRights: false }, ...rest);
  }

  /** Creates the current request on the server, and fills it from the response. */
  CreateWorkFlow(
    wanted: { nWfsID: number; nFromTmpl?: string } & RequestOptions,
    ...rest: CallbackAndOptions
  ): Promise<Result<void>> {
    const request = this.currentRequest;
    const createRequest = this.defineRequest("POST Create", newRequestColumns, (response) => {
      request.Import(response.ReadQWord("", "ID"), response);
    });
    return createRequest({ ...wanted, stToken: request.stToken }, ...rest);
  }

  SaveFormDraft: Operation<[FormSubmission]> = (value, ...rest) =>
    this.defineRequest("PUT SaveDraft", () => this.makeFormBody(value))(...rest);

  SubmitWorkFlow: Operation<[FormSubmission]> = (value, ...rest) =>
    this.defineRequest(
      "POST Submit",
      () => this.makeFormBody(value),
      (response) => {
        this.lastSubmitResponse = response;
      },
    )(...rest);

  /** Returns the server's response to the last submission. */
  GetSubmitReturnData(): CConfig {
    return this.lastSubmitResponse;
  }

  /** The server rejects a decision if the request has moved on to another step. */
  sendDecision(record: ApprovalDecision, ...rest: CallbackAndOptions): Promise<Result<void>> {
    return this.defineRequest("POST Approve", () => this.makeDecisionBody(record))(...rest);
  }
  saveDecisionDraft(record: ApprovalDecision, ...rest: CallbackAndOptions): Promise<Result<void>> {
    return this.defineRequest("PUT SaveApproveDraft", () => this.makeDecisionBody(record))(...rest);
  }

  private makeFormBody({ nWfID, cfgFormData, gFormData = [] }: FormSubmission): CConfig {
    const requestBody = new CConfig();
    requestBody.WriteQWord("", "ID", nWfID);
    if (cfgFormData) requestBody.Replace("Form", cfgFormData);
    for (const { stSubKey, stName, nType, stValue } of gFormData) {
      WriteValueByType(requestBody.GainSubkey("Form"), stName, nType, stValue, stSubKey);
    }
    const sentForm = requestBody.getSubkeyOrEmpty("Form");
    if (this.currentRequest.stId === nWfID) this.currentRequest.onSent(sentForm.ReadString("", "Remarks"), sentForm);
    return requestBody;
  }

  private makeDecisionBody(record: ApprovalDecision): CConfig {
    const isCurrentRequest = this.currentRequest.stId === record.nId;
    const pendingStepNumber = isCurrentRequest ? this.currentRequest.nNextStep : undefined;
    if (isCurrentRequest) this.currentRequest.onSent(record.stComments, record.cfgFormData);
    return writeColumns(approvalDecisionColumns, new CConfig(), { nStep: pendingStepNumber, ...record });
  }

  RemoveWorkFlow = this.defineRequest("DELETE Remove", qword("ID"));
  linkRequests = this.defineRequest("PUT SetRefBy", { stCited: qword("Cited"), stRefBy: qword("RefBy") });

  /** Also writes the rows into `query.ggmixResults`, where third-party code reads them. */
  RetriveList: Operation<[WorkflowListQuery], RequestRow[]> = (query, fnCb, scope, options) => {
    const { nExportFor = 0, nOffset = 0, nLimit = models().getUserSettingsMgr().GetDefaultItemsPerPage() } = query;
    const queryWithDefaults = { ...query, nExportFor, nOffset, nLimit };
    // in the lists of approvals `nState` selects the list, and isn't a state of requests
    if ([1, 2].includes(nExportFor)) queryWithDefaults.nState = 0;
    const loadRows = this.defineRequest(
      "POST RetriveList",
      () => writeColumns(requestQueryColumns, new CConfig(), queryWithDefaults),
      (response) => {
        const requestRows = requestRowsColumn.read(response, "").map(makeListRow);
        query.ggmixResults = requestRows.map(Object.values);
        return requestRows;
      },
    );
    return loadRows(fnCb, scope, options ?? { bShowLoadMask: query.bShowLoadMask });
  };

  /** Returns the states as choices. 0 is any state. */
  listStateChoices(): [value: number, text: string][] {
    return [0, 1, 2, 3, 4, 5].map((state) => [state, lpk("list.wfe.wf_state", null, state)]);
  }

  /** Returns the id with hyphens, as users see it. */
  GetDivideStringById = (id: string): string => FormatBigId(id);

  // ---- attachments of the current request ----

  addUploadedFile(uploadResponse: string): void {
    this.currentRequest.iAttInfo.AddAtt(uploadResponse);
  }
  DelWorkFlowAtt = this.defineRequest("DELETE ATT/Remove", { nWfID: qword("WfID"), nAttID: qword("AttID") });
  removeFileFromList(id: string): void {
    this.currentRequest.iAttInfo.RemoveAtt(id);
  }
}

addAliases(CWorkFlowMgr, {
  Approve: "sendDecision",
  SaveApproveDraft: "saveDecisionDraft",
  SetRefBy: "linkRequests",
  GetWorkFlowState: "listStateChoices",
  SetAddAttInfo: "addUploadedFile",
  RemoveTblAtt: "removeFileFromList",
});
