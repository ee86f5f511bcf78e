import { type Args, lpk, lpkList, models, type Operation, PagedService } from "#client";
import { BIT_MANAGE, BITS_READ, BITS_WRITE, bool, dword, type Id, nested, sentIfNonZero, qword, text } from "#records";
import { CLesson, CPartLesson } from "./lesson-records.ts";
import { evaluation } from "./ratings.ts";
import { courseName } from "./start.ts";
import { cityName, departmentName } from "./titles.ts";

const persons = (count: number): string => lpk("hr_trn.{NUM} Persons", { NUM: count });

/** Courses on a date, for which people register. */
export class CLessonMgr extends PagedService<CPartLesson, CLesson> {
  path = "HR/TRN/SVO/Lesson";
  row = CPartLesson;
  record = CLesson;

  LessonCanManage = () => this.HasPermission("#hr.trn.lesson.", BIT_MANAGE);
  LessonCanWrite = () => this.HasPermission("#hr.trn.lesson.", BITS_WRITE);
  LessonCanQuery = () => this.HasPermission("#hr.trn.lesson.query.", BITS_READ);

  RetriveList = this.list({
    stDpt: sentIfNonZero(text("Dpt.")),
    nGPos: sentIfNonZero(dword("GPos")),
    nCourse: sentIfNonZero(dword("Course")),
    nStatus: sentIfNonZero(dword("Status")),
  });
  AdvQuery = this.query();
  GetLessonForTempUse = this.loadSeparately("iOutLesson");
  RemoveById = this.remove;

  // ---- the lesson that somebody works on ----

  GetCurLesson = (bNew?: boolean) => this.current(bNew);
  Create = this.forCurrent("POST Create", "Lesson");
  SaveDraft = this.forCurrent("POST SaveDraft", "Lesson");
  Submit = this.forCurrent("POST Submit", "Lesson");
  SwitchToEvaluate = this.forCurrent("POST SwitchToEvaluate");
  Close = this.forCurrent("POST Close");
  ReOpen = this.forCurrent("POST ReOpen");
  Cancel = this.forCurrent("POST Cancel");

  private readonly sendEvaluation = this.request("POST Evaluate", {
    nId: qword("ID"),
    iEval: nested("Eval", evaluation),
  });
  Evaluate: Operation<[Args<typeof evaluation>]> = (iEval, ...rest) =>
    this.sendEvaluation({ nId: this.current()?.nId ?? "0", iEval }, ...rest);

  DelAtt = this.request("DELETE ATT/RemoveFrom", { nAttID: qword("AttID"), LessonId: qword("LessonID") });
  SignedIn = this.request("PUT SignedIn", {
    LessonID: qword("LessonID"),
    UserID: dword("UserID"),
    SignIn: bool("SignIn"),
  });
  /** Callbacks get first who isn't among the participants. */
  BatchSignedIn = this.request(
    "PUT BatchSignedIn",
    { LessonID: qword("LessonID"), UidList: text("UidList"), SignIn: bool("SignIn") },
    (answer) => answer.ReadString("", "InvUidList").split(","),
    [] as string[],
  );

  // ---- the last page ----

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
      persons(row.nMaxRegistrable),
      persons(row.nMinRegistrable),
      persons(row.nRegistrated),
      row.stSubmitTime,
      row.stTimestamp,
      row.nCreator,
      courseName(row.nCourse),
      departmentName(row.stDepartment),
      cityName(row.nGeoSite),
      models().GetUserMgr().GetUserNameById(row.nCreator),
      lpk("hr_trn.les.state_list", null, row.nStatus),
      row.stTeacherName,
    ]);

  /** That of its course; a lesson that isn't on the page is asked for. */
  GetNameById = (id: Id) => this.lookUpName(id, ({ nCourse }) => courseName(nCourse));
  SynAjaxTranName = this.GetNameById;

  /** By the lessons' ids: their places in the page would take the first one for "<None>". */
  GetCmbInfo = ({ bAddNone = false } = {}) => this.choices((row) => courseName(row.nCourse), bAddNone && "<None>");
  GetEntityById = (id: Id) => this.find(id);
  RemoveEntityById = (id: Id) => this.drop(id);
  AddOrUpdateEntity = () => this.updateListRow();

  GetStatus = () => lpkList("hr_trn.les.state_list", 7);
}
