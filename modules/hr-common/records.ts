/** Records of the module's tables. The columns are sent in this order. */
import {
  type CConfig,
  type Column,
  defineFullRecord,
  defineListRow,
  dword,
  type Id,
  key,
  LocaleCompare,
  mapColumn,
  rows,
  sentIf,
  subtree,
  text,
  withRights,
} from "#records";

// ---- job positions ----

/** Grades run from 0, the highest, to this one, which means "not ranked". */
export const lowestJobGrade = 19;

/**
 * The list row and the full record both use these columns, so a change here alters both. Grade 0
 * is the highest one and cannot stand for an unranked job, which is why `nGrade` is given
 * `lowestJobGrade`.
 */
const jobPositionColumns = {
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
  nGrade: dword("Grade", lowestJobGrade),
  _nUsers: dword("_Users"),
};
/**
 * The list name becomes the last part of the path, so "Others" is kept under `JD\Others`. The
 * three lists of a job description therefore differ only in their path.
 */
const makeItemsWithDescriptionColumn = (list: string) =>
  rows(`JD\\${list}`, [key(), text("Item"), dword("Ratio"), text("Desc")], 3);

export class CPartJobPosition extends defineListRow(jobPositionColumns) {}

/**
 * The columns of the list row come first, followed by the lists that only a full record has. The
 * condition on `cfgExt` holds only for a tree with content.
 */
export class CJobPosition extends withRights(
  defineFullRecord({
    ...jobPositionColumns,
    gResponsibilitiesList: makeItemsWithDescriptionColumn("Responsibilities"),
    gQualificationsList: makeItemsWithDescriptionColumn("Qualifications"),
    gOthersList: makeItemsWithDescriptionColumn("Others"),
    gCmpMdlList: rows("CmpMdl", [key(), dword("ID"), dword("Lv")], 3),
    /** Data that other modules store with a job. */
    cfgExt: sentIf(subtree("Ext."), (extensionTree) => !extensionTree.IsEmpty()),
  }),
  {
    JobPositionBasic: "#hr.jobpos.basic.",
    PayGrd: "#hr.jobpos.paygrd.",
    JobPositionCust: "#hr.jobpos.cust.",
  },
) {
  /**
   * `declare` creates no property at run time, so the class sets no value of its own until
   * `Import` runs.
   */
  declare st_UidList: string; // ids of the employees with this job, filled by `QueryUsersTakeJob`

  /**
   * `st_UidList` is no column, so the import of the base class does not know it. Emptying it here
   * keeps a record that is imported again from showing the employees of its earlier state.
   */
  override Import(id: Id, tree: CConfig): void {
    super.Import(id, tree);
    this.st_UidList = "";
  }
}

// ---- pay grades ----

const payGradeColumns = {
  stCategory: text("Category"),
  stGrade: text("Grade"),
  nLow: dword("Low"),
  nMiddle: dword("Middle"),
  nHigh: dword("High"),
  stRemarks: text("Remarks"),
};

export class CPartPayGrd extends defineListRow(payGradeColumns) {}

/**
 * It has the same columns as its list row and adds only the rights, which are split so that salary
 * and basic data have separate paths.
 */
export class CPayGrd extends withRights(defineFullRecord(payGradeColumns), {
  Basic: "#hr.paygrd.basic.",
  Salary: "#hr.paygrd.salary.",
  Cust: "#hr.paygrd.cust.",
}) {}

// ---- competency models ----

export type CompetencyLevel = [level: number, description: string];

/** Level 1 is at index 0. Missing levels leave holes. */
const competencyLevelsColumn: Column<CompetencyLevel[]> = mapColumn(
  rows("Lv.", [key(), text("Desc")]),
  (list) => {
    // Levels 1 and 3 alone fill the indexes 0 and 2 and leave index 1 as a hole.
    const levelsByIndex: CompetencyLevel[] = [];
    for (const [name, description] of list) {
      // A name such as "03" gives 3. A name without a leading number gives NaN, which fails the
      // comparison below just as 0 does, so such rows are dropped. If two names give the same
      // number, the later row wins.
      const level = Number.parseInt(name, 10);
      if (level >= 1) levelsByIndex[level - 1] = [level, description];
    }
    return levelsByIndex;
  },
  // number the levels by their positions: an editor may have moved them
  (levelsByIndex) =>
    levelsByIndex.flatMap((one, place): [string, string][] =>
      one ? [[String(place + 1).padStart(2, "0"), one[1]]] : [],
    ),
);

const competencyColumns = { nType: dword("Type"), stNum: text("Num."), stName: text("Name"), stDef: text("Def.") };

export class CPartCmpMdl extends defineListRow(competencyColumns) {}

/**
 * The descriptions of the levels belong to the full record only, so a list row cannot show them.
 */
export class CCmpMdl extends withRights(defineFullRecord({ ...competencyColumns, gLvList: competencyLevelsColumn }), {
  CmpMdlBasic: "#hr.compmdl.basic.",
  CmpMdlCust: "#hr.compmdl.cust.",
}) {}

// ---- bank-account sets ----

type BankCardType = [category: string, bank: string, remarks: string];

/**
 * The cards are sorted by category when they are read. They are written in whatever order the
 * array has by then, because the second function returns it as it is.
 */
const bankAccountSetColumns = {
  stName: text("Name"),
  stDesc: text("Desc"),
  ggstCards: mapColumn(
    rows("Cards", [key(), text("Bank"), text("Remarks")]),
    (cards): BankCardType[] => cards.sort(([a], [b]) => LocaleCompare(a, b)),
    (cards) => cards,
  ),
};

export class CPartBankAcct extends defineListRow(bankAccountSetColumns) {}

export class CBankAcct extends withRights(defineFullRecord(bankAccountSetColumns), {
  Basic: "#hr.bankacct.basic.",
  Further: "#hr.bankacct.further.",
  Cust: "#hr.bankacct.cust.",
}) {}
