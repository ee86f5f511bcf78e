import { models } from "#client";
import { defineView } from "#forms";
import { completeManagers } from "./complete-managers.ts";
import module from "./module.json";
import { pageNames } from "./page-names.ts";
import { registration } from "./requests/register.ts";

const managers = models().mdlTrnMgr;
if (managers) completeManagers(managers);
defineView(module.name, { requests: [registration], names: pageNames });
