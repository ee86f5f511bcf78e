/*
 * Tests the manager of attendance days against an in-process server whose replies are written in
 * each test. Lists go from `RetriveList` into the current page, which `GetAttendantLogInfo` turns
 * into grid rows and empties. Single days go through `loadAttendanceDayOfEmployee` into the
 * current record, including failed and overlapping loads. The last test covers the converters of
 * the query editor's search fields.
 */
import { beforeEach, describe, expect, it } from "vitest";
import type { CConfig } from "#records";
import { delayNextResponse, startInProcessServer } from "../../server/for-tests/in-process.ts";
import { startPractice, tree } from "./for-tests/start-practice.ts";
import { attendanceModel } from "./managers.ts";

beforeEach(() => startPractice());

describe("attendance days", () => {
  const row = (id: string, more: string) => `[${id}]\nEmployee:DWORD=1\n${more}\n`;
  const call = "POST /KVB/DAPI/HR/AM/SVO/Attend/RetriveList";
  const dayOf = (days: number) => {
    const date = new Date();
    // Stored days are microseconds at midnight UTC, so the local calendar date is passed to
    // `Date.UTC`. A day number of 0 or less rolls back into the previous month, which keeps this
    // right on the first of a month.
    return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate() - days) * 1000;
  };
  const red = (text: string) => `<span style="color:#ff0000">${text}</span>`;

  it("are sorted by id; a loaded page can be read only once; a missing time has an empty text", async () => {
    // ids have more digits than a JavaScript number can store exactly
    const ids = "7274151936000000";
    const late = "Late & Early:DWORD=20\nAbsent:DWORD=480\nStart Attendant:DWORD=0";
    const bodies: CConfig[] = [];
    const list = ({ body }: { body: CConfig }) => {
      bodies.push(body);
      // Both days have the same values, so differences between their rows come from the date
      // alone.
      const [today, yesterday] = [0, 1].map(
        (days) => `Attendant Day:QWORD=${dayOf(days)}\nStateDesc:STRING=NE\n${late}`,
      );
      // The ids arrive in descending order and differ only in their last two digits. Comparing
      // them as numbers could lose that difference.
      return tree(row(`${ids}12`, "SchdRule:DWORD=77") + row(`${ids}07`, yesterday!) + row(`${ids}03`, today!));
    };
    startInProcessServer([() => ({ [call]: list })]);
    const days = attendanceModel().getAttendanceDayMgr();
    // A status of -1 isn't sent, and neither is an employee that is missing, as in the next call.
    // Without a given range, the request asks for 20 rows from offset 0.
    await days.RetriveList({ nEmployee: 1, mixStatus: -1 });
    await days.RetriveList({ mixStatus: "E", nLastDay: "5", nOffset: 20, nLimit: 7 });
    expect(bodies.map((body) => body.toIni().trim().split("\r\n").sort())).toEqual([
      ["Employee:DWORD=1", "Limit:DWORD=20", "Offset:DWORD=0"],
      ["Last Day:QWORD=5", "Limit:DWORD=7", "Offset:DWORD=20", "States:STRING=E"],
    ]);
    const [today, yesterday, nothing] = days.GetAttendantLogInfo();
    expect(days.GetAttendantLogInfo()).toEqual([]);
    expect([today![0], yesterday![0], nothing![0]]).toEqual([`${ids}03`, `${ids}07`, `${ids}12`]);
    // today isn't over: its states and absent hours are still empty
    expect([today![14], today![15], today![16]]).toEqual([red("0.33 Hours"), "", ""]);
    // A start of 0 minutes is midnight and has a text, while the missing stop has none. 480 absent
    // minutes are 8 hours.
    expect([yesterday![6], yesterday![7], yesterday![15], yesterday![16]]).toEqual([
      "00:00",
      "",
      red("8 Hours"),
      `Normal, ${red("Late")}`,
    ]);
    // This row has no times, no late minutes and an unknown schedule rule. Zero minutes stay
    // uncoloured.
    expect([nothing![6], nothing![14], nothing![20]]).toEqual(["", "0 Hours", "〈Invalid〉"]);
  });

  it("include punches and requests when a single day is loaded", async () => {
    const days = attendanceModel().getAttendanceDayMgr();
    const query = { nUserId: 1, stAttendantDay: "2000-01-03" };
    // The end offset is 2^32 - 360, read as -360 minutes, which wraps around midnight to 18:00.
    // The 540 minutes of the start are 09:00, and a duration of 90 is 1.5 hours.
    const gps = `[Punchs\\Stop GPS]
      Latitude:FLOAT=31.5
      [Workflows\\2]
      ProcID:QWORD=727415193600000001
      ProcType:DWORD=66579
      [Workflows\\2\\Affect Range]
      Begin Offset:DWORD=540
      End Offset:DWORD=4294966936
      Effect Duration:DWORD=90`;
    startInProcessServer([() => ({ "POST /KVB/DAPI/HR/AM/SVO/Attend/Get": () => tree(`StateDesc:STRING=N\n${gps}`) })]);
    await days.loadAttendanceDayOfEmployee(query);
    const { nStartAttendant, iPunch, gWorkflows } = days.GetCurAttendantLog();
    expect([
      nStartAttendant,
      iPunch.nStartWork,
      iPunch.bExistStartGPS,
      iPunch.bExistStopGPS,
      iPunch.iStopGPS.fLatitude,
    ]).toEqual(["00:00", "", false, true, 31.5]);
    // The subkey's name is the index, so a lone request "2" gives a list of length 3.
    // `GetWorkflows` skips the two gaps.
    expect([gWorkflows.length, gWorkflows[2]!.stProcID]).toEqual([3, "727415193600000001"]);
    const text = (type: number) => `T${type}`;
    const texts = { GetTypeDisValue: text, GetTimeDisValue: text, GetOperDisValue: text };
    const names = Array(3).fill("T66579");
    expect(days.GetCurAttendantLog().GetWorkflows(texts)).toEqual([
      ["727415193600000001", 66579, "", "From 09:00 To 18:00 (1.5 Hours)", ...names],
    ]);
    // A refused load must leave the current record as it was.
    startInProcessServer([]).refusedCalls.add("POST /KVB/DAPI/HR/AM/SVO/Attend/Get");
    await days.loadAttendanceDayOfEmployee(query);
    expect(days.GetCurAttendantLog().stStateDesc).toBe("N");
  });

  it("that are loaded at the same time: the one that was requested last becomes the current record", async () => {
    const get = ({ body }: { body: CConfig }) =>
      tree(`StateDesc:STRING=${body.ReadDWord("", "UID") === 1 ? "E" : "N"}`);
    const heldReply = delayNextResponse(startInProcessServer([() => ({ "POST /KVB/DAPI/HR/AM/SVO/Attend/Get": get })]));
    const days = attendanceModel().getAttendanceDayMgr();
    const first = days.loadAttendanceDayOfEmployee({ nUserId: 1, stAttendantDay: "2000-01-03" });
    // Waits until the server has handled the first request, so that its reply is the one held back
    // and not the second's.
    await heldReply.whenHandled;
    await days.loadAttendanceDayOfEmployee({ nUserId: 2, stAttendantDay: "2000-01-03" });
    heldReply.send();
    // The late reply still reaches its own caller, but it doesn't replace the newer current
    // record.
    expect(await first).toMatchObject({ value: { stStateDesc: "E" } });
    expect(days.GetCurAttendantLog().stStateDesc).toBe("N");
  });

  it("have search fields for the desktop's query editor", () => {
    const days = attendanceModel().reuseStartupResponse().getAttendanceDayMgr() as never as Record<
      string,
      () => Record<number, (typed: string) => unknown>
    >;
    const convert = days.GetSetOperByValueField!();
    // Each converter returns a list that starts with the value to search for. Times become minutes
    // after midnight: 9 * 60 + 30 = 570.
    expect([convert[5]!("EA"), convert[8]!("09:30"), convert[10]!("12:00")]).toEqual([["[EA]", 7], [570], [720]]);
    expect((days.GetQueryField!() as never as unknown[][]).slice(0, 3)).toEqual([
      [0, "Record No."],
      [4, "Attendance Day"],
      [5, "Status"],
    ]);
  });
});
