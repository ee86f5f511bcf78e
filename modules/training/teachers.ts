/*
 * Requests teachers from the server and keeps the latest page of them, which grids and pickers
 * read. Rows of a page are of the short class CPartTeacher, while a single teacher is loaded and
 * saved as a full CTeacher. GetListInfo and GetCmbInfo work on the page alone, so their result
 * depends on what was loaded last. GetNameById also covers teachers outside the page, and
 * therefore its result has to be awaited.
 */
import { lpk, PagedService } from "#client";
import {
  addAliases,
  BIT_MANAGE,
  BITS_READ,
  BITS_WRITE,
  type CConfig,
  dword,
  type Id,
  sentIfGiven,
  sentIfNonZero,
  text,
} from "#records";
import { cityNameOf, departmentNameOf, institutionNameOf } from "./record-names.ts";
import { CPartTeacher, CTeacher } from "./teacher-records.ts";

export class CTeacherMgr extends PagedService<CPartTeacher, CTeacher> {
  apiPath = "HR/TRN/SVO/Teacher";
  rowClass = CPartTeacher;
  recordClass = CTeacher;

  /**
   * These checks are arrow functions, so they keep their `this` when they are passed on as plain
   * callbacks.
   */
  TeacherCanWrite = () => this.HasPermission("#hr.trn.teacher.", BITS_WRITE);
  TeacherCanManage = () => this.HasPermission("#hr.trn.teacher.", BIT_MANAGE);
  TeacherCanQuery = () => this.HasPermission("#hr.trn.teacher.query.", BITS_READ);

  RetriveList = this.defineListRequest({
    stDpt: sentIfNonZero(text("Dpt.")),
    nGPos: sentIfGiven(dword("GPos")),
    nOrg: sentIfGiven(dword("Ins.")),
    nCourseId: sentIfGiven(dword("Course")),
  });
  AdvQuery = this.query();
  /** Loads a teacher, but doesn't make them the current one. */
  GetTeacherForTempUse = this.loadSeparately("iOutTeacher");

  // ---- the current teacher ----

  Create = this.defineCurrentRecordRequest("POST Create", "Teacher");
  Update = this.defineCurrentRecordRequest("POST Update", "Teacher");
  EditPortrait = this.definePortraitCropRequest("TeacherID");

  // ---- the latest page ----

  /** Replaces the latest page with the teachers in a response. */
  RefreshTeacherTbl = (response: CConfig): void => this.setPage(this.rowsOf(response));
  /** Returns the latest page as rows for a grid. */
  GetListInfo = () =>
    this.page.map((row) => [
      row.nId,
      row.stName,
      row.stCategory,
      `${row.nCumuHours} ${lpk("Hours")}`,
      row.fAvgScore,
      row.nInstitution,
      row.nGeoSite,
      row.stRspDpt,
      row.stTimestamp,
      row._stSp,
      institutionNameOf(row.nInstitution),
      cityNameOf(row.nGeoSite),
      departmentNameOf(row.stRspDpt),
    ]);

  /** Loads the teacher if they aren't on the page. */
  GetNameById = (id: Id) => this.lookUpName(id, ({ stName }) => stName);
  /**
   * Has to stand below GetNameById, because class fields are set in their order and this one would
   * otherwise be undefined.
   */
  SynAjaxTranName = this.GetNameById;

  /** [id, name, search phrase] */
  GetCmbInfo({ bAddNone = false, bAddAny = false } = {}) {
    // `choices` gives only ids and names, so the search phrases are joined to them again by id,
    // compared as strings. The entries <None> and <Any> have no row on the page and get an empty
    // phrase.
    const searchPhrasesById = new Map(this.page.map(({ nId, _stSp }) => [nId, _stSp]));
    const choices = this.choices(({ stName }) => stName, bAddNone && "<None>", bAddAny && "<Any>");
    return choices.map(([id, name]) => [id, name, searchPhrasesById.get(String(id)) ?? ""]);
  }
}

// The names on the right are methods inherited from PagedService, so renaming one there means
// changing it here too.
addAliases(CTeacherMgr, {
  RemoveById: "remove",
  GetCurTeacher: "getCurrent",
  RemoveEntityById: "removeListRow",
  AddOrUpdateEntity: "updateListRow",
  GetEntityById: "find",
});
