import { expect, it } from "vitest";
import { startPractice } from "./for-tests/start-practice.ts";

it("one response at start-up fills all tables", async () => {
  const { server, pe } = await startPractice();
  expect(server.calls.filter((call) => call.includes("/HR/PE/"))).toEqual(["GET /KVB/DAPI/HR/PE/BatchRetriveList"]);
  const year = new Date().getUTCFullYear();
  expect([pe.GetPePrdMgr().GetNameById(2), pe.GetPePrdMgr().GetLastPeriod()]).toEqual([`${year} 年度`, 1]);
  expect(pe.GetDptPeTargetMgr().GetDptTargetType()).toEqual([
    ["销售", "销售", ""],
    ["研发", "研发", ""],
  ]);
  expect(pe.GetPersonPeTargetMgr().GetNameById(1)).toBe("回款 [1]");
  expect(
    pe
      .GetGoalModelMgr()
      .GetGoalModelInfo()
      .map(({ text }) => text),
  ).toEqual(["销售", "研发"]);
});
