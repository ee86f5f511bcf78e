/** What the module keeps of a user: contracts, and each time that they left. */
import { type Column, day, double, dword, key, qword, rows, sentIf, text } from "#records";

/** A length that follows from an end date, and not from a number of months. */
export const CONTRACT_INVALID_PERIOD = "-";

const whenSet = (column: Column<string>) => sentIf(column, (value) => value && value !== "0");
const months = (name: string) =>
  sentIf(double(name) as Column<number | typeof CONTRACT_INVALID_PERIOD>, (value) => value !== CONTRACT_INVALID_PERIOD);

export const contractColumns = {
  stSeq: key(),
  Number: text("Number"),
  Type: dword("Type"),
  BeginDate: day("Begin date"),
  _Enddate: whenSet(day("End Date")),
  Period: months("Period"),
  Probation: months("Probation"),
  _ProbEnd: whenSet(day("Prob End")),
  Employer: text("Employer"),
  EmployerPath: text("Employer Path"),
  WfID: whenSet(qword("WfID")),
  Remarks: text("Remarks"),
  _CurrEmployer: text("_Curr Employer"),
};

const exit = {
  ExitDate: day("Date"),
  Type: dword("Type"),
  Reason: text("Reason"),
  Position: text("Position"),
  Branch: text("Branch"),
  Department: text("Department"),
  Manager: text("Manager"),
  WfID: whenSet(qword("WfID")),
  Remarks: text("Remarks"),
};

export const userSections = {
  gCtList: rows("#user.hr.contractinfo.", contractColumns, 2),
  gExitList: rows("#user.hr.exitinfo.", exit, 2),
};
