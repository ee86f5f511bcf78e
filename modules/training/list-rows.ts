/** Rows of the tables of settings. The columns are sent in this order. */
import { dword, listRow, partnerRow, text } from "#records";

export const courseColumns = {
  stNumber: text("Number"),
  stCategory: text("Category"),
  stTitle: text("Title"),
  stLevel: text("Level"),
  nHours: dword("Hours"),
  /** Course ids, separated by commas. */
  stPrerequisites: text("Prerequisites"),
  _nParticipants: dword("_Participants"),
};
export class CPartCourse extends listRow(courseColumns) {}

export class CPartTrnOrg extends listRow(partnerRow) {}
