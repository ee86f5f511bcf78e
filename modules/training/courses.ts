/*
 * Manages the table of courses: permissions, names, and the conversion of rows into choices, grid
 * rows and tree nodes. The normal list and query results go through the same row builder, so their
 * grids have the same cells. Query results are stored apart from the table:
 * `RefreshAdvQueryCourceTbl` puts them in, and `GetQueryData` takes them out afterwards.
 */
import { gridRow, joinList, lpk, markFormer, SettingTable } from "#client";
import { addAliases, BIT_MANAGE, BITS_READ, BITS_WRITE, type CConfig, type Id } from "#records";
import { CCourse } from "./course-record.ts";
import { CPartCourse } from "./course-row.ts";

/**
 * A node without children. `stId` is "" for the nodes "<None>" and "<Any>", which stand for no
 * particular course.
 */
interface CourseTreeNode {
  stId: number | "";
  text: string;
  stSp: string;
  leaf: true;
  iconCls: string;
  cls: string;
  checked: false;
}
const makeCourseNode = (stId: number | "", text: string, stSp: string): CourseTreeNode => ({
  stId,
  text,
  stSp,
  leaf: true,
  iconCls: "s",
  cls: "hidetreenodeiconspace",
  checked: false,
});
/**
 * If the label is "Any", `stSp` becomes " ,Any": a space, a comma and the label.
 */
const makeNoneOrAnyNode = (key: "<None>" | "<Any>"): CourseTreeNode => makeCourseNode("", lpk(key), ` ,${lpk(key)}`);

/** The table of courses. A lesson is a course on a date. */
export class CCourseMgr extends SettingTable<CPartCourse, CCourse> {
  apiPath = "HR/TRN/Course";
  rowClass = CPartCourse;
  recordClass = CCourse;

  override name({ stTitle }: Pick<CPartCourse, "stTitle">): string {
    return stTitle;
  }

  /**
   * The base class answers if `bRev` is off or the id is 0, empty or not a number. Otherwise the
   * row is looked up by number, so "12" finds course 12, and an id without a row gives
   * "<Invalid>".
   */
  override GetNameById(id: Id, bRev = false): string {
    if (!bRev || !Number(id)) return super.GetNameById(id);
    const row = this.listAllRows(true).find(({ nId }) => nId === Number(id));
    return row ? markFormer(row.stTitle, row.bIsDeprecated) : lpk("<Invalid>");
  }

  CourseCanManage = () => this.HasPermission("#hr.trn.course.", BIT_MANAGE);
  /** True if the user may search courses. */
  CourseQuery = () => this.HasPermission("#hr.trn.course.query.", BITS_READ);
  CourseCanImport = () => this.HasPermission("#hr.trn.course.etl.", BITS_WRITE);
  CourseCanExport = () => this.HasPermission("#hr.trn.course.etl.", BITS_READ);

  // ---- lists ----

  listCourseChoices = ({ bAddNone = false, bAddAny = false } = {}) =>
    this.choices(bAddNone && "<None>", bAddAny && "<Any>");

  /** Returns the titles of the courses in a comma-separated list of ids. */
  titlesOfCourses(ids: string): string {
    // Needed because splitting "" gives one empty id, not an empty list.
    if (ids === "") return lpk("<None>");
    // Ids without a row are dropped: "3,8" gives only the title of course 3 if course 8 isn't in
    // the table.
    return joinList(ids.split(",").flatMap((id) => this.GetEntityById(id)?.stTitle ?? []));
  }

  /**
   * An arrow function, so that it keeps `this` when it is passed to `map` or `makeGridRows`.
   */
  private readonly makeGridRow = (row: CPartCourse) => {
    const { stNumber, stCategory, stTitle, stLevel, nHours, stPrerequisites, _nParticipants, _stSp } = row;
    const cellTexts = [stNumber, stCategory, stTitle, stLevel, `${nHours} ${lpk("Hours")}`];
    const cells = [...cellTexts, stPrerequisites, _nParticipants, _stSp, this.titlesOfCourses(stPrerequisites)];
    // The numbers fit the cells counted from 1: 1 to 5 are the texts, 7 the participants and 9 the
    // titles of the prerequisites. The prerequisite ids (6) and `_stSp` (8) are left out. A cell
    // inserted in between shifts these numbers.
    return gridRow(row, cells, [1, 2, 3, 4, 5, 7, 9]);
  };
  makeCourseGridRows = (bIncDeprecated?: boolean, bRev?: boolean) =>
    this.makeGridRows(this.makeGridRow, bIncDeprecated, bRev);

  /**
   * `bAddNode` adds the "<None>" node. Both extra nodes come after the courses.
   */
  makeCourseTreeNodes({ nExcludeId = 0, bAddNode = false, bAddAny = false } = {}): CourseTreeNode[] {
    const courses = this.listAllRows().filter(({ nId }) => nId !== nExcludeId);
    const noneAndAnyNodes = [
      ...(bAddNode ? [makeNoneOrAnyNode("<None>")] : []),
      ...(bAddAny ? [makeNoneOrAnyNode("<Any>")] : []),
    ];
    return [...courses.map(({ nId, stTitle, _stSp }) => makeCourseNode(nId, stTitle, _stSp)), ...noneAndAnyNodes];
  }

  // ---- queries and past times ----

  /** Stores the courses in a response as the latest query result. */
  RefreshAdvQueryCourceTbl = (tree: CConfig) => void this.keepFound(tree);
  /** Returns the latest query result. It can be read only once. */
  GetQueryData = ({ bIncDeprecated = false } = {}) => this.takeFoundRows(bIncDeprecated).map(this.makeGridRow);
  RefreshCourceTbl = (tree: CConfig) => this.refill(tree);
}

addAliases(CCourseMgr, {
  GetCourseNameByIdRev: "loadNameAtTime",
  RefreshCourseRevTbl: "refillPastList",
  GetById: "load",
  GetCurCourse: "getCurrent",
  RemoveById: "remove",
  RemoveEntityById: "removeListRow",
  AddOrUpdateEntity: "updateListRow",
  AdvQuery: "query",
  RetriveCourseListRev: "loadListAtTime",
  GetCourseRev: "loadRevision",
  GetCourseRevLst: "listRevisions",
  GetCourseDiffBrief: "loadChangeSummary",
  Add: "add",
  Reset: "save",
  QueryRev: "queryRowsAtTime",
  GetCmbInfo: "listCourseChoices",
  TransPreCourse: "titlesOfCourses",
  GetListInfo: "makeCourseGridRows",
  GetTreeData: "makeCourseTreeNodes",
});
