import { models, showFailure } from "#client";
import { PageList } from "#forms";
import type { VacationBalance } from "../balances.ts";
import { attendanceModel } from "../managers.ts";

/** The user's vacation balances. They are loaded once. After an error, the next opening loads them again. */
export class VacationBalanceList {
  private balances: VacationBalance[] = [];

  readonly balanceList = new PageList<VacationBalance>({
    load: async ({ nOffset, nLimit }) => {
      if (nOffset > 0) return { bOk: true, value: this.balances.slice(nOffset, nOffset + nLimit) };
      // the balances need the names of the vacation types
      const tablesResult = await attendanceModel().ensureLoaded();
      if (!tablesResult.bOk) return tablesResult;
      const userResult = await models()
        .GetUserMgr()
        .loadUserWithoutSelecting({ nId: models().getLoggedInUserMgr().GetLoginUserId() });
      if (!userResult.bOk) return userResult;
      this.balances = attendanceModel().getEmployeeAttendanceMgr().selectExtension(userResult.value).visibleBalances;
      return { bOk: true, value: this.balances.slice(0, nLimit) };
    },
    id: ({ typeId }) => String(typeId),
    failed: (result) => showFailure("err.basic.user.loadcfg", result),
  });

  loadBalancesOnce(): void {
    if (!this.balanceList.ready) void this.balanceList.load();
  }
}
