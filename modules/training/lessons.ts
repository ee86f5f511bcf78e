import { lpk, lpkList, models, type Operation, PagedService, type RequestValues } from "#client";
import {
  addAliases,
  BIT_MANAGE,
  BITS_READ,
  BITS_WRITE,
  bool,
  dword,
  type Id,
  nested,
  qword,
  sentIfNonZero,
  text,
} from "#records";
import { evaluationColumns } from "./evaluation-columns.ts";
import { CLesson, CPartLesson } from "./lesson-records.ts";
import { cityNameOf, departmentNameOf } from "./record-names.ts";
import { courseNameOf } from "./start-tables.ts";

const formatPersonCount = (count: number): string => lpk("hr_trn.{NUM} Persons", { NUM: count });

/** Manager of lessons: courses on a date, for which employees register. */
export class CLessonMgr extends PagedService<CPartLesson, CLesson> {
  apiPath = "HR/TRN/SVO/Lesson";
  rowClass = CPartLesson;
  recordClass = CLesson;

  LessonCanManage = () => this.HasPermission("#hr.trn.lesson.", BIT_MANAGE);
  LessonCanWrite = () => this.HasPermission("#hr.trn.lesson.", BITS_WRITE);
  LessonCanQuery = () => this.HasPermission("#hr.trn.lesson.query.", BITS_READ);

  RetriveList = this.defineListRequest({
    stDpt: sentIfNonZero(text("Dpt.")),
    nGPos: sentIfNonZero(dword("GPos")),
    nCourse: sentIfNonZero(dword("Course")),
    nStatus: sentIfNonZero(dword("Status")),
  });
  AdvQuery = this.query();
  /** Loads a lesson, but doesn't make it the current one. */
  GetLessonForTempUse = this.loadSeparately("iOutLesson");

  // ---- the current lesson ----

  Create = this.defineCurrentRecordRequest("POST Create", "Lesson");
  SaveDraft = this.defineCurrentRecordRequest("POST SaveDraft", "Lesson");
  Submit = this.defineCurrentRecordRequest("POST Submit", "Lesson");
  /** Ends the lesson and asks its participants to evaluate it. */
  SwitchToEvaluate = this.defineCurrentRecordRequest("POST SwitchToEvaluate");
  Close = this.defineCurrentRecordRequest("POST Close");
  ReOpen = this.defineCurrentRecordRequest("POST ReOpen");
  Cancel = this.defineCurrentRecordRequest("POST Cancel");

  private readonly sendEvaluation = this.defineRequest("POST Evaluate", {
    nId: qword("ID"),
    iEval: nested("Eval", evaluationColumns),
  });
  Evaluate: Operation<[RequestValues<typeof evaluationColumns>]> = (iEval, ...rest) =>
    this.sendEvaluation({ nId: this.getCurrent()?.nId ?? "0", iEval }, ...rest);

  DelAtt = this.defineRequest("DELETE ATT/RemoveFrom", {
    nAttID: qword("AttID"),
    LessonId: qword("LessonID"),
  });
  /** Records whether a participant has come. */
  SignedIn = this.defineRequest("PUT SignedIn", {
    LessonID: qword("LessonID"),
    UserID: dword("UserID"),
    SignIn: bool("SignIn"),
  });
  /** Records who has come. Returns the ids of users who aren't participants; they are also the callback's first argument. */
  BatchSignedIn = this.defineRequest(
    "PUT BatchSignedIn",
    { LessonID: qword("LessonID"), UidList: text("UidList"), SignIn: bool("SignIn") },
    (response) => response.ReadString("", "InvUidList").split(","),
    [] as string[],
  );

  // ---- the latest page ----

  /** Returns the latest page as rows for a grid. */
  GetListInfo = () =>
    this.page.map((row) => [
      row.nId,
      row.nStatus,
      row.nCourse,
      row.stTeacher,
      row.stTeacherName,
      row.stDepartment,
      row.nGeoSite,
      row.stRegistrationdeadline,
      row.stBegin,
      row.stEnd,
      row.nHours,
      formatPersonCount(row.nMaxRegistrable),
      formatPersonCount(row.nMinRegistrable),
      formatPersonCount(row.nRegistrated),
      row.stSubmitTime,
      row.stTimestamp,
      row.nCreator,
      courseNameOf(row.nCourse),
      departmentNameOf(row.stDepartment),
      cityNameOf(row.nGeoSite),
      models().GetUserMgr().GetUserNameById(row.nCreator),
      lpk("hr_trn.les.state_list", null, row.nStatus),
      row.stTeacherName,
    ]);

  /** Returns the name of the lesson's course. Loads the lesson if it isn't on the page. */
  GetNameById = (id: Id) => this.lookUpName(id, ({ nCourse }) => courseNameOf(nCourse));
  SynAjaxTranName = this.GetNameById;

  GetCmbInfo = ({ bAddNone = false } = {}) => this.choices((row) => courseNameOf(row.nCourse), bAddNone && "<None>");

  listLessonStates = () => lpkList("hr_trn.les.state_list", 7);
}

addAliases(CLessonMgr, {
  RemoveById: "remove",
  GetCurLesson: "getCurrent",
  RemoveEntityById: "removeListRow",
  AddOrUpdateEntity: "updateListRow",
  GetEntityById: "find",
  GetStatus: "listLessonStates",
});
