import { defineModule, models } from "#client";
import { CHRPEModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { CDptPeTargetMgr } from "./tables/department-targets.ts";
import { CGoalModelMgr } from "./tables/goal-samples.ts";
import { CPersonPeTargetMgr } from "./tables/goal-templates.ts";
import { CPePrdMgr } from "./tables/periods.ts";
import * as rows from "./tables/rows.ts";
import { messages, todos } from "./todos.ts";

const { period, target, placed, span, ...listRows } = rows;
const tables = { CDptPeTargetMgr, CGoalModelMgr, CPersonPeTargetMgr, CPePrdMgr };

defineModule({
  ...module,
  names: { "QXMS.MODEL": { CHRPEModelMgr }, "QXMS.MODEL.HRPE": { ...listRows, ...tables } },
  models: () => ({ mdlHrPeMgr: new CHRPEModelMgr() }),
  startUp: [() => models().mdlHrPeMgr?.BatchRetriveList({ bShowLoadMask: false })],
  todos,
  messages,
});
