/** The list row of a course. entry.ts loads it for names; the full record is in course-record.ts. */
import { dword, listRow, text } from "#records";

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
