import { models } from "#client";
import { defineView } from "#forms";
import { CStaffingModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { pageNames } from "./page-names.ts";
import { hire } from "./requests/hire.ts";
import { forbidRejection, interview } from "./requests/interview.ts";
import { addPostingButton, requisition } from "./requests/requisition.ts";

models().mdlStaffingMgr = new CStaffingModelMgr().reuseStartupResponse(models().startOfRecruitment);
defineView(module.name, { globals: pageNames, requests: [requisition, hire, interview] });
forbidRejection();
addPostingButton();
