/** Rows of the tables of settings. The columns are sent in this order. */
import { day, defineListRow, dword, receiveOnly, text } from "#records";

export const dateRangeColumns = { stBegin: day("Begin"), stEnd: day("End") };

export const periodColumns = {
  stName: text("Name"),
  ...dateRangeColumns,
  _stState: dword("_State"),
  _st360State: dword("_360State"),
  _nDptState: dword("_DptState"),
};
export class CPartPePrd extends defineListRow(periodColumns) {}

export const targetColumns = {
  stCategory: text("Category"),
  stTarget: text("Target"),
  nSignificance: dword("Significance"),
};
export class CPartDptPeTarget extends defineListRow(targetColumns) {}

/** The name is a path: the names of the folders, then the record's own name. */
export const nameAndSortColumns = {
  stName: text("Name"),
  _stSp: receiveOnly(text("SP")),
  /** Sort key: records of one folder are sorted by this text followed by their name. */
  _stSeq: text("_SEQ"),
};
export class CPartPersonPeTarget extends defineListRow(nameAndSortColumns) {}
export class CPartGoalModel extends defineListRow(nameAndSortColumns) {}
