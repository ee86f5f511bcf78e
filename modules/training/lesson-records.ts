/** Lessons are courses on a date, in the order of the wire. The practice server uses them too. */
import {
  attachments,
  bool,
  type CConfig,
  CDiscuss,
  computed,
  double,
  dword,
  exists,
  key,
  nested,
  ownId,
  qword,
  ReadTime,
  readColumns,
  record,
  rows,
  receiveOnly,
  subtree,
  TimeFormat,
  text,
  time,
  withRights,
} from "#records";
import { evaluation, results } from "./ratings.ts";
import { isMicroTime, restore, schedule, source } from "./shortened.ts";

export const lessonState = {
  planning: 1,
  registering: 2,
  executing: 3,
  evaluating: 4,
  closed: 5,
  canceled: 6,
} as const;

const timeNames = { stRegistrationdeadline: "Registration deadline", stBegin: "Begin", stEnd: "End" };

/** What a planner decides, and then what the server adds. */
const planned = {
  nCourse: dword("Course"),
  /** Its id. */
  stTeacher: qword("Teacher"),
  stTeacherName: text("Teacher Name"),
  stDepartment: text("Department"),
  nGeoSite: dword("GeoSite"),
  stRegistrationdeadline: schedule(timeNames.stRegistrationdeadline),
  stBegin: schedule(timeNames.stBegin),
  stEnd: schedule(timeNames.stEnd),
  nHours: dword("Hours"),
  nMaxRegistrable: dword("Max. Registrable"),
  nMinRegistrable: dword("Min. Registrable"),
  nRegistrated: dword("Registrated"),
};
const served = {
  nStatus: receiveOnly(dword("Status")),
  stSubmitTime: time("SubmitTime"),
  stTimestamp: time("Timestamp"),
  nCreator: receiveOnly(dword("Creator")),
};

export class CPartLesson extends record({
  nId: ownId(),
  ...planned,
  ...served,
  iScore: nested("Score", {
    nReviewerCount: dword("Reviewer Count"),
    nTeacherScore: double("Teacher Score"),
    nArrangementsScore: double("Arrangements Score"),
  }),
  /** Only full records know it. */
  _bSignedIn: computed((): boolean | undefined => undefined),
}) {
  /** Times are shown as text, also when an editor put the wire's own numbers into the record. */
  override AssignFrom(lesson: CPartLesson | CLesson): void {
    super.AssignFrom(lesson);
    for (const member of Object.keys(timeNames) as (keyof typeof timeNames)[]) {
      if (isMicroTime(this[member])) this[member] = ReadTime(this[member], TimeFormat.YMDHM);
    }
  }
}

const wholeLesson = record({
  nId: ownId(),
  ...planned,
  stVenue: text("Venue"),
  stTargets: text("Targets"),
  stContents: text("Contents"),
  stObjects: text("Objects"),
  fExpenses: double("Expenses"),
  stRemarks: text("Remarks"),
  iCost: nested("Cost", {
    fInstructor: double("Instructor"),
    fArrangements: double("Arrangements"),
    stRemarks: text("Remarks"),
  }),
  bEnableDiscuss: exists("Diz", true),
  ...served,
  _bSignedIn: bool("_SignedIn"),
  iAttInfo: attachments(),
  iDiz: computed((tree) => new CDiscuss(tree.ObtainSubkeyIfExist("Diz"))),
  bExistEvalKey: exists("Eval"),
  iEval: computed((tree) => ({
    ...readColumns(evaluation, tree.ObtainSubkeyIfExist("Eval")),
    stTimestamp: time("Timestamp").read(tree, ""),
  })),
  /** Key, employee, whether they came, and the request by which they registered. */
  gmixParticipants: receiveOnly(rows("Participants", [key(), dword("UserID"), bool("Signed in"), qword("WfID")] as const, 4)),
  iScore: receiveOnly(nested("Score", results)),
  cfgCust: receiveOnly(subtree("CUST")),
  cfgRead: source(),
});

export class CLesson extends withRights(wholeLesson, {
  Basic: "#hr.trn.lesson.basic.",
  Partici: "#hr.trn.lesson.partici.",
  Score: "#hr.trn.lesson.score.",
  Cost: "#hr.trn.lesson.cost.",
}) {
  IsPlanning(): boolean {
    return this.nStatus === lessonState.planning;
  }
  IsRegistering(): boolean {
    return this.nStatus === lessonState.registering;
  }
  IsExecuting(): boolean {
    return this.nStatus === lessonState.executing;
  }
  IsEvaluating(): boolean {
    return this.nStatus === lessonState.evaluating;
  }
  IsClose(): boolean {
    return this.nStatus === lessonState.closed;
  }
  IsCanceled(): boolean {
    return this.nStatus === lessonState.canceled;
  }

  private get isOver(): boolean {
    return this.IsClose() || this.IsCanceled();
  }

  /** Is there a discussion to show? */
  DizCanEnable(): boolean {
    const hasBegun = !this.IsPlanning() && !this.IsRegistering() && !this.IsExecuting();
    return this.bEnableDiscuss && hasBegun && !(this.isOver && this.iDiz.gDizData.length === 0);
  }
  DizCanWrite(): boolean {
    return this.bEnableDiscuss && !this.isOver;
  }

  GetAttInfo() {
    return this.iAttInfo.GetAttInfo();
  }
  GetCurAddAttInfo() {
    return this.iAttInfo.GetCurAddAttInfo();
  }
  /** Of an upload's answer. */
  AddTblAtt(result: string): void {
    this.iAttInfo.AddAtt(result);
  }
  RemoveTblAtt(id: string): void {
    this.iAttInfo.RemoveAtt(id);
  }

  override write(tree: CConfig, server = false): CConfig {
    super.write(tree, server);
    // planners may change their mind
    if (!this.bEnableDiscuss) tree.RemoveSubkey("Diz");
    const texts = Object.entries(timeNames).filter(([member]) => !isMicroTime(this[member as keyof typeof timeNames]));
    restore(tree, this.cfgRead, Object.fromEntries(texts.map(([, name]) => [name, schedule(name)])));
    return tree;
  }
}
