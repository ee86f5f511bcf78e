import { lpk, models, type StartTables, TablesMgr } from "#client";
import { CCourseMgr } from "./courses.ts";
import { CTRNJobPositionExtMgr, CTRNUserExtMgr } from "./extensions.ts";
import { CTrnOrgMgr } from "./institutions.ts";
import { CLessonMgr } from "./lessons.ts";
import { offerCourseFields } from "./query-fields/courses.ts";
import { offerLessonFields } from "./query-fields/lessons.ts";
import { offerTeacherFields } from "./query-fields/teachers.ts";
import { CTeacherMgr } from "./teachers.ts";

declare global {
  interface ModuleModels {
    mdlTrnMgr: CTrnModelMgr;
    trainingStartTables: StartTables;
  }
}

export class CTrnModelMgr extends TablesMgr {
  apiPath = "HR/TRN";
  mdlTrnOrgMgr = new CTrnOrgMgr(); // training institutions
  mdlCourceMgr = new CCourseMgr(); // courses
  mdlExtUserMgr = new CTRNUserExtMgr(); // users' data of this module
  mdlTeacherMgr = new CTeacherMgr();
  mdlLessonMgr = new CLessonMgr();
  mdlJobPositionExtMgr = new CTRNJobPositionExtMgr(); // job positions' data of this module

  GetExtUserMgr = () => this.mdlExtUserMgr; // users' data of this module
  GetTrnOrgMgr = () => this.mdlTrnOrgMgr; // training institutions
  GetCourseMgr = () => this.mdlCourceMgr;
  GetTeacherMgr = () => this.mdlTeacherMgr;
  GetLessonMgr = () => this.mdlLessonMgr;
  GetJobPositionExtMgr = () => this.mdlJobPositionExtMgr; // job positions' data of this module

  /** Returns the scores of an evaluation with their titles, from the best to the worst. */
  GetScore = (): [score: number, title: string][] =>
    [5, 4, 3, 2, 1].map((score, index) => [score, lpk("hr_trn.eles.score", null, index)]);

  BatchRetriveList = this.loadAllTables(
    {
      TrnInst: (part) => this.mdlTrnOrgMgr.refill(part),
      Course: (part) => this.mdlCourceMgr.refill(part),
    },
    "err.tq.bmod.model_init",
  );

  override reuseStartupResponse(startTables?: StartTables): this {
    const permissions = models().GetAppMgr().PermInfoPropForApp();
    const { mdlTrnOrgMgr, mdlCourceMgr, mdlTeacherMgr, mdlLessonMgr } = this;
    for (const manager of [mdlTrnOrgMgr, mdlCourceMgr, mdlTeacherMgr, mdlLessonMgr]) manager.SetPermInfo(permissions);
    offerCourseFields(this);
    offerLessonFields(this);
    offerTeacherFields(this);
    return super.reuseStartupResponse(startTables);
  }
}
