/** The practice server's calls that compute working time and overtime. */
import type { CConfig } from "#records";
import type { Area, Call } from "../../../server/area.ts";
import { values } from "../../../server/trees.ts";
import type { CSchdRule } from "../schedule-rule.ts";
import { dayIn } from "./days.ts";
import { minutesPerDay, overtimeMinutes, roundToSteps, type Span, workingMinutes } from "./working-time.ts";

/** `ruleOf` throws a refusal if the employee doesn't exist. */
export function timeCalls(path: string, ruleOf: (employee: number) => CSchdRule | undefined): Area {
  const duration = (call: Call, count: (rule: CSchdRule) => number): CConfig => {
    const rule = ruleOf(call.body.ReadDWord("", "UID"));
    return values({ Duration: rule ? count(rule) : 0 });
  };
  const spanOf = (call: Call, firstDay: string, lastDay: string): Span => [
    dayIn(call.body, firstDay) * minutesPerDay + call.body.ReadDWord("", "BeginOffset"),
    dayIn(call.body, lastDay) * minutesPerDay + call.body.ReadDWord("", "EndOffset"),
  ];
  const workingTime = (firstDay: string) => (call: Call) =>
    duration(call, (rule) => {
      const minutes = workingMinutes(rule, spanOf(call, firstDay, "EndDay"), call.body.ReadDWord("", "HDayOpt"));
      return roundToSteps(rule, "Minimal Step", minutes, call.body.ReadBool("", "RoundUp"));
    });

  return {
    [`PUT ${path}/CalcWorkingDuration`]: workingTime("BeginDay"),
    [`PUT ${path}/CalcWorkingDurationInSingleDay`]: workingTime("Date"),
    [`PUT ${path}/CalcOvertimeDuration`]: (call) =>
      duration(call, (rule) => {
        const [from, to] = spanOf(call, "Date", "Date");
        // overtime may end after midnight
        const span: Span = [from, to <= from ? to + minutesPerDay : to];
        return roundToSteps(rule, "Minimal OT", overtimeMinutes(rule, span, call.body.ReadBool("", "CalcDoubleEnd")));
      }),
  };
}
