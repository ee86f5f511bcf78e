/** Contracts and exits: the sections that this module adds to users' records. */

import { defineExtension, ExtensionMgr } from "#client";
import { addAliases } from "#records";
import { contractAndExitColumns } from "./sections.ts";

export class CUserExt extends defineExtension(contractAndExitColumns) {
  /** Returns "" if the last contract has no end date, and undefined if there is no contract. */
  GetLastContractEndDate(): string | undefined {
    return this.gCtList.at(-1)?._Enddate;
  }
}

export class CHREMUserExtMgr extends ExtensionMgr<CUserExt> {
  recordClass = CUserExt;
}

addAliases(CHREMUserExtMgr, {
  GetCurUserExt: "getSelectedExtension",
  SetCurSelUserExtInfo: "selectExtension",
  CreateTempUseExtUser: "readExtension",
});
