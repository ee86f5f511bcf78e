import { ExtensionMgr, extension, models } from "#client";
import { BIT_MANAGE, type Fields } from "#records";
import { userSections } from "./records.ts";

export type Balance = Fields<typeof userSections>["balances"][number];

const isLeft = ({ remaining, remainingTimes }: Balance): boolean => remaining > 0 && remainingTimes !== 0;

/** What this module keeps of a user. */
export class CUserExt extends extension(userSections) {
  /** Whoever manages vacations sees all balances; others see those that say something. */
  get visibleBalances(): Balance[] {
    const seesAll = models().GetAppMgr().HasPermission("#user.hr.vacation.", BIT_MANAGE);
    return this.balances.filter((balance) => seesAll || !isHidden(balance));
  }
  get usableBalances(): Balance[] {
    return this.visibleBalances.filter(isLeft);
  }
  hasLeft(type: number): boolean {
    return this.usableBalances.some((balance) => Number(balance.type) === type);
  }
}

function isHidden({ type: id, usedTimes, remaining, frozen }: Balance): boolean {
  const type = models().mdlHRAMMgr?.GetVaTypeMgr().GetEntityById(id);
  if (type?.bHidden) return true;
  return usedTimes === 0 && (!type?._bAutoBinding || (remaining === 0 && frozen === 0));
}

export class CHRAMUserExtMgr extends ExtensionMgr<CUserExt> {
  record = CUserExt;
  SetCurSelUserExtInfo = this.set;
  GetCurUserExt = this.get;
  CreateTempUseExtUser = this.create;
}
