/** Names of departments, cities and institutions, for the lists of lessons and teachers. */
import { lpk, models } from "#client";

export const departmentName = (id: string): string => models().GetUserMgr().GetGroupNameById(id);
export const cityName = (id: number): string => models().GetSiteGeoMgr().GetCityNameById(id);
export const institutionName = (id: number): string =>
  models().mdlTrnMgr?.GetTrnOrgMgr().GetNameById(id) ?? lpk("<Invalid>");
