/*
 * Checks how an employee's stored vacation balances become table rows, who sees which rows, and
 * what saving writes back. The first test takes the whole path: log in, apply rights, load the
 * tables, load the employee, read `gVacation`. The second passes a handwritten record to
 * `readExtension` and exports it again. Cells are picked by their index in `desktopRow`.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { addTooltip as tip } from "#records";
import { models } from "../../src/app/models.ts";
import { type Practice, startPractice, tree } from "./for-tests/start-practice.ts";
import { attendanceModel } from "./managers.ts";

let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});

describe("vacation balances", () => {
  // `userId` is the viewer; the balances are those of user 1 in each call. Rights must be applied
  // before the extension is built, because its import filters the rows by the rights that hold
  // then.
  async function own(userId: number) {
    practice.server.userId = userId;
    await models().getLoggedInUserMgr().loadLoggedInUser();
    models().getLoggedInUserMgr().applyUserRights();
    await attendanceModel().BatchRetriveList();
    await models().GetUserMgr().loadUser(1);
    return attendanceModel().getEmployeeAttendanceMgr().selectExtension(models().GetUserMgr().GetCurUser());
  }

  it("of hidden types are shown only to users who manage vacations", async () => {
    const rows = (await own(1)).gVacation;
    expect(rows.map((row) => row[9])).toEqual(["年假", "婚假", "调休", "往年积假"]);
    const [annual, marriage, shifted] = rows;
    expect(marriage![18]).toBe(tip("10 Days (240 hours total)"));
    expect([annual![2], annual![10], annual![11], annual![18]]).toEqual([
      tip(`Duration: 1 Days (8 hours total), Last Day: ${new Date().getFullYear() + 1}-03-31`),
      tip("5 Days (40 hours total)"),
      "〈Any〉",
      tip("4 Days (32 hours total) Every 3 month(s)"),
    ]);
    expect([marriage![2], marriage![11], marriage![12]]).toEqual([
      "〈None〉",
      "1 Times",
      tip("10 Days (240 hours total)"),
    ]);
    // frozen, remaining and available time
    expect([shifted![5], shifted![12], shifted![10]]).toEqual(
      ["1 Days (8 hours total)", "0 hours", "1 Days (8 hours total)"].map(tip),
    );
    // User 4 gets six rows. The two with `true` in cell 22 are the ones that user 1 didn't get.
    expect((await own(4)).gVacation.map((row) => row[22])).toEqual([false, false, false, true, false, true]);
  });

  it("may be negative, are sorted by type, and aren't saved with the employee's record", async () => {
    await attendanceModel().BatchRetriveList();
    // Type 15 stands before 7 to test the sorting. 4294967236 is 2^32 - 60, so a signed read gives
    // -60.
    const cfgExt = tree(`[#user.hr.vacation.\\15]
      _Used Times:DWORD=2
      _Remaining Times:DWORD=3
      _Remaining Minutes:DWORD=4294967236
      _Roll-in Minutes:DWORD=60
      _Roll-in Last Day:QWORD=-62135596800000000
      [#user.hr.vacation.\\7]
      _Used Times:DWORD=1
      [#user.hr.attendtype.]
      Attendant Type:DWORD=4
      Old:DWORD=1`);
    const info = { cfgExt, cfgPermInfo: tree("~#user.hr.vacation.:DWORD=1") };
    const user = attendanceModel().getEmployeeAttendanceMgr().readExtension(info);
    const [first, second] = user.gVacation;
    expect([first![0], first![8], second![0], second![9]]).toEqual(["7", "1970-01-01", "15", "〈Invalid〉"]);
    // The tables don't have type 15, so its day length is 0 and 60 minutes appear as hours only. 2
    // used and 3 remaining times make 5.
    expect([second![2], second![4], second![11], second![13]]).toEqual([
      tip("Duration: 1 hours, Last Day: 〈Any〉"),
      -60,
      "5 Times",
      "3 Times",
    ]);
    expect([user.VacationCanRead(), user.VacationCanWrite()]).toEqual([true, false]);
    const before = cfgExt.ObtainSubkey("#user.hr.vacation.").toIni();
    user.Export(info);
    expect(cfgExt.ObtainSubkey("#user.hr.vacation.").toIni()).toBe(before);
    // Saving drops the unknown `Old` and writes the missing flag with its default.
    expect(cfgExt.ObtainSubkey("#user.hr.attendtype.").toIni().trim().split("\r\n")).toEqual([
      "Attendant Type:DWORD=4",
      "Manual Schd.:BOOL=no",
    ]);
    expect(cfgExt.IsSubkeyExist("#user.hr.scheduling.")).toBe(false);
  });
});
