/*
 * Checks that a CSV import of leave requests ends at the first row that fails, while the requests
 * before it stay submitted. Each case first imports a good file, then one whose first data row is
 * bad and whose second is good. The number of requests and the single message box show where the
 * import stopped, and the saved form shows what a good row becomes.
 */
import { beforeEach, expect, it } from "vitest";
import type { InProcessServer } from "../../server/for-tests/in-process.ts";
import { requestStoreOf } from "../../server/requests.ts";
import { startPractice } from "./for-tests/start-practice.ts";
import { importLeaveRequests } from "./leave-import.ts";
import { requestTypeIds } from "./request-types.ts";

let server: InProcessServer;
let boxTexts: string[];

beforeEach(async () => {
  ({ server, boxTexts } = await startPractice(4));
});

// The first two cases fail through their data, so the call they refuse is one that the import
// doesn't make. The third has a known employee and type, and fails only because the server refuses
// to calculate the duration.
it.each([
  ["an unknown employee", "99999,1", "POST /none"],
  ["an unknown vacation type", "10001,77", "POST /none"],
  ["no duration", "10001,3", "PUT /KVB/DAPI/HR/AM/SchdRule/CalcWorkingDuration"],
])("the import stops at the first row with %s, and shows the row's number", async (_, bad, refused) => {
  const all = requestStoreOf(server.company);
  const scheme = all.schemes.find(({ type }) => type === requestTypeIds.nLeaveWftId)!.id;
  const submitted = () =>
    all
      .listRequests(server.company.people.get(4)!, { nExportFor: 0 })
      .filter(({ form }) => form.ReadString("Leave Info", "Reason") !== "搬家");
  const before = submitted().length;
  // The reason is quoted because it contains a comma. Without the quotes, the scheme would move to
  // a ninth cell.
  const rest = (day: string) => `2024-03-0${day},09:00,2024-03-0${day},18:00,"a, b",${scheme}`;
  const good = `number,type,…\r\n10001,1,${rest("1")}\r\n`;
  await importLeaveRequests(good);
  // Set only after the good import, which needs the duration call as well.
  server.refusedCalls.add(refused);
  await importLeaveRequests(`number,type,…\r\n${bad},${rest("4")}\r\n10001,1,${rest("5")}`);
  // The one added request is from the first file. The bad row is number 2 because the titles count
  // as row 1.
  expect([submitted().length, boxTexts.length, boxTexts[0]]).toEqual([
    before + 1,
    1,
    expect.stringContaining("(Row Number : 2)"),
  ]);
  const info = submitted()[0]!.form.ObtainSubkey("Leave Info");
  expect([
    info.ReadString("", "~LeaveDurationSaveRawValue"),
    info.ReadString("", "~Leave Info_Vacation TypeSaveRawValue"),
  ]).toEqual(["1 Days (8 hours total)", "年假"]);
  expect(info.ReadString("", "Reason")).toBe("a, b");
});
