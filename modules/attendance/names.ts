/** By which desktop pages and modules of others reach this one. */
import type { Words } from "#forms";
import { MarkGridColumnBg } from "#records";
import { CPartAttendantLog } from "./day-record.ts";
import { CAttendantLog, CAttendantLogMgr } from "./days.ts";
import { DisplayDayByMinutes } from "./durations.ts";
import { BatchCreateLeaveWft } from "./leave-import.ts";
import { requestTypes } from "./request-types.ts";
import { CSchdRule } from "./schedule-rule.ts";
import { MakeRedFlagStates, TranslateStates, TranslateStatesForEYA, TranslateStatesNoneShowEYA } from "./states.ts";
import { TranslateDesc, TranslateOper, TranslateTime } from "./summaries.ts";
import { CVacationType } from "./vacation-type.ts";

/** Their lists take markup. */
const inRed = (words: Words): string =>
  typeof words === "string"
    ? words
    : words.map((one) => (typeof one === "string" ? one : MarkGridColumnBg(one.text, "#ff0000"))).join("");

/**
 * Holds the import function as an instance field, so that callers reach it one level down, through
 * `ctlAm`.
 */
export class CHrAmCtl {
  BatchCreateLeaveWft = BatchCreateLeaveWft;
}

/**
 * The outer keys are dotted paths, the inner ones the names found there. `requestTypes` is spread
 * first, so an entry below it with the same name would win.
 */
export const names = {
  "app.IMPL.BMOD.HRAM": {
    ...requestTypes,
    ctlAm: new CHrAmCtl(),
    DisplayDayByMinutes,
    TranslateOper,
    TranslateTime,
    TranslateDesc,
    TranslateStates,
    // Joins the words into one string: ["A", { text: "B" }] becomes "A" followed by
    // MarkGridColumnBg("B", "#ff0000"). A result that is already a string passes unchanged.
    TranslateStatesForEYA: (stStates: string) => inRed(TranslateStatesForEYA(stStates)),
    TranslateStatesNoneShowEYA,
    MakeRedFlagStates: (stText: string, stStates: string) => inRed(MakeRedFlagStates(stText, stStates)),
  },
  "QXMS.MODEL.HRAM": { CSchdRule, CVacationType, CAttendantLog, CPartAttendantLog, CAttendantLogMgr },
};
