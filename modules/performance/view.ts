import { models } from "#client";
import { defineView } from "#forms";
import * as codes from "./codes.ts";
import { completeManagers } from "./complete-managers.ts";
import { GetPlanSortNumber } from "./goals/plans.ts";
import module from "./module.json";
import { improvement } from "./requests/improvement.ts";

const { phaseOf, coarseStateOf, phaseStates, ...states } = codes;

const managers = models().mdlHrPeMgr;
if (managers) completeManagers(managers);
defineView(module.name, {
  names: { QXMS: states, "app.IMPL.BMOD.HRPE": { GetPlanSortNumber } },
  requests: [improvement],
});
