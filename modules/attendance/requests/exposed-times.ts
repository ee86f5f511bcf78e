/** Getters for third-party code whose names or results differ from those that the fields' declarations create. */
import type { Field } from "#forms";
import { dayToMicroseconds, FormatTimeByOffsetMinutes } from "#records";

type TimeField = Field<number | null>;
/** Without a begin time the text is "00:00", without an end time "24:00". */
export const formatBeginTime = ({ value }: TimeField): string => FormatTimeByOffsetMinutes(value);
export const formatEndTime = ({ value }: TimeField): string => FormatTimeByOffsetMinutes(value, true);
/** 0 means that the manager hasn't entered a time. */
const formatConfirmedTime = ({ value, text }: TimeField): string => (value ? text : "");
/** The day as it is saved: microseconds since 1970. An empty day also has such a number. */
export const toStoredDay = ({ value }: Field<string>): string => String(dayToMicroseconds(value));

interface ConfirmationSections {
  readonly "Manager Confirm": { readonly "Begin Offset": TimeField; readonly "End Offset": TimeField };
  readonly "HR Confirm": { readonly "Adj. Mintues": TimeField };
}
const managerGetterPrefix = "GetManagerConfirm";

export const confirmationGetters = {
  GetMCDate: `${managerGetterPrefix}Date`,
  GetMCBeginOffsetTxt: ({ "Manager Confirm": manager }: ConfirmationSections) =>
    formatConfirmedTime(manager["Begin Offset"]),
  GetMCEndOffsetTxt: ({ "Manager Confirm": manager }: ConfirmationSections) =>
    formatConfirmedTime(manager["End Offset"]),
  GetMCRemarks: `${managerGetterPrefix}Remarks`,
  GetMCDuration: `${managerGetterPrefix}Duration`,
  GetMCDurationTxt: `${managerGetterPrefix}DurationTxt`,
  /** Third-party code expects an unsigned number: 2³² - 30 for -30. */
  GetHRCAdjMintues: ({ "HR Confirm": hr }: ConfirmationSections) => (hr["Adj. Mintues"].value ?? 0) >>> 0,
  GetHRCRemarks: "GetHRConfirmRemarks",
  GetHRDuration: "GetHRConfirmDuration",
  GetHRDurationTxt: "GetHRConfirmDurationTxt",
};
