import { models } from "#client";
import { defineView } from "#forms";
import { CHRPEModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { pageNames } from "./page-names.ts";
import { improvement } from "./requests/improvement.ts";

models().mdlHrPeMgr = new CHRPEModelMgr().reuseStartupResponse(models().startOfPerformance);
defineView(module.name, { globals: pageNames, requests: [improvement] });
