import { type Models, models } from "../app/models.ts";

type JobPositionPickerRows = readonly (readonly (string | number)[])[];

interface JobPositionMgr {
  GetNameById(id: number): string;
  nameOf(id: number): string;
  choices(): JobPositionPickerRows;
  GetJobPositionInfo(): JobPositionPickerRows;
  GetJobPositionInfoForCombo(): JobPositionPickerRows;
}

/** Returns undefined if the business module with the job positions isn't installed. */
export const jobPositionMgr = (): JobPositionMgr | undefined =>
  (models() as Models & { mdlHRCMNMgr?: { GetJobPositionMgr(): JobPositionMgr } }).mdlHRCMNMgr?.GetJobPositionMgr();
