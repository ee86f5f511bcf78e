/** Lists of the server that pickers load page by page. */
import { models } from "../../app/models.ts";
import { FormatBigId } from "../../core/numbers.ts";
import type { Failure, Result } from "../../model/service.ts";
import type { ChoiceRow } from "../../ui/multi-content-select.ts";
import type { PrecursorQuery } from "./field.ts";

export const pageSize = 30;

/** True for the ids that mean "no record". */
export const isNoneId = (id: string | number): boolean => id === "" || String(id) === "0";

export interface PageQuery {
  /** Only records in this state. */
  nStatus?: number;
  nOffset?: number | null;
  nLimit?: number;
}

export interface PagedList<Q> {
  // a source of choices that loads them page by page
  /** One page of choices: value, text, and a second text for the search. */
  load(query: Q): Promise<Result<readonly ChoiceRow[]>>;
  errorKey: string;
}

/** A manager of a business module that may not be installed. */
interface MgrWithPagedList<R> {
  RetriveList(query: PageQuery): Promise<Result<readonly R[]>>;
}
interface OptionalModuleManagers {
  mdlTrnMgr?: {
    GetLessonMgr(): MgrWithPagedList<{ nId: string; nCourse: number }>;
    GetCourseMgr(): { GetNameById(id: number): string };
  };
  mdlStaffingMgr?: { GetJobPostingMgr(): MgrWithPagedList<{ nId: string; stJobName: string }> };
}
const getOptionalModuleMgrs = (): OptionalModuleManagers => models() as OptionalModuleManagers;
const notInstalledFailure: Failure = { bOk: false, stErrId: "", stErrMsg: "" };

async function awaitChoiceRows<R>(answer: Promise<Result<readonly R[]>>, choice: (record: R) => ChoiceRow) {
  const pageResult = await answer;
  return pageResult.bOk ? { ...pageResult, value: pageResult.value.map(choice) } : pageResult;
}

/** The search also finds an id without its hyphens. */
export const earlierRequestList: PagedList<PrecursorQuery> = {
  errorKey: "err.wfe.load",
  load: (query) => awaitChoiceRows(models().GetWorkFlowMgr().RetriveList(query), ({ ID }) => [ID, FormatBigId(ID), ID]),
};

export const lessons: PagedList<PageQuery> = {
  errorKey: "hr_trn.err.les.loadcfg",
  async load(query) {
    const trainingMgr = getOptionalModuleMgrs().mdlTrnMgr;
    if (!trainingMgr) return notInstalledFailure;
    return awaitChoiceRows(trainingMgr.GetLessonMgr().RetriveList(query), ({ nId, nCourse }) => {
      const lessonText = `${trainingMgr.GetCourseMgr().GetNameById(nCourse)} [${FormatBigId(nId)}]`;
      return [nId, lessonText, lessonText];
    });
  },
};

export const jobPostings: PagedList<PageQuery> = {
  // loads job postings as choices, page by page
  errorKey: "hr_stf.err.jp.loadcfg",
  async load(query) {
    const recruitmentMgr = getOptionalModuleMgrs().mdlStaffingMgr;
    if (!recruitmentMgr) return notInstalledFailure;
    return awaitChoiceRows(recruitmentMgr.GetJobPostingMgr().RetriveList(query), ({ nId, stJobName }) => [
      nId,
      stJobName,
      stJobName,
    ]);
  },
};
