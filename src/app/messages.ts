/** Messages to third-party pages. They are queued until such a page registers a processor. */
import { CApiNexus } from "../core/api-nexus.ts";

/** The arguments are in `options`; a few types use `iOption` instead. */
export interface ThirdPartyMessage {
  type: string;
  callback?: unknown;
  options?: Record<string, unknown>;
  iOption?: Record<string, unknown>;
}

export const thirdPartyMessenger = new CApiNexus(); // exchanges messages with third-party pages
export const postToThirdPartyPages = (message: ThirdPartyMessage): boolean =>
  thirdPartyMessenger.deliverOrQueueMessage("Base", message);
