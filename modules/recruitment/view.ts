import { models } from "#client";
import { defineView } from "#forms";
import { completeManagers } from "./complete-managers.ts";
import module from "./module.json";
import { pageNames } from "./page-names.ts";
import { hire } from "./requests/hire.ts";
import { forbidRejection, interview } from "./requests/interview.ts";
import { addPostingButton, requisition } from "./requests/requisition.ts";

const managers = models().mdlStaffingMgr;
if (managers) completeManagers(managers);
defineView(module.name, { names: pageNames, requests: [requisition, hire, interview] });
forbidRejection();
addPostingButton();
