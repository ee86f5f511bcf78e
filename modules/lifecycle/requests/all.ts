/** The module's request types. */
import { models } from "#client";
import { checkIn } from "./check-in.ts";
import { checkOut } from "./check-out.ts";
import { contractRenewal } from "./contract.ts";
import { dismissal } from "./dismissal.ts";
import { resignation, retirement } from "./leaving.ts";
import { probation } from "./probation.ts";
import { transfer } from "./transfer.ts";

const typesWithoutTables = [
  dismissal,
  retirement,
  resignation,
  probation,
  contractRenewal,
  checkIn,
  checkOut,
  transfer,
];

// all of them show job positions, so they need the tables of the common HR module
export const requestTypes: readonly { id: number; title: string; model: unknown }[] = typesWithoutTables.map(
  (type) => ({
    ...type,
    tables: () => [models().mdlHRCMNMgr],
  }),
);
