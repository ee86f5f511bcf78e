import { ExtensionMgr, extension, models, type RecordExtInfo } from "#client";
import { BIT_MANAGE, withRights } from "#records";
import { Balance } from "./balances.ts";
import { userSections } from "./sections.ts";

/** The module's data of an employee: schedule rule, attendance type, and a balance for each vacation type. */
export class CUserExt extends withRights(extension(userSections), {
  Vacation: "#user.hr.vacation.",
  Scheduling: "#user.hr.scheduling.",
  Attendtype: "#user.hr.attendtype.",
}) {
  /** The visible balances for desktop pages. Their texts don't change when a table is loaded later. */
  declare gVacation: Balance["exposedRow"][];

  override Import(info: RecordExtInfo): void {
    super.Import(info);
    this.TranslateVacationInfo();
  }
  TranslateVacationInfo(): void {
    this.gVacation = this.visibleBalances.map(({ exposedRow }) => exposedRow);
  }

  /** All balances for users who manage vacations, else without the hidden ones. */
  get visibleBalances(): Balance[] {
    const seesAll = models().GetAppMgr().HasPermission("#user.hr.vacation.", BIT_MANAGE);
    const all = this.balances.map((values) => new Balance(values, this.iSchd._nSchdRule));
    return all.filter((balance) => seesAll || !balance.isHidden);
  }
  get usableBalances(): Balance[] {
    return this.visibleBalances.filter(({ isUsable }) => isUsable);
  }
}

export class CHRAMUserExtMgr extends ExtensionMgr<CUserExt> {
  record = CUserExt;
  SetCurSelUserExtInfo = this.set;
  GetCurUserExt = this.get;
  CreateTempUseExtUser = this.create;

  /** True if the employee can still use this vacation type. */
  IsVacationValid = (id: number | string, user?: CUserExt): boolean =>
    Number(id) !== 0 && (user?.usableBalances.some(({ typeId }) => typeId === Number(id)) ?? false);
}
