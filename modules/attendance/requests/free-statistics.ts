/** Free statistics: figures that a company collects for each employee and day, such as finished pieces. */

import { defineRequestType } from "#forms";
import { requestTypeIds } from "../request-types.ts";
import { createDaySheetClass, makeDaySheetRequestOptions } from "./day-sheet.ts";

/**
 * The section names differ from those of floating attendance, so the derived names do too:
 * `ResetStatisticsSheet`, `cfgStatisticsSheet`.
 */
const sheetDefinition = {
  requestTypeId: requestTypeIds.nFreeStatisticsWftId,
  infoSection: "Statistics Info",
  infoTitle: "hr_am.free.Statistics Info",
  sheetSection: "Statistics Sheet",
  sheetTitle: "hr_am.free.Statistics Sheet",
  dayLabel: "hr_am.free.Statistics Day:",
};

export class CWftFreeCheckAttend extends createDaySheetClass(sheetDefinition) {
  /**
   * The same function as `readRows`, under the name that fits this section.
   */
  GetStatisticsSheet = this.readRows;
}

/**
 * The spread adds the loading of the interpreter and the rules, both tied to this definition's
 * sections.
 */
export const customStatisticsRequestType = defineRequestType({
  id: sheetDefinition.requestTypeId,
  title: "hr_am.Free Statistics WF",
  model: CWftFreeCheckAttend,
  ...makeDaySheetRequestOptions(sheetDefinition),
});
