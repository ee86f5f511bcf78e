import { hooks } from "../../app/hook-registry.ts";
import { lpk, mainPack } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { CConfig } from "../../core/config.ts";
import { WriteValueByType } from "../../core/config-values.ts";
import { ReadTime } from "../../core/date-time.ts";
import { FormatBigId } from "../../core/numbers.ts";
import { dword, type Fields, given, qword, writeColumns } from "../../core/record.ts";
import { guarded } from "../../core/rethrow.ts";
import { uploadedRow } from "../../discussion/file-upload.ts";
import { type Answer, type Callback, type Operation, Service } from "../../model/service.ts";
import type { PrecursorQuery } from "../forms/field.ts";
import { decision, requestQuery, type requestRow, requestRows } from "./records.ts";
import { CWorkFlow } from "./workflow.ts";

export interface WorkflowListQuery extends PrecursorQuery {
  nWfScheme?: number;
  iTransObj?: unknown;
  bShowLoadMask?: boolean;
}

export interface WfeSubmitValue {
  nWfID: string;
  cfgFormData: CConfig;
  gFormData?: { stSubKey: string; stName: string; nType: number; stValue: unknown }[];
}

export interface ApprovalRecord {
  nId: string;
  nResult?: number;
  nStep?: number;
  stComments: string;
  cfgFormData: CConfig;
}

/** A row of a list, by the names of its 23 columns. */
export const listColumns = [
  "SequenceId",
  "ID",
  "Applicant",
  "Department",
  "State",
  "Timestamp",
  "SubmitTime",
  "NextApprover",
  "NextTruestee",
  "Type",
  "Scheme",
  "TargetUID",
  "ExtInfo",
  "EffectiveDay",
  "ApplicantDisValue",
  "TargetUIDDisValue",
  "TypeDisValue",
  "SchemeDisValue",
  "ExtInfoDesc",
  "bAlignRight",
  "IdDisplayValue",
  "StateDisValue",
  "NextOperDisavlue",
] as const;
export type CWorkFlowListRow = unknown[];

type ListRow = Fields<typeof requestRow>;

function describe(row: ListRow): { text: string; alignRight: boolean } {
  const translator = hooks.GetWftExtInfoTransObj(hooks.GetWftEntityById(row.nType)?.stCategory ?? "");
  if (!translator || row.stExtInfo === "") return { text: "", alignRight: false };
  const request = { nWftId: row.nType, stExtInfo: row.stExtInfo, stWfeId: row.stId };
  const text = guarded(() => translator.fnTransCb(request).stDesc) ?? "";
  return { text, alignRight: translator.bAlignRight ?? false };
}

function listRow(row: ListRow, index: number): CWorkFlowListRow {
  const users = models().GetUserMgr();
  const { text, alignRight } = describe(row);
  const ids = [row.nNextApprover, row.nNextTruestee, row.nType, row.nScheme, row.nTargetUID];
  const shown = [
    users.GetUserNameById(row.nApplicant),
    users.GetUserNameById(row.nTargetUID),
    hooks.GetWftEntityById(row.nType)?.stName ?? "",
    models().GetWFSMgr().GetNameById(row.nScheme),
  ];
  const times = [ReadTime(row.stTime), ReadTime(row.stSubmitTime)];
  const head = [index, row.stId, row.nApplicant, row.stDepartment, row.nState, ...times];
  return [...head, ...ids, row.stExtInfo, row.stEffectiveDay, ...shown, text, alignRight, row.stId, "", ""];
}

/** The client's requests: one is current, others are loaded on the side. */
export class CWorkFlowMgr extends Service {
  path = "/KVB/GEN/WFE";
  private own = new CWorkFlow();
  private submitted = new CConfig();

  GetCurWf(bNew = false): CWorkFlow {
    if (bNew) this.own = new CWorkFlow();
    return this.own;
  }

  private readonly read = this.request("POST Get", qword("ID"), (answer, id) =>
    new CWorkFlow().Import(id as string, answer),
  ) as Operation<[string], CWorkFlow>;

  GetById: Operation<[string], CWorkFlow> = async (id, fnCb, scope, o) => {
    const answer = await this.read(id, null, null, o);
    if (answer.bOk) this.own = answer.value;
    this.tell(answer, fnCb, scope);
    return answer;
  };

