/*
 * Creates the training manager from the response of the start-up tables, and then defines the view
 * with its registration request and page globals.
 */
import { models } from "#client";
import { defineView } from "#forms";
import { pageGlobals } from "./globals.ts";
import { CTrnModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { lessonRegistrationRequestType } from "./requests/registration.ts";

models().mdlTrnMgr = new CTrnModelMgr().reuseStartupResponse(models().trainingStartTables);
defineView(module.name, { requests: [lessonRegistrationRequestType], globals: pageGlobals });
