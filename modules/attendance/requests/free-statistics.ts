/** Free statistics: figures that a company collects for each employee and day, such as finished pieces. */
import { defineWorkflow } from "#forms";
import { requestTypeIds } from "../request-types.ts";
import { createDaySheetModel, makeDaySheetOptions } from "./day-sheet.ts";

const sheetNames = {
  id: requestTypeIds.nFreeStatisticsWftId,
  info: "Statistics Info",
  infoTitle: "hr_am.free.Statistics Info",
  sheet: "Statistics Sheet",
  sheetTitle: "hr_am.free.Statistics Sheet",
  day: "hr_am.free.Statistics Day:",
};

export class CWftFreeCheckAttend extends createDaySheetModel(sheetNames) {
  GetStatisticsSheet = this.readRows;
}
export const freeStatistics = defineWorkflow({
  id: sheetNames.id,
  title: "hr_am.Free Statistics WF",
  model: CWftFreeCheckAttend,
  ...makeDaySheetOptions(sheetNames),
});
