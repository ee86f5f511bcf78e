import { type Models, models } from "../app/models.ts";

type Rows = readonly (readonly (string | number)[])[];

interface JobPositions {
  GetNameById(id: number): string;
  GetTitleWidthNumById(id: number): string;
  GetMobileJobPositionInfo(): Rows;
  GetJobPositionInfo(): Rows;
  GetJobPositionInfoForCombo(): Rows;
}

/** Returns undefined if the business module with the job positions isn't installed. */
export const jobPositions = (): JobPositions | undefined =>
  (models() as Models & { mdlHRCMNMgr?: { GetJobPositionMgr(): JobPositions } }).mdlHRCMNMgr?.GetJobPositionMgr();
