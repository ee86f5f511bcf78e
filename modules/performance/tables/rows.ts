/** What the lists of settings hold, in the order of the wire. */
import { day, dword, listRow, receiveOnly, text } from "#records";

export const span = { stBegin: day("Begin"), stEnd: day("End") };

export const period = {
  stName: text("Name"),
  ...span,
  _stState: dword("_State"),
  _st360State: dword("_360State"),
  _nDptState: dword("_DptState"),
};
export class CPartPePrd extends listRow(period) {}

export const target = { stCategory: text("Category"), stTarget: text("Target"), nSignificance: dword("Significance") };
export class CPartDptPeTarget extends listRow(target) {}

/** The name is the folders to a record, and last its own name. */
export const placed = {
  stName: text("Name"),
  _stSp: receiveOnly(text("SP")),
  /** Comes before the name when records beside each other are sorted. */
  _stSeq: text("_SEQ"),
};
export class CPartPersonPeTarget extends listRow(placed) {}
export class CPartGoalModel extends listRow(placed) {}
