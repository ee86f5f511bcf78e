/** Finds the requests that a user may read, and writes a request for the client. */
import { CConfig } from "../src/core/config.ts";
import { ReadDate } from "../src/core/date-time.ts";
import { writeColumns } from "../src/core/record.ts";
import { requestColumns } from "../src/workflow/model/records.ts";
import type { Company, Person } from "./company.ts";
import { type Request, State } from "./request.ts";
import { extInfoOf, schemeInfo } from "./schemes.ts";

export interface ListQuery {
  nExportFor: number;
  nWfType?: number;
  nWfScheme?: number;
  nState?: number;
  nRefBy?: number;
  nTarget?: number;
  stWfTypes?: string;
}

export const mayDecide = (user: Person, { state, approver, trustee }: Request): boolean =>
  state === State.submitted && [approver, trustee].includes(user.id);

export function mayRead(company: Company, user: Person, request: Request): boolean {
  if (request.applicant === user) return true;
  if (request.state === State.preparing) return false;
  const { target, decisions, approver, trustee, applicant } = request;
  const involved = [target, approver, trustee, ...decisions.map((one) => one.approver)];
  if (involved.includes(user.id) || company.managerOf(applicant) === user.id) return true;
  const rights = user.account?.rights ?? {};
  return ["#", "#user.hr."].some((right) => (rights[right] ?? 0) !== 0);
}

/** Returns the requests of a list, the latest change first. */
export function filterRequests(
  company: Company,
  requests: Iterable<Request>,
  user: Person,
  { nExportFor, nWfType, nWfScheme, nState, nRefBy, nTarget, stWfTypes = "" }: ListQuery,
): Request[] {
  const types = stWfTypes.split(",").flatMap((one) => {
    const [type, state] = one.split("/");
    return type ? [{ type: Number(type), state: Number(state ?? 0) }] : [];
  });
  const isListed = (request: Request): boolean => {
    const { applicant, target, decisions } = request;
    if (nExportFor === 0) return applicant === user;
    if (nExportFor === 1) return mayDecide(user, request);
    if (nExportFor === 2) return decisions.some(({ approver }) => approver === user.id);
    if (!mayRead(company, user, request)) return false;
    return nExportFor === 4 ? target === user.id : !nTarget || target === nTarget;
  };
  const matchesQuery = ({ scheme, state, target, referencedBy }: Request): boolean =>
    (!nWfType || scheme.type === nWfType) &&
    (!nWfScheme || scheme.id === nWfScheme) &&
    (!nState || state === nState) &&
    (nRefBy !== 0 || referencedBy === "0") &&
    (!nTarget || target === nTarget) &&
    (types.length === 0 || types.some((one) => one.type === scheme.type && [0, state].includes(one.state)));
  return [...requests]
    .filter((request) => matchesQuery(request) && isListed(request))
    .sort((a, b) => b.changed - a.changed || (a.id < b.id ? 1 : -1));
}

const micros = (time: number): string => String(time * 1000);

export function writeRequest(request: Request, user: Person): CConfig {
  const { scheme, decisions, drafts, thread, state } = request;
  const draft = drafts.get(user.id);
  const cfgDiz = new CConfig();
  thread.writeTo(cfgDiz, user);
  const values = {
    stId: request.id,
    stTimestamp: micros(request.changed),
    stReferencedBy: request.referencedBy,
    stEffectiveDay: request.effective === 0 ? "" : ReadDate(micros(request.effective)),
    nApplicant: request.applicant.id,
    nNextApprover: request.approver,
    nNextTruestee: request.trustee,
    nTargetUID: request.target,
    nScheme: scheme.id,
    nSchemeType: scheme.type,
    nState: state,
    nNextStep: request.step,
    stRemarks: request.remarks,
    stExtInfo: extInfoOf(request),
    stDraftComments: draft?.comments ?? "",
    bCanManage: mayDecide(user, request),
    bCanRead: state !== State.preparing,
    bDizEnabled: state !== State.preparing,
    cfgScheme: schemeInfo(scheme),
    cfgForm: request.form,
    cfgDraftForm: draft?.form ?? new CConfig(),
    cfgSupplements: scheme.supplements?.(request) ?? new CConfig(),
    gApprovals: decisions.map(({ id, time, approver, delegation, path, comments, form }) => ({
      stId: id,
      stTime: micros(time),
      nApprover: approver,
      nDelegation: delegation,
      stCause: path,
      stComments: comments,
      cfgForm: form,
    })),
    iAttInfo: { GetAttInfo: () => request.files },
    cfgDiz,
  };
  return writeColumns(requestColumns, new CConfig(), values, true);
}
