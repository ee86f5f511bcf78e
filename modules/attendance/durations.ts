/** Converts durations to texts for users. */
import { lpk } from "#client";
import { ToFixedStr } from "#records";

const formatNumber = (value: number): string => ToFixedStr(value, { bAuto: true });

/** "1.5 Hours" */
export const formatMinutesAsHours = (minutes: number): string =>
  `${formatNumber(minutes / 60)} ${lpk("hr_am.unit.Hours")}`;

/** A vacation type that is granted in stages: a part of it every few months. */
interface VacationTypeGrantedInParts {
  bEnableStaging?: boolean;
  iStaging?: { nStepMonth: number };
}

/** Returns "1 Days and 2 hours (10 hours total)", or only hours if the day's length is 0 or the duration is less than a day. */
export function formatMinutesAsDays(
  nMinutes: number | string,
  nDayLenHours = 0,
  type?: VacationTypeGrantedInParts | null,
): string {
  const { bEnableStaging, iStaging } = type ?? {};
  const minutes = Number(nMinutes);
  // the hours may be a rounded fraction, such as 8.333 for a day of 500 minutes
  const minutesPerDay = Math.round(nDayLenHours * 60);
  const textKeyEnding = bEnableStaging ? " every {MN} month(s)" : "";
  const placeholderValues = { TH: formatNumber(minutes / 60), MN: String(iStaging?.nStepMonth ?? "") };
  if (minutesPerDay === 0 || minutes / minutesPerDay < 1)
    return lpk(`hr_am.{TH} hours${textKeyEnding}`, placeholderValues);
  const [days, remainingMinutes] = [Math.floor(minutes / minutesPerDay), minutes % minutesPerDay];
  if (remainingMinutes === 0)
    return lpk(`hr_am.{D} Days ({TH} hours total)${textKeyEnding}`, { ...placeholderValues, D: String(days) });
  const textKey = `hr_am.{D} Days and {H} hours ({TH} hours total)${textKeyEnding}`;
  return lpk(textKey, { ...placeholderValues, D: String(days), H: formatNumber(remainingMinutes / 60) });
}
