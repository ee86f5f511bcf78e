import { type Models, models } from "../app/models.ts";

type JobPositionRows = readonly (readonly (string | number)[])[];

interface JobPositionMgr {
  GetNameById(id: number): string;
  GetTitleWidthNumById(id: number): string;
  GetMobileJobPositionInfo(): JobPositionRows;
  GetJobPositionInfo(): JobPositionRows;
  GetJobPositionInfoForCombo(): JobPositionRows;
}

/** Returns undefined if the business module with the job positions isn't installed. */
export const jobPositionMgr = (): JobPositionMgr | undefined =>
  (models() as Models & { mdlHRCMNMgr?: { GetJobPositionMgr(): JobPositionMgr } }).mdlHRCMNMgr?.GetJobPositionMgr();
