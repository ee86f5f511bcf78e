import { models } from "#client";
import { defineView } from "#forms";
import module from "./module.json";
import { jobPositionFields } from "./query-fields.ts";
import { appeal, CWftAppeal } from "./requests/appeal.ts";

const managers = models().mdlHRCMNMgr;
if (managers) Object.assign(managers.GetJobPositionMgr(), jobPositionFields(managers));
defineView(module.name, { requests: [appeal], globals: { "QXMS.MODEL": { CWftAppeal } } });
