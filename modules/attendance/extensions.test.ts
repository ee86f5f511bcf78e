/*
 * Tests the attendance settings of sites and the punch by GPS. The first two tests pass
 * handwritten records through `readExtension` and, for saving, `Export`. The last one sends two
 * punches to an in-process server and compares what the callback receives.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { CConfig } from "#records";
import { startInProcessServer } from "../../server/for-tests/in-process.ts";
import { startPractice, tree } from "./for-tests/start-practice.ts";
import { attendanceModel } from "./managers.ts";

beforeEach(() => startPractice());

describe("a site", () => {
  it("without GPS settings has the punch range 0; the range's text has no unnecessary decimals", () => {
    const site = (text: string) =>
      attendanceModel()
        .getSiteAttendanceSettingsMgr()
        .readExtension({ cfgExt: tree(text), cfgPermInfo: new CConfig() }).iGpsAtt;
    // The record lacks the GPS section altogether, so the values are defaults.
    expect(site("X:DWORD=1")).toMatchObject({ fPunchRange: 0, stPunchRange: "0" });
    expect(site("[#site.hr.gps-att.]\nPunchRange:FLOAT=150.5").stPunchRange).toBe("150.5");
    expect(site("[#site.hr.gps-att.]\nPunchRange:FLOAT=100").stPunchRange).toBe("100");
  });

  it("is saved without unknown values in its sections", () => {
    const info = { cfgExt: tree("[#site.hr.gps-att.]\nPunchRange:FLOAT=5\nOld:DWORD=1"), cfgPermInfo: new CConfig() };
    // `Export` writes into the same tree that was read. It has to remove `Old` from the section
    // itself, and it adds the empty rule list although the record had no scheduling section.
    attendanceModel().getSiteAttendanceSettingsMgr().readExtension(info).Export(info);
    const written = info.cfgExt.ObtainSubkey("#site.hr.gps-att.");
    expect([written.ReadDouble("", "PunchRange"), written.IsValueExist("", "Old")]).toEqual([5, false]);
    expect(info.cfgExt.ReadString("#site.hr.scheduling.", "AvaRules", "none")).toBe("");
  });

  it("reports a punch as accepted only if the response says so", async () => {
    const bodies: string[] = [];
    // The handler reads this variable at each call, so changing it between the punches changes the
    // next reply.
    let isValid = "yes";
    const punch = ({ body }: { body: CConfig }) => {
      bodies.push(body.toIni());
      // Built from local time, so that the expected "23:05" holds in any time zone. The 59 seconds
      // are cut off, not rounded up.
      const time = new Date(2024, 2, 1, 23, 5, 59).getTime() * 1000;
      return tree(`IsValid:BOOL=${isValid}\nAttDay:QWORD=1709251200000000\nPunchTime:QWORD=${time}`);
    };
    startInProcessServer([() => ({ "PUT /KVB/DAPI/HR/AM/SVO/Attend/GpsPunch": punch })]);
    const callbackArgs: unknown[][] = [];
    const site = attendanceModel().getSiteAttendanceSettingsMgr();
    await site.GpsPunch({ fLatitude: 1.5, fLongitude: 2 }, (...all) => callbackArgs.push(all.slice(0, 4)));
    isValid = "no";
    await site.GpsPunch({ bOnlyCalcAttDay: true }, (...all) => callbackArgs.push(all.slice(0, 4)));
    // The second reply also contains a time and a day, but both texts stay empty because the punch
    // isn't accepted. The fourth value is still true: the request itself succeeded.
    expect(callbackArgs).toEqual([
      [true, "23:05", "2024-03-01", true],
      [false, "", "", true],
    ]);
    expect(bodies.map((body) => body.includes("OnlyCalcAttDay"))).toEqual([false, true]);
  });
});
