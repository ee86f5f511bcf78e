import { models } from "#client";
import { defineView } from "#forms";
import { pageGlobals } from "./globals.ts";
import { CStaffingModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { hire } from "./requests/hire.ts";
import { forbidRejection, interview } from "./requests/interview.ts";
import { addPostingButton, requisition } from "./requests/requisition.ts";

models().mdlStaffingMgr = new CStaffingModelMgr().reuseStartupResponse(models().recruitmentStartTables);
defineView(module.name, { globals: pageGlobals, requests: [requisition, hire, interview] });
forbidRejection();
addPostingButton();
