import { models } from "#client";
import { defineView } from "#forms";
import module from "./module.json";
import { CWftCheckIn, checkIn } from "./requests/check-in.ts";
import { CWftCheckOut, checkOut } from "./requests/check-out.ts";
import { CWftRenewOrStop, contract } from "./requests/contract.ts";
import { CWftFire, dismissal } from "./requests/dismissal.ts";
import { CWftResign, CWftRetire, resign, retire } from "./requests/leaving.ts";
import { CWftHireOrFire, probation } from "./requests/probation.ts";
import { CWftTransfer, transfer } from "./requests/transfer.ts";

const forms = {
  CWftCheckIn,
  CWftCheckOut,
  CWftHireOrFire,
  CWftRenewOrStop,
  CWftFire,
  CWftResign,
  CWftRetire,
  CWftTransfer,
};

// all of them show job positions, so their `tables` load the common HR tables
const types = [dismissal, retire, resign, probation, contract, checkIn, checkOut, transfer];

defineView(module.name, {
  requests: types.map((type) => ({ ...type, tables: () => [models().mdlHRCMNMgr] })),
  globals: { "QXMS.MODEL": forms },
});
