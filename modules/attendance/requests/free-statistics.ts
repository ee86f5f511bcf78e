/** Free statistics: figures that a company collects for each employee and day, such as finished pieces. */
import { defineWorkflow } from "#forms";
import { requestTypeIds } from "../request-types.ts";
import { createDaySheetModel, makeDaySheetOptions } from "./day-sheet.ts";

const sheetNames = {
  requestTypeId: requestTypeIds.nFreeStatisticsWftId,
  infoSection: "Statistics Info",
  infoTitle: "hr_am.free.Statistics Info",
  sheetSection: "Statistics Sheet",
  sheetTitle: "hr_am.free.Statistics Sheet",
  dayLabel: "hr_am.free.Statistics Day:",
};

export class CWftFreeCheckAttend extends createDaySheetModel(sheetNames) {
  GetStatisticsSheet = this.readRows;
}
export const freeStatistics = defineWorkflow({
  id: sheetNames.requestTypeId,
  title: "hr_am.Free Statistics WF",
  model: CWftFreeCheckAttend,
  ...makeDaySheetOptions(sheetNames),
});
