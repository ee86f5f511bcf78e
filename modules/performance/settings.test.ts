/*
 * Checks the performance managers against a practice server that answers within the same process.
 * Before each test, the language pack is set, the server is started with the performance area, and
 * a new manager is begun and registered among the models. The test then retrieves everything once
 * and reads each table through its own manager.
 */
import { beforeEach, expect, it } from "vitest";
import shellPack from "../../lpk/en/main/shell.json";
import { answerInProcess, type InProcess } from "../../server/in-process.ts";
import { setMainPack } from "../../src/app/lpk.ts";
import { setModels } from "../../src/app/models.ts";
import { CLangPack } from "../../src/core/lang-pack.ts";
import { CModelMgr } from "../../src/model/model-mgr.ts";
import evaluations from "./lpk/en/evaluations.json";
import { CHRPEModelMgr } from "./model-mgr.ts";
import performanceArea from "./practice.ts";

let server: InProcess;
let pe: CHRPEModelMgr;
beforeEach(() => {
  setMainPack(new CLangPack({ ...shellPack, ...evaluations }));
  server = answerInProcess([performanceArea]);
  pe = new CHRPEModelMgr();
  pe.begin();
  setModels(Object.assign(new CModelMgr(), { mdlHrPeMgr: pe }));
});

it("the start fills all tables from one answer", async () => {
  await pe.BatchRetriveList({ bShowLoadMask: false });
  // Compares the whole list, so a second request, for example one per table, fails the test.
  expect(server.asked).toEqual(["GET /KVB/DAPI/HR/PE/BatchRetriveList"]);
  const year = new Date().getUTCFullYear();
  // GetLastPeriod picks the latest period that begins before the current one, so 1 means that
  // period 1 precedes it.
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
