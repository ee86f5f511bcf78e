import { ExtensionMgr, extension, models, type RecordExtInfo } from "#client";
import { BIT_MANAGE, withRights } from "#records";
import { Balance } from "./balances.ts";
import { userSections } from "./sections.ts";

/** What this module keeps of a user: how they work and are counted, and what they have of each kind of leave. */
export class CUserExt extends withRights(extension(userSections), {
  Vacation: "#user.hr.vacation.",
  Scheduling: "#user.hr.scheduling.",
  Attendtype: "#user.hr.attendtype.",
}) {
  /** The visible balances as desktop pages know them, with the texts that held when they were made. */
  declare gVacation: Balance["row"][];

  override Import(info: RecordExtInfo): void {
    super.Import(info);
    this.TranslateVacationInfo();
  }
  TranslateVacationInfo(): void {
    this.gVacation = this.visibleBalances.map(({ row }) => row);
  }

  /** Whoever manages vacations sees all balances; others see those that say something. */
  get visibleBalances(): Balance[] {
    const seesAll = models().GetAppMgr().HasPermission("#user.hr.vacation.", BIT_MANAGE);
    const all = this.balances.map((values) => new Balance(values, this.iSchd._nSchdRule));
    return all.filter((balance) => seesAll || !balance.isHidden);
  }
  get usableBalances(): Balance[] {
    return this.visibleBalances.filter(({ isLeft }) => isLeft);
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
