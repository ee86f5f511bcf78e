/** What other code reads of times and confirmations, where it differs from the declaration. */
import type { Field } from "#forms";
import { FormatTimeByOffsetMinutes, GetUTCSecond } from "#records";

type Minutes = Field<number | null>;
/** Without a time a day is meant from its begin to its end. */
export const beginText = ({ value }: Minutes): string => FormatTimeByOffsetMinutes(value);
export const endText = ({ value }: Minutes): string => FormatTimeByOffsetMinutes(value, true);
/** A manager who has said nothing yet leaves 0. */
const confirmedText = ({ value, text }: Minutes): string => (value ? text : "");
/** As it travels, also when there is none. */
export const storedDay = ({ value }: Field<string>): string => String(GetUTCSecond(value));

interface Confirmed {
  readonly "Manager Confirm": { readonly "Begin Offset": Minutes; readonly "End Offset": Minutes };
  readonly "HR Confirm": { readonly "Adj. Mintues": Minutes };
}
const confirmed = "GetManagerConfirm";

export const confirmationGetters = {
  GetMCDate: `${confirmed}Date`,
  GetMCBeginOffsetTxt: ({ "Manager Confirm": manager }: Confirmed) => confirmedText(manager["Begin Offset"]),
  GetMCEndOffsetTxt: ({ "Manager Confirm": manager }: Confirmed) => confirmedText(manager["End Offset"]),
  GetMCRemarks: `${confirmed}Remarks`,
  GetMCDuration: `${confirmed}Duration`,
  GetMCDurationTxt: `${confirmed}DurationTxt`,
  /** Below 0 it counts down from 2³². */
  GetHRCAdjMintues: ({ "HR Confirm": hr }: Confirmed) => (hr["Adj. Mintues"].value ?? 0) >>> 0,
  GetHRCRemarks: "GetHRConfirmRemarks",
  GetHRDuration: "GetHRConfirmDuration",
  GetHRDurationTxt: "GetHRConfirmDurationTxt",
};
