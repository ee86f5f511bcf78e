/** Globals for third-party code. They exist once this module's view has loaded. */
import { lpk, models } from "#client";
import { ToFixedStr } from "#records";
import { CWftExpense } from "./requests/claim.ts";
import { CWftLoan } from "./requests/loan.ts";
import { CWftPayment } from "./requests/payment-request.ts";
import { CWftPurchase } from "./requests/purchase.ts";
import { CWftRepayment } from "./requests/repayment.ts";
import { CWftUsage } from "./requests/usage.ts";

/** Returns "1.5 hours", "2 Days" or "1 Days and 2 hours". */
export function DisplayDayByMinutes(minutes: number, hoursOfDay?: number): string {
  const hours = (part: number) => ToFixedStr(part / 60, { bAuto: true });
  const day = (hoursOfDay || 24) * 60;
  if (minutes / day < 1) return lpk("fin_exp.{TH} hours", { TH: hours(minutes) });
  const [D, rest] = [String(Math.floor(minutes / day)), minutes % day];
  return rest === 0 ? lpk("fin_exp.{D} Days", { D }) : lpk("fin_exp.{D} Days and {H} hours", { D, H: hours(rest) });
}

interface GridRow {
  get(column: string): unknown;
  set(column: string, value: unknown): void;
  commit(): void;
}
interface GridRows {
  each(visit: (row: GridRow) => void): void;
  remove(rows: GridRow[]): void;
}

/** Sets the company's own currency in a row without one. */
export function SetDefaultCurrency({ iRecord, dataIndex = "Currency" }: { iRecord?: GridRow; dataIndex?: string }) {
  const own = models().mdlFinMgr?.GetCurrencyMgr().GetLocalCurrency();
  if (!iRecord || !own || String(iRecord.get(dataIndex) ?? "") !== "") return;
  iRecord.set(dataIndex, own.nId);
  iRecord.commit();
}

export class CFINCtl {
  /** Removes the totals of currencies that no row has. */
  FinWfeTotalGridRemoveUnUseCurrencyRecord(rows?: GridRows, totals?: GridRows): void {
    if (!rows || !totals) return;
    const used = new Set<string>();
    rows.each((row) => void used.add(String(row.get("Currency"))));
    const unused: GridRow[] = [];
    totals.each((total) => void (used.has(String(total.get("ID"))) || unused.push(total)));
    totals.remove(unused);
  }
}

export const pageGlobals = {
  "QXMS.MODEL": { CWftExpense, CWftLoan, CWftRepayment, CWftPayment, CWftPurchase, CWftUsage },
  "QXMS.FIN": {
    CONSTANT: { FINSETTINGSTARTMENUITEMS: "FinSettingStartMenuItems", FINSETTINGWESTICON: "FINSettingWestIcon" },
  },
  "QXMS.CONTROLLER.FIN": { CFINCtl },
  "app.IMPL.BMOD.FIN": { ctlFin: new CFINCtl(), DisplayDayByMinutes, SetDefaultCurrency },
};
