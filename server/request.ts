/** A request as the practice server stores it. */
import type { CConfig } from "../src/core/config.ts";
import type { Push } from "./area.ts";
import type { Person } from "./company.ts";
import type { DiscussionThread } from "./discussions.ts";
import type { GivenDecision, Scheme } from "./schemes.ts";
import type { FileRow } from "./uploads.ts";

export const State = { preparing: 1, submitted: 2, approved: 3, rejected: 4, revoked: 5 } as const;

interface Decision extends GivenDecision {
  id: string;
  time: number;
  approver: number;
  delegation: number;
  path: string;
}

export interface Request {
  id: string;
  token: string;
  scheme: Scheme;
  applicant: Person;
  target: number;
  state: number;
  form: CConfig;
  remarks: string;
  changed: number;
  submitted: number;
  effective: number;
  /** Index of the current approval step. */
  step: number;
  approver: number;
  trustee: number;
  decisions: Decision[];
  /** Decisions that approvers have saved but not sent, by the approver's id. */
  drafts: Map<number, { comments: string; form: CConfig }>;
  referencedBy: string;
  files: FileRow[];
  thread: DiscussionThread;
  /** The submitted form and the response, for a client that repeats the call because the response got lost. */
  submission?: { sent: CConfig; answer: CConfig | undefined };
}

/** The user who does something, and the function that sends events about it. */
export interface Acting {
  user: Person;
  push: Push;
}
