import { models } from "#client";
import { defineView } from "#forms";
import { CTrnModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { pageNames } from "./page-names.ts";
import { registration } from "./requests/register.ts";

models().mdlTrnMgr = new CTrnModelMgr().reuseStartupResponse(models().startOfTraining);
defineView(module.name, { requests: [registration], globals: pageNames });
