/** Records of lessons: courses on a date. The columns are sent in this order. The practice server uses them, too. */
import {
  addAliases,
  attachments,
  bool,
  type CConfig,
  CDiscuss,
  computed,
  defineRecord,
  double,
  dword,
  exists,
  formatStoredTime,
  key,
  nested,
  ownId,
  qword,
  readColumns,
  receiveOnly,
  rows,
  subtree,
  TimeFormat,
  text,
  time,
  withRights,
} from "#records";
import {
  isMicroseconds,
  makeOriginalTreeColumn,
  makeTimeWithoutSecondsColumn,
  restoreUnchangedValues,
} from "./display-columns.ts";
import { averageScoreColumns, evaluationColumns } from "./evaluation-columns.ts";

export const lessonState = {
  planning: 1,
  registering: 2,
  executing: 3,
  evaluating: 4,
  closed: 5,
  canceled: 6,
} as const;

const timeColumnNames = { stRegistrationdeadline: "Registration deadline", stBegin: "Begin", stEnd: "End" };

/** Columns that the planner sets. */
const lessonPlanColumns = {
  nCourse: dword("Course"),
  stTeacher: qword("Teacher"),
  stTeacherName: text("Teacher Name"),
  stDepartment: text("Department"),
  nGeoSite: dword("GeoSite"),
  stRegistrationdeadline: makeTimeWithoutSecondsColumn(timeColumnNames.stRegistrationdeadline),
  stBegin: makeTimeWithoutSecondsColumn(timeColumnNames.stBegin),
  stEnd: makeTimeWithoutSecondsColumn(timeColumnNames.stEnd),
  nHours: dword("Hours"),
  nMaxRegistrable: dword("Max. Registrable"),
  nMinRegistrable: dword("Min. Registrable"),
  nRegistrated: dword("Registrated"),
};
/** Columns that the server sets. */
const columnsSetByServer = {
  nStatus: receiveOnly(dword("Status")),
  stSubmitTime: time("SubmitTime"),
  stTimestamp: time("Timestamp"),
  nCreator: receiveOnly(dword("Creator")),
};

export class CPartLesson extends defineRecord({
  nId: ownId(),
  ...lessonPlanColumns,
  ...columnsSetByServer,
  iScore: nested("Score", {
    nReviewerCount: dword("Reviewer Count"),
    nTeacherScore: double("Teacher Score"),
    nArrangementsScore: double("Arrangements Score"),
  }),
  /** Lists don't contain this value, so it is undefined until it is copied from a full record. */
  _bSignedIn: computed((): boolean | undefined => undefined),
}) {
  /** Lists show times as text, but third-party editors may have set them in microseconds. */
  override AssignFrom(lesson: CPartLesson | CLesson): void {
    super.AssignFrom(lesson);
    for (const propertyName of Object.keys(timeColumnNames) as (keyof typeof timeColumnNames)[]) {
      if (isMicroseconds(this[propertyName]))
        this[propertyName] = formatStoredTime(this[propertyName], TimeFormat.YMDHM);
    }
  }
}

const LessonRecord = defineRecord({
  nId: ownId(),
  ...lessonPlanColumns,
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
  ...columnsSetByServer,
  _bSignedIn: bool("_SignedIn"),
  iAttInfo: attachments(),
  iDiz: computed((tree) => new CDiscuss(tree.getSubkeyOrEmpty("Diz"))),
  bExistEvalKey: exists("Eval"),
  iEval: computed((tree) => ({
    ...readColumns(evaluationColumns, tree.getSubkeyOrEmpty("Eval")),
    stTimestamp: time("Timestamp").read(tree, ""),
  })),
  /** [key, employee, has signed in, registration request] */
  gmixParticipants: receiveOnly(
    rows("Participants", [key(), dword("UserID"), bool("Signed in"), qword("WfID")] as const, 4),
  ),
  iScore: receiveOnly(nested("Score", averageScoreColumns)),
  cfgCust: receiveOnly(subtree("CUST")),
  cfgRead: makeOriginalTreeColumn(),
});

export class CLesson extends withRights(LessonRecord, {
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
  isClosed(): boolean {
    return this.nStatus === lessonState.closed;
  }
  isCanceled(): boolean {
    return this.nStatus === lessonState.canceled;
  }

  private get isOver(): boolean {
    return this.isClosed() || this.isCanceled();
  }

  /** True if there is a discussion to show. */
  DizCanEnable(): boolean {
    const hasEnded = !this.IsPlanning() && !this.IsRegistering() && !this.IsExecuting();
    return this.bEnableDiscuss && hasEnded && !(this.isOver && this.iDiz.gDizData.length === 0);
  }
  /** True if users may comment on the lesson. */
  DizCanWrite(): boolean {
    return this.bEnableDiscuss && !this.isOver;
  }

  GetAttInfo() {
    return this.iAttInfo.GetAttInfo();
  }
  /** Returns the files that were added since the lesson was loaded. */
  GetCurAddAttInfo() {
    return this.iAttInfo.getUploadedRows();
  }
  /** @param uploadResult response to the upload */
  AddTblAtt(uploadResult: string): void {
    this.iAttInfo.AddAtt(uploadResult);
  }
  removeAttachment(id: string): void {
    this.iAttInfo.RemoveAtt(id);
  }

  override write(tree: CConfig, server = false): CConfig {
    super.write(tree, server);
    // the tree may still have the discussion after the user has switched it off
    if (!this.bEnableDiscuss) tree.RemoveSubkey("Diz");
    const timesGivenAsText = Object.entries(timeColumnNames).filter(
      ([member]) => !isMicroseconds(this[member as keyof typeof timeColumnNames]),
    );
    restoreUnchangedValues(
      tree,
      this.cfgRead,
      Object.fromEntries(timesGivenAsText.map(([, name]) => [name, makeTimeWithoutSecondsColumn(name)])),
    );
    return tree;
  }
}

addAliases(CLesson, {
  IsClose: "isClosed",
  IsCanceled: "isCanceled",
  RemoveTblAtt: "removeAttachment",
});
