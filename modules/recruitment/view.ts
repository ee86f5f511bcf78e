/*
 * Creates the staffing models from the recruitment tables of the start, registers the view with
 * its request types and globals, and then applies the additions for interviews and requisitions.
 */
import { models } from "#client";
import { defineView } from "#forms";
import { pageGlobals } from "./globals.ts";
import { CStaffingModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { requestTypes } from "./requests/all.ts";
import { forbidRejectingInterviews } from "./requests/interview.ts";
import { addPostingButton } from "./requests/requisition.ts";

models().mdlStaffingMgr = new CStaffingModelMgr().reuseStartupResponse(models().recruitmentStartTables);
defineView(module.name, { requests: requestTypes, globals: pageGlobals });
forbidRejectingInterviews();
addPostingButton();
