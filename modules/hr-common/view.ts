/*
 * Registers the appeal request and its model class for the view, and adds the query field
 * functions to the job position manager if the HR model exists.
 */
import { models } from "#client";
import { defineView } from "#forms";
import module from "./module.json";
import { makeJobPositionQueryFields } from "./query-fields.ts";
import { appealRequestType, CWftAppeal } from "./requests/appeal.ts";

const hrCommonModel = models().mdlHRCMNMgr;
if (hrCommonModel) Object.assign(hrCommonModel.GetJobPositionMgr(), makeJobPositionQueryFields(hrCommonModel));
defineView(module.name, { requests: [appealRequestType], globals: { "QXMS.MODEL": { CWftAppeal } } });
