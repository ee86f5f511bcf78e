import { localize } from "../../../server/localize.ts";
import type { CJobPosition } from "../records.ts";

const makeJob = (stNumber: string, stTitle: string, nGrade: number, stPromoteJob = ""): Partial<CJobPosition> => ({
  stNumber,
  stTitle: localize(stTitle),
  nGrade,
  stPromoteJob,
  stCategory: nGrade < 8 ? localize("管理类|Management") : localize("专业类|Professional"),
  stFamily: stNumber.startsWith("S") ? localize("销售|Sales") : localize("职能|Operations"),
  stLevel: `P${20 - nGrade}`,
  nPayGrd: nGrade < 8 ? 1 : 2,
});

/** The job positions of the practice company. A position's id is its place in the list, counted from 1. */
export const sampleJobs: Partial<CJobPosition>[] = [
  makeJob("M01", "总经理|General Manager", 0),
  makeJob("M02", "部门经理|Department Manager", 5, "1"),
  makeJob("S01", "销售代表|Sales Representative", 12, "2,6"),
  makeJob("H01", "人事专员|HR Specialist", 11, "2"),
  makeJob("D01", "研发工程师|Development Engineer", 9, "2"),
  makeJob("S02", "大客户经理|Key Account Manager", 8, "2"),
  { ...makeJob("P01", "打字员|Typist", 17), stDeprecated: "1609459200000000" },
];
