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
export function formatMinutesAsDaysAndHours(minutes: number, hoursPerDay?: number): string {
  const formatMinutesAsHours = (partMinutes: number) => ToFixedStr(partMinutes / 60, { bAuto: true });
  // An hours value of 0 falls back to 24 like a missing one, which also avoids a division by zero
  // below.
  const minutesPerDay = (hoursPerDay || 24) * 60;
  // Anything under one day is shown in hours alone, including 0 and negative values: 90 minutes
  // give 1.5 hours.
  if (minutes / minutesPerDay < 1) return lpk("fin_exp.{TH} hours", { TH: formatMinutesAsHours(minutes) });
  // With 24 hours a day, 1500 minutes are 1 day and 60 minutes, so the text says 1 day and 1 hour.
  const [D, remainingMinutes] = [String(Math.floor(minutes / minutesPerDay)), minutes % minutesPerDay];
  return remainingMinutes === 0
    ? lpk("fin_exp.{D} Days", { D })
    : lpk("fin_exp.{D} Days and {H} hours", { D, H: formatMinutesAsHours(remainingMinutes) });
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
export function fillInCompanyCurrency({ iRecord, dataIndex = "Currency" }: { iRecord?: GridRow; dataIndex?: string }) {
  const companyCurrency = models().mdlFinMgr?.GetCurrencyMgr().GetLocalCurrency();
  // Null, undefined and the empty text count as no currency, but 0 is a value and stays. Without a
  // currency at the rate 1 there is nothing to fill in.
  if (!iRecord || !companyCurrency || String(iRecord.get(dataIndex) ?? "") !== "") return;
  iRecord.set(dataIndex, companyCurrency.nId);
  iRecord.commit();
}

export class CFINCtl {
  /** Does nothing, but third-party code calls it. */
  Init(): void {}
  /** Removes the totals of currencies that no row has. */
  FinWfeTotalGridRemoveUnUseCurrencyRecord(rows?: GridRows, totals?: GridRows): void {
    if (!rows || !totals) return;
    const usedCurrencyIds = new Set<string>();
    // Ids are compared as text, since one grid may hold "1" and the other 1.
    rows.each((row) => void usedCurrencyIds.add(String(row.get("Currency"))));
    const unusedTotals: GridRow[] = [];
    // Totals are collected first and removed in one call, so the grid doesn't change while it is
    // being walked.
    totals.each((total) => void (usedCurrencyIds.has(String(total.get("ID"))) || unusedTotals.push(total)));
    totals.remove(unusedTotals);
  }
}

/**
 * The keys are the names by which third-party code finds these objects, so renaming a function
 * here must leave its key alone.
 */
export const pageGlobals = {
  "QXMS.MODEL": { CWftExpense, CWftLoan, CWftRepayment, CWftPayment, CWftPurchase, CWftUsage },
  "QXMS.FIN": {
    CONSTANT: { FINSETTINGSTARTMENUITEMS: "FinSettingStartMenuItems", FINSETTINGWESTICON: "FINSettingWestIcon" },
  },
  "QXMS.CONTROLLER.FIN": { CFINCtl },
  "app.IMPL.BMOD.FIN": {
    ctlFin: new CFINCtl(),
    DisplayDayByMinutes: formatMinutesAsDaysAndHours,
    SetDefaultCurrency: fillInCompanyCurrency,
  },
};
