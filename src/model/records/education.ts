/** What people have learned: the same of employees and of those who apply. Rows are known by their places. */
import { day, dword, key, receiveOnly, text } from "../../core/record.ts";

// ids come once more at the end, and are sent once

export const schoolRow = [
  key(),
  text("School"),
  text("Major"),
  day("Begin date"),
  day("End date"),
  dword("Diploma"),
  dword("Degree"),
  text("Remarks"),
  receiveOnly(dword("Diploma")),
  receiveOnly(dword("Degree")),
] as const;

export const languageRow = [
  key(),
  dword("Language"),
  dword("Skill"),
  text("Cert&Remarks"),
  receiveOnly(dword("Language")),
  receiveOnly(dword("Skill")),
] as const;

export const certificateRow = [
  key(),
  text("Category"),
  text("Name"),
  text("Number"),
  text("Issuer"),
  day("Begin date"),
  day("End date"),
  text("Remarks"),
] as const;
