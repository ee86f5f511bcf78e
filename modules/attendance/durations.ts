/** Converts durations to texts for users. */
import { lpk } from "#client";
import { ToFixedStr } from "#records";

const formatNumber = (value: number): string => ToFixedStr(value, { bAuto: true });

/** "1.5 Hours" */
export const formatHours = (minutes: number): string => `${formatNumber(minutes / 60)} ${lpk("hr_am.unit.Hours")}`;

/** A vacation type that is granted in stages: a part of it every few months. */
interface StagedType {
  bEnableStaging?: boolean;
  iStaging?: { nStepMonth: number };
}

/** Returns "1 Days and 2 hours (10 hours total)", or only hours if the day's length is 0 or the duration is less than a day. */
export function DisplayDayByMinutes(nMinutes: number | string, nDayLenHours = 0, type?: StagedType | null): string {
  const { bEnableStaging, iStaging } = type ?? {};
  const minutes = Number(nMinutes);
  // the hours may be a rounded fraction, such as 8.333 for a day of 500 minutes
  const day = Math.round(nDayLenHours * 60);
  const end = bEnableStaging ? " every {MN} month(s)" : "";
  const values = { TH: formatNumber(minutes / 60), MN: String(iStaging?.nStepMonth ?? "") };
  if (day === 0 || minutes / day < 1) return lpk(`hr_am.{TH} hours${end}`, values);
  const [days, rest] = [Math.floor(minutes / day), minutes % day];
  if (rest === 0) return lpk(`hr_am.{D} Days ({TH} hours total)${end}`, { ...values, D: String(days) });
  const key = `hr_am.{D} Days and {H} hours ({TH} hours total)${end}`;
  return lpk(key, { ...values, D: String(days), H: formatNumber(rest / 60) });
}
