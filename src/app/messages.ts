/** What modules register for pages of others: it waits until these are there. */
import { CApiNexus } from "../core/api-nexus.ts";

/** `options` or, for a few names, `iOption` carry the arguments of a registration. */
export interface Message {
  type: string;
  callback?: unknown;
  options?: Record<string, unknown>;
  iOption?: Record<string, unknown>;
}

export const g_rootApiNexus = new CApiNexus();
export const post = (message: Message): boolean => g_rootApiNexus.PostCall("Base", message);
