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

defineView(module.name, {
  requests: [dismissal, retire, resign, probation, contract, checkIn, checkOut, transfer],
  names: { "QXMS.MODEL": forms },
});
