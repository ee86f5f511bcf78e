/** Records of the module's tables, and its sections of a user's data. The columns are in the order in which they are sent. */
import {
  type CConfig,
  type Column,
  certificateRow,
  day,
  double,
  dword,
  fullRecord,
  type Id,
  key,
  LocaleCompare,
  languageRow,
  listRow,
  mapColumn,
  nested,
  qword,
  rows,
  schoolRow,
  section,
  sentIf,
  subtree,
  text,
  withRights,
} from "#records";

// ---- job positions ----

/** Grades run from 0, the highest, to this one, which means "not ranked". */
export const lowestGrade = 19;

const jobPosition = {
  stNumber: text("Number"),
  stCategory: text("Category"),
  stFunction: text("Function"),
  stFamily: text("Family"),
  stTitle: text("Title"),
  stLevel: text("Level"),
  stDesc: text("Desc"),
  stPromoteJob: text("Promote Job"),
  stRotationJob: text("Rotation Job"),
  nPayGrd: dword("PayGrd"),
  nGrade: dword("Grade", lowestGrade),
  _nUsers: dword("_Users"),
};
const duties = (list: string) => rows(`JD\\${list}`, [key(), text("Item"), dword("Ratio"), text("Desc")], 3);

export class CPartJobPosition extends listRow(jobPosition) {}

export class CJobPosition extends withRights(
  fullRecord({
    ...jobPosition,
    gResponsibilitiesList: duties("Responsibilities"),
    gQualificationsList: duties("Qualifications"),
    gOthersList: duties("Others"),
    gCmpMdlList: rows("CmpMdl", [key(), dword("ID"), dword("Lv")], 3),
    /** Data that other modules store with a job. */
    cfgExt: sentIf(subtree("Ext."), (kept) => !kept.IsEmpty()),
  }),
  {
    JobPositionBasic: "#hr.jobpos.basic.",
    PayGrd: "#hr.jobpos.paygrd.",
    JobPositionCust: "#hr.jobpos.cust.",
  },
) {
  /** Ids of the employees with this job. Filled by `QueryUsersTakeJob`. */
  declare st_UidList: string;

  override Import(id: Id, tree: CConfig): void {
    super.Import(id, tree);
    this.st_UidList = "";
  }
}

// ---- pay grades ----

const payGrade = {
  stCategory: text("Category"),
  stGrade: text("Grade"),
  nLow: dword("Low"),
  nMiddle: dword("Middle"),
  nHigh: dword("High"),
  stRemarks: text("Remarks"),
};

export class CPartPayGrd extends listRow(payGrade) {}

export class CPayGrd extends withRights(fullRecord(payGrade), {
  Basic: "#hr.paygrd.basic.",
  Salary: "#hr.paygrd.salary.",
  Cust: "#hr.paygrd.cust.",
}) {}

// ---- competency models ----

export type Level = [level: number, description: string];

/** Level 1 is at index 0. Missing levels leave holes. */
const levels: Column<Level[]> = mapColumn(
  rows("Lv.", [key(), text("Desc")]),
  (list) => {
    const places: Level[] = [];
    for (const [name, description] of list) {
      const level = Number.parseInt(name, 10);
      if (level >= 1) places[level - 1] = [level, description];
    }
    return places;
  },
  // number the levels by their positions: an editor may have moved them
  (places) =>
    places.flatMap((one, place): [string, string][] => (one ? [[String(place + 1).padStart(2, "0"), one[1]]] : [])),
);

const competency = { nType: dword("Type"), stNum: text("Num."), stName: text("Name"), stDef: text("Def.") };

export class CPartCmpMdl extends listRow(competency) {}

export class CCmpMdl extends withRights(fullRecord({ ...competency, gLvList: levels }), {
  CmpMdlBasic: "#hr.compmdl.basic.",
  CmpMdlCust: "#hr.compmdl.cust.",
}) {}

// ---- bank-account sets ----

type CardKind = [category: string, bank: string, remarks: string];

const accountSet = {
  stName: text("Name"),
  stDesc: text("Desc"),
  ggstCards: mapColumn(
    rows("Cards", [key(), text("Bank"), text("Remarks")]),
    (cards): CardKind[] => cards.sort(([a], [b]) => LocaleCompare(a, b)),
    (cards) => cards,
  ),
};

export class CPartBankAcct extends listRow(accountSet) {}

export class CBankAcct extends withRights(fullRecord(accountSet), {
  Basic: "#hr.bankacct.basic.",
  Further: "#hr.bankacct.further.",
  Cust: "#hr.bankacct.cust.",
}) {}

// ---- the sections of a user ----

const period = { BeginDate: day("Begin date"), EndDate: day("End date") };
const background = "#user.hr.edubak.\\";

export const userSections = {
  gEdList: rows(`${background}Educational Background`, schoolRow, "index"),
  gLsList: rows(`${background}Language Skill`, languageRow, "index"),
  gJobHisList: rows(
    "#user.hr.jobhis.",
    {
      ID: key(),
      ...period,
      JobPosition: text("Position"),
      ChildDpt: text("Branch"),
      Dpt: text("Department"),
      Manager: text("Manager"),
      Type: dword("Type"),
      Reason: text("Reason"),
      Remarks: text("Remarks"),
      InternalLoS: double("_LoS"),
      WfID: sentIf(qword("WfID"), Boolean),
    },
    3,
  ),
  gWorkexpList: rows(
    "#user.hr.workexp.",
    {
      ID: key(),
      ...period,
      Company: text("Company"),
      Department: text("Department"),
      Position: text("Position"),
      Title: text("Title"),
      Remarks: text("Remarks"),
      TotalLoS: double("_LoS"),
    },
    3,
  ),
  gRnpList: rows("#user.hr.rnp.", [key(), day("Date"), dword("Type"), text("Title"), text("Desc")], "index"),
  iJobInfo: nested("#user.hr.jobpos.", {
    nJobPosition: dword("Job Position"),
    nSalary: double("Salary"),
    nSalaryType: dword("Salary Type"),
    _fJobLoS: double("_Job LoS"),
    _fTotalInternalLoS: double("_Total Internal LoS"),
    _fTotalSocialLoS: double("_Total Social LoS"),
    _fContinuesLoS: double("_Continuous LoS"),
    _fJobCumuLoS: double("_Job Cumu LoS"),
  }),
  iBankAcct: section("#user.hr.bankacct.", {
    nAccountSet: dword("Account Set"),
    ggstCards: rows("Cards", [
      key(),
      text("Bank"),
      text("Card No."),
      text("Account Code"),
      text("Open At"),
      text("SWIFT Code"),
    ]),
  }),
  gVcList: rows(`${background}Vocational Certificate`, certificateRow, "index"),
};
