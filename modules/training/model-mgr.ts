import { lpk, type Quiet, showFailure, TablesMgr } from "#client";
import { CCourseMgr } from "./courses.ts";
import { CTrnOrgMgr } from "./institutions.ts";
import type { CLessonMgr } from "./lessons.ts";
import type { CTRNJobPositionExtMgr, CTRNUserExtMgr } from "./sections.ts";
import type { CTeacherMgr } from "./teachers.ts";

declare global {
  interface ModuleModels {
    mdlTrnMgr: CTrnModelMgr;
  }
}

export class CTrnModelMgr extends TablesMgr {
  path = "HR/TRN";
  mdlTrnOrgMgr = new CTrnOrgMgr();
  mdlCourceMgr = new CCourseMgr();
  // these come with the view
  declare mdlExtUserMgr: CTRNUserExtMgr;
  declare mdlTeacherMgr: CTeacherMgr;
  declare mdlLessonMgr: CLessonMgr;
  declare mdlJobPositionExtMgr: CTRNJobPositionExtMgr;

  GetExtUserMgr = () => this.mdlExtUserMgr;
  GetTrnOrgMgr = () => this.mdlTrnOrgMgr;
  GetCourseMgr = () => this.mdlCourceMgr;
  GetTeacherMgr = () => this.mdlTeacherMgr;
  GetLessonMgr = () => this.mdlLessonMgr;
  GetJobPositionExtMgr = () => this.mdlJobPositionExtMgr;

  /** The best one first. */
  GetScore = (): [score: number, title: string][] =>
    [5, 4, 3, 2, 1].map((score, index) => [score, lpk("hr_trn.eles.score", null, index)]);

  private readonly loadAll = this.batch({
    TrnInst: (part) => this.mdlTrnOrgMgr.RefreshTrnOrgTbl(part),
    Course: (part) => this.mdlCourceMgr.RefreshCourceTbl(part),
  });

  async BatchRetriveList(o?: Quiet): Promise<void> {
    const answer = await this.loadAll(o);
    if (!answer.bOk) showFailure("err.tq.bmod.model_init", answer);
  }
}
