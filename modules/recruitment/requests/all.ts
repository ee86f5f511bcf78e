/** The module's request types. */
import { hire } from "./hire.ts";
import { interview } from "./interview.ts";
import { requisition } from "./requisition.ts";

export const requestTypes: readonly { id: number; title: string; model: unknown }[] = [requisition, hire, interview];
