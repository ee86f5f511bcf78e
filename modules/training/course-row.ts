/** The list row of a course. It has its own file, because the names of courses are needed before the full record is loaded. */
import { defineListRow, dword, text } from "#records";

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
export class CPartCourse extends defineListRow(courseColumns) {}
