/** Globals for third-party code. They exist once this module's view has loaded. */

import { CWftRenewOrStop } from "./requests/contract.ts";
import { CWftFire } from "./requests/dismissal.ts";
import { CWftResign, CWftRetire } from "./requests/leaving.ts";
import { CWftCheckOut } from "./requests/offboarding.ts";
import { CWftCheckIn } from "./requests/onboarding.ts";
import { CWftHireOrFire } from "./requests/probation.ts";
import { CWftTransfer } from "./requests/transfer.ts";

/**
 * The two spreads merge into one flat object, so all eight classes lie directly under
 * `QXMS.MODEL`. The class names serve as keys, so renaming a class renames its global.
 */
export const pageGlobals = {
  "QXMS.MODEL": {
    ...{ CWftCheckIn, CWftCheckOut, CWftHireOrFire, CWftRenewOrStop },
    ...{ CWftFire, CWftResign, CWftRetire, CWftTransfer },
  },
};
