/** Getters for third-party code whose names or results differ from those that the fields' declarations create. */
import type { Field } from "#forms";
import { FormatTimeByOffsetMinutes, GetUTCSecond } from "#records";

type Minutes = Field<number | null>;
/** Without a begin time the text is "00:00", without an end time "24:00". */
export const beginText = ({ value }: Minutes): string => FormatTimeByOffsetMinutes(value);
export const endText = ({ value }: Minutes): string => FormatTimeByOffsetMinutes(value, true);
/** 0 means that the manager hasn't entered a time. */
const confirmedText = ({ value, text }: Minutes): string => (value ? text : "");
/** The day as it is saved: microseconds since 1970. An empty day also has such a number. */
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
  /** Third-party code expects an unsigned number: 2³² - 30 for -30. */
  GetHRCAdjMintues: ({ "HR Confirm": hr }: Confirmed) => (hr["Adj. Mintues"].value ?? 0) >>> 0,
  GetHRCRemarks: "GetHRConfirmRemarks",
  GetHRDuration: "GetHRConfirmDuration",
  GetHRDurationTxt: "GetHRConfirmDurationTxt",
};
