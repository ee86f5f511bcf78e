/** Finds the requests that a user may read, and writes a request for the client. */
import { CConfig } from "../src/core/config.ts";
import { formatStoredDay } from "../src/core/date-time.ts";
import { writeColumns } from "../src/core/record.ts";
import { requestColumns } from "../src/workflow/model/records.ts";
import type { Company, Person } from "./company.ts";
import { RequestState, type StoredRequest } from "./request.ts";
import { summaryOf, writeSchemeInfo } from "./schemes.ts";

export interface RequestListQuery {
  nExportFor: number;
  nWfType?: number;
  nWfScheme?: number;
  nState?: number;
  nRefBy?: number;
  nTarget?: number;
  stWfTypes?: string;
}

/**
 * Only a submitted request can be decided, by its current approver or the trustee. `enterStep`
 * replaces both ids at each step it enters, so someone who decided step 0 can't decide step 1
 * unless that step names them, too.
 */
export const mayDecide = (user: Person, { state, approverId, trusteeId }: StoredRequest): boolean =>
  state === RequestState.submitted && [approverId, trusteeId].includes(user.id);

/**
 * The order of the checks matters. A draft is hidden from everybody but its applicant before the
 * participants are looked at, so earlier approvers lose sight of a request that was sent back
 * until it is submitted again.
 */
export function mayReadRequest(company: Company, user: Person, request: StoredRequest): boolean {
  // Compares objects, not ids, so callers must pass the person object that the request was created
  // with.
  if (request.applicant === user) return true;
  if (request.state === RequestState.preparing) return false;
  const { targetId, decisions, approverId, trusteeId, applicant } = request;
  // People who have decided stay in this list, so they can still read the request after it has
  // moved on or ended.
  const participantIds = [targetId, approverId, trusteeId, ...decisions.map((one) => one.approverId)];
  if (participantIds.includes(user.id) || company.managerIdOf(applicant) === user.id) return true;
  // A person without an account has no rights, and a right that is absent counts as 0.
  const rights = user.account?.rights ?? {};
  return ["#", "#user.hr."].some((right) => (rights[right] ?? 0) !== 0);
}

/** Returns the requests of a list, the latest change first. */
export function filterRequests(
  company: Company,
  requests: Iterable<StoredRequest>,
  user: Person,
  { nExportFor, nWfType, nWfScheme, nState, nRefBy, nTarget, stWfTypes = "" }: RequestListQuery,
): StoredRequest[] {
  // For example, "66579/2,66306" gives type 66579 in state 2 and type 66306 with state 0, which
  // stands for each state. An empty text splits into one empty part, which is dropped, so it
  // restricts nothing.
  const typesAndStates = stWfTypes.split(",").flatMap((one) => {
    const [type, state] = one.split("/");
    return type ? [{ type: Number(type), state: Number(state ?? 0) }] : [];
  });
  const isInRequestedList = (request: StoredRequest): boolean => {
    const { applicant, targetId, decisions } = request;
    if (nExportFor === 0) return applicant === user;
    if (nExportFor === 1) return mayDecide(user, request);
    if (nExportFor === 2) return decisions.some(({ approverId }) => approverId === user.id);
    if (!mayReadRequest(company, user, request)) return false;
    // Reached for values of `nExportFor` other than 0, 1 and 2. The value 4 narrows the readable
    // requests to those that concern the user.
    return nExportFor === 4 ? targetId === user.id : !nTarget || targetId === nTarget;
  };
  // A criterion that is 0 or left out doesn't restrict the list. `nRefBy` differs: an explicit 0
  // hides requests that have a successor, while leaving it out shows them.
  const matchesQuery = ({ scheme, state, targetId, successorId }: StoredRequest): boolean =>
    (!nWfType || scheme.type === nWfType) &&
    (!nWfScheme || scheme.id === nWfScheme) &&
    (!nState || state === nState) &&
    (nRefBy !== 0 || successorId === "0") &&
    (!nTarget || targetId === nTarget) &&
    (typesAndStates.length === 0 ||
      typesAndStates.some((one) => one.type === scheme.type && [0, state].includes(one.state)));
  // Copies the requests, so sorting leaves the caller's collection alone. Those changed in the
  // same millisecond are ordered by id, compared as text, the greater first.
  return [...requests]
    .filter((request) => matchesQuery(request) && isInRequestedList(request))
    .sort((a, b) => b.changedAtMs - a.changedAtMs || (a.id < b.id ? 1 : -1));
}

/**
 * Turns milliseconds into microseconds: 5 becomes "5000".
 */
const toMicrosecondsText = (time: number): string => String(time * 1000);

/**
 * The result depends on the user: the draft decision, the discussion and `bCanManage` are theirs.
 * It doesn't check whether the user may read the request, so callers get it from `findRequest` or
 * a filtered list first.
 */
export function writeRequest(request: StoredRequest, user: Person): CConfig {
  const { scheme, decisions, draftDecisions, thread, state } = request;
  const draftDecision = draftDecisions.get(user.id);
  const discussionTree = new CConfig();
  thread.writeTo(discussionTree, user);
  const requestValues = {
    stId: request.id,
    stTimestamp: toMicrosecondsText(request.changedAtMs),
    stReferencedBy: request.successorId,
    stEffectiveDay: request.effectiveAtMs === 0 ? "" : formatStoredDay(toMicrosecondsText(request.effectiveAtMs)),
    nApplicant: request.applicant.id,
    nNextApprover: request.approverId,
    nNextTruestee: request.trusteeId,
    nTargetUID: request.targetId,
    nScheme: scheme.id,
    nSchemeType: scheme.type,
    nState: state,
    nNextStep: request.step,
    stRemarks: request.remarks,
    stExtInfo: summaryOf(request),
    stDraftComments: draftDecision?.comments ?? "",
    bCanManage: mayDecide(user, request),
    bCanRead: state !== RequestState.preparing,
    bDizEnabled: state !== RequestState.preparing,
    cfgScheme: writeSchemeInfo(scheme),
    cfgForm: request.form,
    cfgDraftForm: draftDecision?.form ?? new CConfig(),
    cfgSupplements: scheme.makeSupplements?.(request) ?? new CConfig(),
    gApprovals: decisions.map(({ id, time, approverId, replacedApproverId, approverCode, comments, form }) => ({
      stId: id,
      stTime: toMicrosecondsText(time),
      nApprover: approverId,
      nDelegation: replacedApproverId,
      stCause: approverCode,
      stComments: comments,
      cfgForm: form,
    })),
    iAttInfo: { GetAttInfo: () => request.files },
    cfgDiz: discussionTree,
  };
  return writeColumns(requestColumns, new CConfig(), requestValues, true);
}