  /** The callback gets the loaded request first. */
  LoadEntityById: Operation<[string], CWorkFlow> = async (id, fnCb, scope, o) => {
    const answer = await this.read(id, null, null, o);
    const failure = answer.bOk ? { stErrId: "", stErrMsg: "" } : answer;
    const told = [answer.bOk ? answer.value : new CWorkFlow(), answer.bOk, failure.stErrId, failure.stErrMsg];
    guarded(() => fnCb?.apply(scope ?? this, told as never[]));
    return answer;
  };

  private tell(answer: Answer<unknown>, fnCb?: Callback | null, scope?: unknown): void {
    const failure = answer.bOk ? { stErrId: "", stErrMsg: "" } : answer;
    guarded(() => fnCb?.apply(scope ?? this, [answer.bOk, failure.stErrId, failure.stErrMsg] as never[]));
  }

  CreateWorkFlow = this.request(
    "POST Create",
    { nWfsID: dword("Scheme"), nFromTmpl: given(qword("Template")) },
    (answer) => {
      this.own.stId = answer.ReadQWord("", "ID");
    },
  );

  SaveFormDraft: Operation<[WfeSubmitValue]> = (value, ...rest) =>
    this.request("PUT SaveDraft", () => formBody(value))(...rest);

  SubmitWorkFlow: Operation<[WfeSubmitValue]> = (value, ...rest) =>
    this.request(
      "POST Submit",
      () => formBody(value),
      (answer) => {
        this.submitted = answer;
      },
    )(...rest);

  GetSubmitReturnData(): CConfig {
    return this.submitted;
  }

  SaveFormDraftByCopyData: Operation<[{ cfgModelForm: CConfig; stWfeId: string }]> = (
    { cfgModelForm, stWfeId },
    ...rest
  ) => this.SaveFormDraft({ nWfID: stWfeId, cfgFormData: cfgModelForm }, ...rest);

  Approve: Operation<[ApprovalRecord]> = (record, ...rest) =>
    this.request("POST Approve", () => writeColumns(decision, new CConfig(), record))(...rest);
  SaveApproveDraft: Operation<[ApprovalRecord]> = (record, ...rest) =>
    this.request("PUT SaveApproveDraft", () => writeColumns(decision, new CConfig(), record))(...rest);

  RemoveWorkFlow = this.request("DELETE Remove", qword("ID"));
  SetRefBy = this.request("PUT SetRefBy", { stCited: qword("Cited"), stRefBy: qword("RefBy") });

  /** Leaves the page's rows in the query. */
  RetriveList: Operation<[WorkflowListQuery], CWorkFlowListRow[]> = (query, fnCb, scope, o) => {
    const { nOffset = 0, nLimit = models().GetBrowserMgr().GetDefaultItemsPerPage() } = query;
    const asked = { ...query, nExportFor: query.nExportFor ?? 0, nOffset, nLimit };
    for (const name of ["nWfType", "nWfScheme"] as const) if (!asked[name]) delete asked[name];
    const ask = this.request(
      "POST RetriveList",
      () => writeColumns(requestQuery, new CConfig(), asked),
      (answer) => {
        query.ggmixResults = requestRows.read(answer, "").map(listRow);
        return query.ggmixResults;
      },
    );
    return ask(fnCb, scope, o ?? { bShowLoadMask: query.bShowLoadMask });
  };

  GetWorkflowState(): [value: number, text: string][] {
    const count = mainPackTitles("list.wfe.wf_state");
    return Array.from({ length: count }, (_, state) => [state, lpk("list.wfe.wf_state", null, state)]);
  }
  GetWorkFlowState = this.GetWorkflowState;

  GetDivideStringById = (id: string): string => FormatBigId(id);

  // ---- attachments of the current request ----

  SetAddAttInfo(result: string): void {
    this.own.iAttInfo.AddAtt(uploadedRow({ success: true, result }));
  }
  DelWorkFlowAtt = this.request("DELETE ATT/Remove", { nWfID: qword("WfID"), nAttID: qword("AttID") });
  RemoveTblAtt(id: string): void {
    this.own.iAttInfo.RemoveAtt(id);
  }
}

function mainPackTitles(key: string): number {
  const entry = mainPack().GetJsonValue()[key] as { Title?: unknown[] } | undefined;
  return entry?.Title?.length ?? 0;
}

function formBody({ nWfID, cfgFormData, gFormData = [] }: WfeSubmitValue): CConfig {
  const tree = new CConfig();
  tree.WriteQWord("", "ID", nWfID);
  if (cfgFormData) tree.Replace("Form", cfgFormData);
  for (const { stSubKey, stName, nType, stValue } of gFormData) {
    WriteValueByType(tree.GainSubkey("Form"), stName, nType, stValue, stSubKey);
  }
  return tree;
}
