import { models } from "#client";
import { defineView } from "#forms";
import { completeManagers } from "./complete-managers.ts";
import module from "./module.json";
import { pageNames } from "./page-names.ts";
import { improvement } from "./requests/improvement.ts";

const managers = models().mdlHrPeMgr;
if (managers) completeManagers(managers);
defineView(module.name, { names: pageNames, requests: [improvement] });
