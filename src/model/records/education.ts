/** Education of employees and applicants. Members are accessed by position. */
import { day, dword, key, receiveOnly, text } from "../../core/record.ts";

/** Third-party code reads the diploma and degree from the last two positions. */
export const schoolColumns = [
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

/** Third-party code reads the language and skill from the last two positions. */
export const languageColumns = [
  key(),
  dword("Language"),
  dword("Skill"),
  text("Cert&Remarks"),
  receiveOnly(dword("Language")),
  receiveOnly(dword("Skill")),
] as const;

export const certificateColumns = [
  key(),
  text("Category"),
  text("Name"),
  text("Number"),
  text("Issuer"),
  day("Begin date"),
  day("End date"),
  text("Remarks"),
] as const;
