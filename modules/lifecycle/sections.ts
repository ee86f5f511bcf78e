/** Contracts and exits: the sections that this module adds to users' records. The columns are sent in this order. */
import { type Column, day, double, dword, key, qword, rows, sentIf, text } from "#records";

/** Replaces the number of months if the user has set an end date instead. */
export const missingMonthsText = "-";

const sentIfSet = (column: Column<string>) => sentIf(column, (value) => value && value !== "0");
const makeMonthsColumn = (name: string) =>
  sentIf(double(name) as Column<number | typeof missingMonthsText>, (value) => value !== missingMonthsText);

export const contractColumns = {
  stSeq: key(),
  Number: text("Number"),
  Type: dword("Type"),
  BeginDate: day("Begin date"),
  _Enddate: sentIfSet(day("End Date")),
  Period: makeMonthsColumn("Period"),
  Probation: makeMonthsColumn("Probation"),
  _ProbEnd: sentIfSet(day("Prob End")),
  Employer: text("Employer"),
  EmployerPath: text("Employer Path"),
  WfID: sentIfSet(qword("WfID")),
  Remarks: text("Remarks"),
  _CurrEmployer: text("_Curr Employer"),
};

const exitColumns = {
  ExitDate: day("Date"),
  Type: dword("Type"),
  Reason: text("Reason"),
  Position: text("Position"),
  Branch: text("Branch"),
  Department: text("Department"),
  Manager: text("Manager"),
  WfID: sentIfSet(qword("WfID")),
  Remarks: text("Remarks"),
};

export const contractAndExitColumns = {
  gCtList: rows("#user.hr.contractinfo.", contractColumns, 2),
  gExitList: rows("#user.hr.exitinfo.", exitColumns, 2),
};
