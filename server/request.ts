/** A request as the practice server keeps it. */
import type { CConfig } from "../src/core/config.ts";
import type { Push } from "./area.ts";
import type { Person } from "./company.ts";
import type { Thread } from "./discussions.ts";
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
  /** The step that waits. */
  step: number;
  approver: number;
  trustee: number;
  decisions: Decision[];
  /** Decisions that approvers have only saved. */
  drafts: Map<number, { comments: string; form: CConfig }>;
  referencedBy: string;
  files: FileRow[];
  thread: Thread;
  /** What was submitted and answered, for a page that asks again because the answer got lost. */
  submission?: { sent: CConfig; answer: CConfig | undefined };
}

/** Who acts, and how others learn of it. */
export interface Acting {
  user: Person;
  push: Push;
}
