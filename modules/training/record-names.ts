/** Names of departments, cities and institutions, for the lists of lessons and teachers. */
import { lpk, models } from "#client";

export const departmentNameOf = (id: string): string => models().GetUserMgr().GetGroupNameById(id);
export const cityNameOf = (id: number): string => models().getSiteAndPlaceMgr().getSiteOrPlaceName(id);
export const institutionNameOf = (id: number): string =>
  models().mdlTrnMgr?.getInstitutionMgr().GetNameById(id) ?? lpk("<Invalid>");
