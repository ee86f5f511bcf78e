/** The module's request types. */
import { hireRequestType } from "./hire.ts";
import { interviewRequestType } from "./interview.ts";
import { requisitionRequestType } from "./requisition.ts";

/**
 * Typing model as unknown lets the different form classes share one list. Add any further request
 * type here.
 */
export const requestTypes: readonly { id: number; title: string; model: unknown }[] = [
  requisitionRequestType,
  hireRequestType,
  interviewRequestType,
];
