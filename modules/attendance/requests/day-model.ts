/** What other code reads of a request for some hours of a day, and of its confirmations. */
import type { Field, Live } from "#forms";
import { type CConfig, FormatTimeByOffsetMinutes, GetUTCSecond } from "#records";
import { type Asked, hasTimes, type hrConfirm, type managerConfirm } from "./confirmations.ts";
import { readableLengths } from "./length-model.ts";

interface AskedDay extends Asked {
  readonly "!Dpt": Field<string>;
  readonly "MA Type": Field<number | null>;
  readonly "Present Type": Field<string>;
  readonly Reason: Field<string>;
}
interface Confirmations {
  readonly "Manager Confirm": Live<ReturnType<typeof managerConfirm>["fields"]>;
  readonly "HR Confirm": Live<ReturnType<typeof hrConfirm>["fields"]>;
}
interface Model {
  readonly fields: Confirmations;
  readonly trees: Record<string, CConfig>;
}

function getters(model: Model, asked: () => AskedDay) {
  const manager = () => model.fields["Manager Confirm"];
  const hr = () => model.fields["HR Confirm"];
  const confirmedTime = (end: "Begin Offset" | "End Offset") =>
    hasTimes(model.trees["Manager Confirm"]) ? FormatTimeByOffsetMinutes(manager()[end].value) : "";
  return {
    GetEmployee: () => asked().Employee.value ?? 0,
    GetDptTxt: () => asked()["!Dpt"].value,
    GetMAType: () => asked()["MA Type"].value ?? 0,
    GetPresentType: () => asked()["Present Type"].value || "0",
    GetReason: () => asked().Reason.value,
    GetDuration: () => asked()["!Duration"].value?.minutes ?? 0,
    GetDurationTxt: () => asked()["!Duration"].text,
    GetMCDate: () => String(GetUTCSecond(manager().Date.value)),
    GetMCBeginOffsetTxt: () => confirmedTime("Begin Offset"),
    GetMCEndOffsetTxt: () => confirmedTime("End Offset"),
    GetMCRemarks: () => manager().Remarks.value,
    GetMCDuration: () => manager()["!MCDuration"].value?.minutes ?? 0,
    GetMCDurationTxt: () => manager()["!MCDuration"].text,
    /** As it travels: below 0 it counts down from 2³². */
    GetHRCAdjMintues: () => (hr()["Adj. Mintues"].value ?? 0) >>> 0,
    GetHRCRemarks: () => hr().Remarks.value,
    GetHRDuration: () => hr()["!HRCDuration"].value?.minutes ?? 0,
    GetHRDurationTxt: () => hr()["!HRCDuration"].text,
  };
}

/** `class CWftOT extends readableDay(formModel(sections), "OT Info")` */
export function readableDay<M extends Model>(
  model: new (form?: CConfig) => M,
  section: keyof M["fields"],
): new (
  form?: CConfig,
) => M & ReturnType<typeof getters> {
  const Base = readableLengths(model) as unknown as new (form?: CConfig) => Model;
  class Readable extends Base {
    constructor(form?: CConfig) {
      super(form);
      Object.assign(
        this,
        getters(this, () => (this.fields as M["fields"])[section] as never),
      );
    }
  }
  return Readable as never;
}
