/** The server's lists that pickers page through. */
import { models } from "../app/models.ts";
import { FormatBigId } from "../core/numbers.ts";
import type { Answer, Failure } from "../model/service.ts";
import type { PickRow } from "../ui/multi-content-select.ts";
import type { PrecursorQuery } from "./forms/field.ts";

export const pageSize = 30;

/** An id that names no record. */
export const isNone = (id: string | number): boolean => id === "" || String(id) === "0";

export interface PageQuery {
  /** Only records in this state. */
  nStatus?: number;
  nOffset?: number | null;
  nLimit?: number;
}

export interface PagedList<Q> {
  /** One page of choices: value, text, another spelling by which it is found. */
  load(query: Q): Promise<Answer<readonly PickRow[]>>;
  errorKey: string;
}

/** A manager of a business module, which may be missing. */
interface PagedMgr {
  RetriveList(query: PageQuery): Promise<Answer<unknown>>;
  GetListInfo(): (string | number)[][];
}
interface OtherModules {
  mdlTrnMgr?: { GetLessonMgr(): PagedMgr; GetCourseMgr(): { GetNameById(id: number): string } };
  mdlStaffingMgr?: { GetJobPostingMgr(): PagedMgr };
}
const modules = (): OtherModules => models() as OtherModules;
const missing: Failure = { bOk: false, stErrId: "", stErrMsg: "" };

async function pageOf(
  manager: PagedMgr | undefined,
  query: PageQuery,
  choice: (row: (string | number)[]) => PickRow,
): Promise<Answer<PickRow[]>> {
  if (!manager) return missing;
  const answer = await manager.RetriveList(query);
  return answer.bOk ? { bOk: true, value: manager.GetListInfo().map(choice) } : answer;
}

/** Earlier requests, found by their plain id too. */
export const requests: PagedList<PrecursorQuery> = {
  errorKey: "err.wfe.load",
  async load(query) {
    const answer = await models().GetWorkFlowMgr().RetriveList(query);
    return answer.bOk ? { bOk: true, value: answer.value.map(({ ID }) => [ID, FormatBigId(ID), ID]) } : answer;
  },
};

export const lessons: PagedList<PageQuery> = {
  errorKey: "hr_trn.err.les.loadcfg",
  load: (query) =>
    pageOf(modules().mdlTrnMgr?.GetLessonMgr(), query, ([id = "", , course]) => {
      const name = modules().mdlTrnMgr?.GetCourseMgr().GetNameById(Number(course)) ?? "";
      const text = `${name} [${FormatBigId(String(id))}]`;
      return [id, text, text];
    }),
};

export const jobPostings: PagedList<PageQuery> = {
  errorKey: "hr_stf.err.jp.loadcfg",
  load: (query) =>
    pageOf(modules().mdlStaffingMgr?.GetJobPostingMgr(), query, (row) => [row[0] ?? "", row[8] ?? "", row[8] ?? ""]),
};
