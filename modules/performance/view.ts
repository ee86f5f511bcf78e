import { models } from "#client";
import { defineView } from "#forms";
import { completeManagers } from "./complete-managers.ts";
import module from "./module.json";
import { names } from "./names.ts";
import { improvement } from "./requests/improvement.ts";

const managers = models().mdlHrPeMgr;
if (managers) completeManagers(managers);
defineView(module.name, { names, requests: [improvement] });
