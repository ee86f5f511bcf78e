/** Job positions of the module "hr-common", which may not be installed. */
import { lpk, models } from "#client";
import type { Id } from "#records";

export const jobPositions = () => models().mdlHRCMNMgr?.GetJobPositionMgr();
export const jobGrades = (): [grade: number, title: string][] => jobPositions()?.GetGrade() ?? [];
export const jobTitle = (id: Id): string => jobPositions()?.GetTitleById(id) ?? lpk("<Invalid>");
