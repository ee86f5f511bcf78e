/** What desktop pages and modules of others find of this module on the page; nothing here is called by our own code. */
import { lpk, models } from "#client";
import { ToFixedStr } from "#records";

/** "1.5 hours", "2 Days", "1 Days and 2 hours" */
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

/** A line that names no currency gets the company's own. */
export function SetDefaultCurrency({ iRecord, dataIndex = "Currency" }: { iRecord?: GridRow; dataIndex?: string }) {
  const own = models().mdlFinMgr?.GetCurrencyMgr().GetLocalCurrency();
  if (!iRecord || !own || String(iRecord.get(dataIndex) ?? "") !== "") return;
  iRecord.set(dataIndex, own.nId);
  iRecord.commit();
}

export class CFINCtl {
  /** Takes the totals away whose currency no line has. */
  FinWfeTotalGridRemoveUnUseCurrencyRecord(lines?: GridRows, totals?: GridRows): void {
    if (!lines || !totals) return;
    const used = new Set<string>();
    lines.each((line) => void used.add(String(line.get("Currency"))));
    const unused: GridRow[] = [];
    totals.each((total) => void (used.has(String(total.get("ID"))) || unused.push(total)));
    totals.remove(unused);
  }
}

export const pageNames = {
  "QXMS.FIN": {
    CONSTANT: { FINSETTINGSTARTMENUITEMS: "FinSettingStartMenuItems", FINSETTINGWESTICON: "FINSettingWestIcon" },
  },
  "QXMS.CONTROLLER.FIN": { CFINCtl },
  "app.IMPL.BMOD.FIN": { ctlFin: new CFINCtl(), DisplayDayByMinutes, SetDefaultCurrency },
};
