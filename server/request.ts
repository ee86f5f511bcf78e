/** A request as the practice server stores it. */
import type { CConfig } from "../src/core/config.ts";
import type { Person } from "./company.ts";
import type { DiscussionThread } from "./discussions.ts";
import type { Push } from "./routes.ts";
import type { NewDecision, Scheme } from "./schemes.ts";
import type { FileRow } from "./uploads.ts";

export const RequestState = { preparing: 1, submitted: 2, approved: 3, rejected: 4, revoked: 5 } as const;

interface Decision extends NewDecision {
  id: string;
  time: number;
  approverId: number;
  replacedApproverId: number;
  approverCode: string;
}

export interface StoredRequest {
  id: string;
  clientToken: string;
  scheme: Scheme;
  applicant: Person;
  targetId: number;
  state: number;
  form: CConfig;
  remarks: string;
  changedAtMs: number;
  submittedAtMs: number;
  effectiveAtMs: number;
  /** Index of the current approval step. */
  step: number;
  approverId: number;
  trusteeId: number;
  decisions: Decision[];
  /** Decisions that approvers have saved but not sent, by the approver's id. */
  draftDecisions: Map<number, { comments: string; form: CConfig }>;
  successorId: string;
  files: FileRow[];
  thread: DiscussionThread;
  /** The submitted form and the response, for a client that repeats the call because the response got lost. */
  submission?: { form: CConfig; response: CConfig | undefined };
}

/** The user who does something, and the function that sends events about it. */
export interface CallContext {
  user: Person;
  push: Push;
}
