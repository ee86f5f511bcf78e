/** What the lists of settings hold, in the order of the wire. */
import { dword, listRow, partnerRow, text } from "#records";

export const course = {
  stNumber: text("Number"),
  stCategory: text("Category"),
  stTitle: text("Title"),
  stLevel: text("Level"),
  nHours: dword("Hours"),
  /** Ids with commas. */
  stPrerequisites: text("Prerequisites"),
  _nParticipants: dword("_Participants"),
};
export class CPartCourse extends listRow(course) {}

export class CPartTrnOrg extends listRow(partnerRow) {}
