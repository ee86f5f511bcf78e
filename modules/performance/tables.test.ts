/*
 * Checks, through the shared practice start-up, that the period, target, template and sample
 * tables are all filled by a single batch request.
 */
import { expect, it } from "vitest";
import { startPractice } from "./for-tests/start-practice.ts";

it("one response at start-up fills all tables", async () => {
  const { server, managers } = await startPractice();
  // Start-up may also call other areas, so only the calls to the performance area are counted.
  expect(server.calls.filter((call) => call.includes("/HR/PE/"))).toEqual(["GET /KVB/DAPI/HR/PE/BatchRetriveList"]);
  const year = new Date().getUTCFullYear();
  expect([managers.getPeriodMgr().GetNameById(2), managers.getPeriodMgr().GetLastPeriod()]).toEqual([
    `${year} 年度`,
    1,
  ]);
  expect(managers.GetDptPeTargetMgr().GetDptTargetType()).toEqual([
    ["销售", "销售", ""],
    ["研发", "研发", ""],
  ]);
  expect(managers.GetPersonPeTargetMgr().GetNameById(1)).toBe("回款 [1]");
  expect(
    managers
      .GetGoalModelMgr()
      .GetGoalModelInfo()
      .map(({ text }) => text),
  ).toEqual(["销售", "研发"]);
});
