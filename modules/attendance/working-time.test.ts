/*
 * Checks how working time and overtime are computed, by calling the client's schedule rule manager
 * against a server in the same process. The small helpers turn dates and minutes into a query and
 * return the bare number, or false if the call failed. The last test replaces the server to
 * control its answer.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { startInProcessServer } from "../../server/for-tests/in-process.ts";
import type { ApiCall } from "../../server/routes.ts";
import { type Practice, startPractice, tree } from "./for-tests/start-practice.ts";
import { attendanceModel } from "./managers.ts";

let practice: Practice;
// Starts anew before each test, because tests change the server: one assigns another schedule rule
// to user 5.
beforeEach(async () => {
  practice = await startPractice();
});

describe("the server computes", () => {
  // 2024-03-01 is a Friday; 2024-10-01 is a holiday that counts as a working day with `nHDayOpt` 1
  const day = (text: string) => String(Date.parse(text) * 1000);
  const ask = async (UID: number, from: string, begin: number, to: string, end: number, more = {}) => {
    // Days are microseconds as text, and offsets are minutes after midnight of their own day, so
    // 1440 is the end of a day.
    const span = { UID, BeginDay: day(from), BeginOffset: begin, EndDay: day(to), EndOffset: end };
    const result = await attendanceModel()
      .getScheduleRuleMgr()
      .CalcWorkingDuration({ ...span, ...more });
    return result.bOk && result.value;
  };

  it("working time without weekends, breaks and holidays, rounded up if wanted", async () => {
    // Friday to Monday has two working days of 480 minutes, thus 960; with `nHDayOpt` 2 the
    // weekend counts too, thus 1920. From 690 to 800 only 30 of 110 minutes are work, which
    // `bRoundUp` raises to 60.
    const table: [unknown, number][] = [
      [await ask(1, "2024-03-01", 0, "2024-03-04", 1440), 960],
      [await ask(1, "2024-03-01", 0, "2024-03-04", 1440, { nHDayOpt: 2 }), 1920],
      [await ask(1, "2024-03-01", 690, "2024-03-01", 800), 30],
      [await ask(1, "2024-03-01", 690, "2024-03-01", 800, { bRoundUp: true }), 60],
      [await ask(1, "2024-05-01", 0, "2024-05-01", 1440, { nHDayOpt: 1 }), 0],
      [await ask(1, "2024-10-01", 0, "2024-10-01", 1440, { nHDayOpt: 1 }), 480],
      [await ask(1, "2024-10-01", 0, "2024-10-01", 1440, { nHDayOpt: "" }), 0],
    ];
    for (const [found, expected] of table) expect(found).toBe(expected);
    // a night shift
    practice.server.company.people.get(5)!.sections.WriteDWord("#user.hr.scheduling.", "_Schd Rule", 2);
    // 22:00 to 06:00 spans 480 minutes, of which 450 count.
    expect(await ask(5, "2024-03-01", 1320, "2024-03-02", 360)).toBe(450);
    const rules = attendanceModel().getScheduleRuleMgr();
    const night = { UID: 5, BeginDay: day("2024-03-01"), BeginOffset: 1380, EndDay: day("2024-03-02"), EndOffset: 60 };
    expect(await rules.CalcWorkingDurationInSingleDay(night)).toEqual({ bOk: true, value: 120 });
  });

  it("overtime before and after work, over midnight, and on days off", async () => {
    const overtime = async (date: string, BeginOffset: number, EndOffset: number, bCalcDoubleEnd = false) => {
      const result = await attendanceModel()
        .getScheduleRuleMgr()
        .CalcOvertimeDuration({ UID: 1, Date: day(date), BeginOffset, EndOffset, bCalcDoubleEnd });
      return result.bOk && result.value;
    };
    // From 420 to 1200 there are 120 minutes before work and 120 after it, and only
    // `bCalcDoubleEnd` adds them up to 240. An end below the begin is on the next day: 1320 to 120
    // gives 120 + 120.
    expect([
      await overtime("2024-03-01", 420, 1200),
      await overtime("2024-03-01", 420, 1200, true),
      await overtime("2024-03-01", 420, 600),
      await overtime("2024-03-01", 1320, 120),
      await overtime("2024-03-02", 600, 720),
    ]).toEqual([120, 240, 120, 240, 120]);
  });

  it("negative durations; the callback gets 0 and the error if the request fails", async () => {
    const call = "PUT /KVB/DAPI/HR/AM/SchdRule/CalcOvertimeDuration";
    const given: unknown[][] = [];
    const query = { UID: 1, Date: "0", BeginOffset: 0, EndOffset: 0 };
    let sent = "";
    const rules = attendanceModel().getScheduleRuleMgr();
    // 4294967295 is the unsigned 32-bit form of -1, and the callback must get -1.
    const answer = ({ body }: ApiCall) => {
      sent = body.toIni();
      return tree("Duration:DWORD=4294967295");
    };
    startInProcessServer([() => ({ [call]: answer })]);
    await rules.CalcOvertimeDuration(query, (...all: unknown[]) => given.push(all.slice(0, 2)));
    startInProcessServer([]).refusedCalls.add(call);
    await rules.CalcOvertimeDuration(query, (...all: unknown[]) => given.push(all.slice(0, 3)));
    expect(given).toEqual([
      [-1, true],
      [0, false, "err.practice.refused"],
    ]);
    // The query has no `bCalcDoubleEnd`, yet the request carries an explicit no.
    expect(sent).toContain("CalcDoubleEnd:BOOL=no");
  });
});
