/*
 * Brings the training managers together in one model and fills them at the start. The tables of
 * institutions and courses are loaded together in one request, while lessons and teachers are
 * fetched through their own managers. When the startup response is reused, permissions and query
 * fields are set up first, and then the base class takes over the tables. The aliases at the end
 * make the same members reachable under further names.
 */
import { lpk, models, type StartTables, TablesMgr } from "#client";
import { addAliases } from "#records";
import { CCourseMgr } from "./courses.ts";
import { CTRNJobPositionExtMgr, CTRNUserExtMgr } from "./extensions.ts";
import { CTrnOrgMgr } from "./institutions.ts";
import { CLessonMgr } from "./lessons.ts";
import { addCourseQueryFields } from "./query-fields/courses.ts";
import { addLessonQueryFields } from "./query-fields/lessons.ts";
import { addTeacherQueryFields } from "./query-fields/teachers.ts";
import { CTeacherMgr } from "./teachers.ts";

/**
 * Merges these entries into the global interface, which gives models().mdlTrnMgr its type
 * elsewhere.
 */
declare global {
  interface ModuleModels {
    mdlTrnMgr: CTrnModelMgr;
    trainingStartTables: StartTables;
  }
}

export class CTrnModelMgr extends TablesMgr {
  apiPath = "HR/TRN";
  institutionMgr = new CTrnOrgMgr();
  courseMgr = new CCourseMgr();
  userTrainingDataMgr = new CTRNUserExtMgr();
  teacherMgr = new CTeacherMgr();
  lessonMgr = new CLessonMgr();
  jobPositionTrainingDataMgr = new CTRNJobPositionExtMgr();

  GetExtUserMgr = () => this.userTrainingDataMgr;
  getInstitutionMgr = () => this.institutionMgr;
  GetCourseMgr = () => this.courseMgr;
  GetTeacherMgr = () => this.teacherMgr;
  GetLessonMgr = () => this.lessonMgr;
  GetJobPositionExtMgr = () => this.jobPositionTrainingDataMgr;

  /** Returns the scores of an evaluation with their titles, from the best to the worst. */
  listScoreChoices = (): [score: number, title: string][] =>
    [5, 4, 3, 2, 1].map((score, index) => [score, lpk("hr_trn.eles.score", null, index)]);

  /**
   * The keys are the table names that the practice server also uses for its routes. Each part of
   * the answer refills the list of its manager.
   */
  BatchRetriveList = this.defineAllTablesRequest(
    {
      TrnInst: (part) => this.institutionMgr.refill(part),
      Course: (part) => this.courseMgr.refill(part),
    },
    "err.tq.bmod.model_init",
  );

  override reuseStartupResponse(startTables?: StartTables): this {
    const permissions = models().getLoggedInUserMgr().getUserRights();
    const { institutionMgr, courseMgr, teacherMgr, lessonMgr } = this;
    // The two managers of extension data for users and job positions get no permissions here.
    for (const manager of [institutionMgr, courseMgr, teacherMgr, lessonMgr]) manager.SetPermInfo(permissions);
    addCourseQueryFields(this);
    addLessonQueryFields(this);
    addTeacherQueryFields(this);
    // Comes last, so permissions and query fields are in place before the base class handles the
    // start tables.
    return super.reuseStartupResponse(startTables);
  }
}

addAliases(CTrnModelMgr, {
  mdlTrnOrgMgr: "institutionMgr",
  mdlCourceMgr: "courseMgr",
  mdlExtUserMgr: "userTrainingDataMgr",
  mdlTeacherMgr: "teacherMgr",
  mdlLessonMgr: "lessonMgr",
  mdlJobPositionExtMgr: "jobPositionTrainingDataMgr",
  GetTrnOrgMgr: "getInstitutionMgr",
  GetScore: "listScoreChoices",
});
