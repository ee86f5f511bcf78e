/** The module's request types. */
import { models } from "#client";
import { contractRenewalOrEndRequestType } from "./contract.ts";
import { dismissalRequestType } from "./dismissal.ts";
import { resignationRequestType, retirementRequestType } from "./leaving.ts";
import { offboardingRequestType } from "./offboarding.ts";
import { onboardingRequestType } from "./onboarding.ts";
import { probationRequestType } from "./probation.ts";
import { transferRequestType } from "./transfer.ts";

// all of them show job positions, so they need the tables of the common HR module
export const requestTypes: readonly { id: number; title: string; model: unknown }[] = [
  dismissalRequestType,
  retirementRequestType,
  resignationRequestType,
  probationRequestType,
  contractRenewalOrEndRequestType,
  onboardingRequestType,
  offboardingRequestType,
  transferRequestType,
].map((type) => ({ ...type, tables: () => [models().mdlHRCMNMgr] }));
