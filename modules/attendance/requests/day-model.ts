/** What other code reads of times and confirmations, where it differs from the declaration. */
import type { Field } from "#forms";
import { FormatTimeByOffsetMinutes, GetUTCSecond } from "#records";

type Minutes = Field<number | null>;
/** Without a time a day is meant from its begin to its end. */
export const beginText = ({ value }: Minutes): string => FormatTimeByOffsetMinutes(value);
export const endText = ({ value }: Minutes): string => FormatTimeByOffsetMinutes(value, true);
/** As it travels, also when there is none. */
export const storedDay = ({ value }: Field<string>): string => String(GetUTCSecond(value));

interface Confirmed {
  readonly "HR Confirm": { readonly "Adj. Mintues": Minutes };
}
const confirmed = "GetManagerConfirm";

export const confirmationNames = {
  GetMCDate: `${confirmed}Date`,
  GetMCBeginOffsetTxt: `${confirmed}BeginOffsetTxt`,
  GetMCEndOffsetTxt: `${confirmed}EndOffsetTxt`,
  GetMCRemarks: `${confirmed}Remarks`,
  GetMCDuration: `${confirmed}Duration`,
  GetMCDurationTxt: `${confirmed}DurationTxt`,
  /** Below 0 it counts down from 2³². */
  GetHRCAdjMintues: ({ "HR Confirm": hr }: Confirmed) => (hr["Adj. Mintues"].value ?? 0) >>> 0,
  GetHRCRemarks: "GetHRConfirmRemarks",
  GetHRDuration: "GetHRConfirmDuration",
  GetHRDurationTxt: "GetHRConfirmDurationTxt",
};
