/** Lengths of time as people read them. */
import { lpk } from "#client";
import { ToFixedStr } from "#records";

const short = (value: number): string => ToFixedStr(value, { bAuto: true });

/** "1.5 Hours" */
export const hoursOf = (minutes: number): string => `${short(minutes / 60)} ${lpk("hr_am.unit.Hours")}`;

interface Staged {
  bEnableStaging?: boolean;
  iStaging?: { nStepMonth: number };
}

/** Days and hours; without a day's length, or below a day, hours alone. */
export function DisplayDayByMinutes(nMinutes: number | string, nDayLenHours = 0, type?: Staged | null): string {
  const { bEnableStaging, iStaging } = type ?? {};
  const minutes = Number(nMinutes);
  // a day of 500 minutes is no exact number of hours
  const day = Math.round(nDayLenHours * 60);
  const end = bEnableStaging ? " every {MN} month(s)" : "";
  const words = { TH: short(minutes / 60), MN: String(iStaging?.nStepMonth ?? "") };
  if (day === 0 || minutes / day < 1) return lpk(`hr_am.{TH} hours${end}`, words);
  const [days, rest] = [Math.floor(minutes / day), minutes % day];
  if (rest === 0) return lpk(`hr_am.{D} Days ({TH} hours total)${end}`, { ...words, D: String(days) });
  const key = `hr_am.{D} Days and {H} hours ({TH} hours total)${end}`;
  return lpk(key, { ...words, D: String(days), H: short(rest / 60) });
}
