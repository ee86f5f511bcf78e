/** The practice server's calls that compute working time and overtime. */
import type { CConfig } from "#records";
import type { ApiCall, Routes } from "../../../server/routes.ts";
import { makeTree } from "../../../server/trees.ts";
import type { CSchdRule } from "../schedule-rule.ts";
import { readDayNumber } from "./days.ts";
import {
  countOvertimeMinutes,
  countWorkingMinutes,
  type MinuteSpan,
  minutesPerDay,
  roundToSteps,
} from "./working-time.ts";

/** `scheduleRuleOf` throws a refusal if the employee doesn't exist. */
export function createWorkingTimeRoutes(
  path: string,
  scheduleRuleOf: (employee: number) => CSchdRule | undefined,
): Routes {
  // The rule is looked up before anything else is read. Without a rule the answer is 0 minutes,
  // while a refusal from `scheduleRuleOf` isn't caught here and ends the call.
  const respondWithDuration = (call: ApiCall, countMinutes: (rule: CSchdRule) => number): CConfig => {
    const rule = scheduleRuleOf(call.body.ReadDWord("", "UID"));
    return makeTree({ Duration: rule ? countMinutes(rule) : 0 });
  };
  // Offsets are minutes added to midnight of their own day: day 10 with a BeginOffset of 540 gives
  // 10 * 1440 + 540 = 14940.
  const readMinuteSpan = (call: ApiCall, firstDayKey: string, lastDayKey: string): MinuteSpan => [
    readDayNumber(call.body, firstDayKey) * minutesPerDay + call.body.ReadDWord("", "BeginOffset"),
    readDayNumber(call.body, lastDayKey) * minutesPerDay + call.body.ReadDWord("", "EndOffset"),
  ];
  const makeWorkingTimeRoute = (firstDayKey: string) => (call: ApiCall) =>
    respondWithDuration(call, (rule) => {
      const workingMinutes = countWorkingMinutes(
        rule,
        readMinuteSpan(call, firstDayKey, "EndDay"),
        call.body.ReadDWord("", "HDayOpt"),
      );
      // With a step of 30, 100 minutes become 90, or 120 if "RoundUp" is set.
      return roundToSteps(rule, "Minimal Step", workingMinutes, call.body.ReadBool("", "RoundUp"));
    });

  return {
    [`PUT ${path}/CalcWorkingDuration`]: makeWorkingTimeRoute("BeginDay"),
    [`PUT ${path}/CalcWorkingDurationInSingleDay`]: makeWorkingTimeRoute("Date"),
    [`PUT ${path}/CalcOvertimeDuration`]: (call) =>
      respondWithDuration(call, (rule) => {
        // Both offsets belong to the same day, so 22:00 to 02:00 arrives as 1320 and 120, and the
        // end moves to 1560. Equal offsets give a full day, not an empty span.
        const [from, to] = readMinuteSpan(call, "Date", "Date");
        // overtime may end after midnight
        const span: MinuteSpan = [from, to <= from ? to + minutesPerDay : to];
        // Without the `roundUp` argument, overtime rounds down: 110 minutes in steps of 60 count
        // as 60.
        return roundToSteps(
          rule,
          "Minimal OT",
          countOvertimeMinutes(rule, span, call.body.ReadBool("", "CalcDoubleEnd")),
        );
      }),
  };
}
