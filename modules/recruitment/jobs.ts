/** Job positions of the module "hr-common", which may not be installed. */
import { lpk, models } from "#client";
import type { Id } from "#records";

export const getJobPositionMgr = () => models().mdlHRCMNMgr?.GetJobPositionMgr();
export const listJobGrades = (): [grade: number, title: string][] => getJobPositionMgr()?.listJobGrades() ?? [];
export const jobTitleOf = (id: Id): string => getJobPositionMgr()?.jobTitleOf(id) ?? lpk("<Invalid>");
