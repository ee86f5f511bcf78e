/*
 * Creates the module's model manager when the view loads, hands it the start tables, and then
 * registers the view's request type and globals.
 */
import { models } from "#client";
import { defineView } from "#forms";
import { pageGlobals } from "./globals.ts";
import { CHRPEModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { improvementRequestType } from "./requests/improvement.ts";

models().mdlHrPeMgr = new CHRPEModelMgr().reuseStartupResponse(models().performanceStartTables);
defineView(module.name, { requests: [improvementRequestType], globals: pageGlobals });
