import { type Models, models } from "../app/models.ts";

type Rows = readonly (readonly (string | number)[])[];

interface JobPositions {
  GetNameById(id: number): string;
  GetTitleWidthNumById(id: number): string;
  GetMobileJobPositionInfo(): Rows;
  GetJobPositionInfo(): Rows;
  GetJobPositionInfoForCombo(): Rows;
}

/** A business module keeps them, which may be missing. */
export const jobPositions = (): JobPositions | undefined =>
  (models() as Models & { mdlHRCMNMgr?: { GetJobPositionMgr(): JobPositions } }).mdlHRCMNMgr?.GetJobPositionMgr();
