import { ExtensionMgr, extension, models } from "#client";
import { BIT_MANAGE, BITS_READ, BITS_WRITE } from "#records";
import { Balance } from "./balances.ts";
import { userSections } from "./sections.ts";

/** What this module keeps of a user: how they work and are counted, and what they have of each kind of leave. */
export class CUserExt extends extension(userSections) {
  /** Whoever manages vacations sees all balances; others see those that say something. */
  get visibleBalances(): Balance[] {
    const seesAll = models().GetAppMgr().HasPermission("#user.hr.vacation.", BIT_MANAGE);
    const all = this.balances.map((values) => new Balance(values, this.iSchd._nSchdRule));
    return all.filter((balance) => seesAll || !balance.isHidden);
  }
  get usableBalances(): Balance[] {
    return this.visibleBalances.filter(({ isLeft }) => isLeft);
  }
  get gVacation() {
    return this.visibleBalances.map(({ row }) => row);
  }

  VacationCanRead() {
    return this.may("#user.hr.vacation.", BITS_READ);
  }
  VacationCanWrite() {
    return this.may("#user.hr.vacation.", BITS_WRITE);
  }
  SchedulingCanRead() {
    return this.may("#user.hr.scheduling.", BITS_READ);
  }
  SchedulingCanWrite() {
    return this.may("#user.hr.scheduling.", BITS_WRITE);
  }
  AttendtypeCanRead() {
    return this.may("#user.hr.attendtype.", BITS_READ);
  }
  AttendtypeCanWrite() {
    return this.may("#user.hr.attendtype.", BITS_WRITE);
  }
}

export class CHRAMUserExtMgr extends ExtensionMgr<CUserExt> {
  record = CUserExt;
  SetCurSelUserExtInfo = this.set;
  GetCurUserExt = this.get;
  CreateTempUseExtUser = this.create;

  /** Something is left of the vacation type. */
  IsVacationValid = (id: number | string, user?: CUserExt): boolean =>
    Number(id) !== 0 && (user?.usableBalances.some(({ typeId }) => typeId === Number(id)) ?? false);
}
