/** Courses and institutions on the practice server. */
import { PracticeTable } from "../../../server/setting-table.ts";
import { CCourse } from "../course-record.ts";
import { CTrnOrg } from "../institution-record.ts";
import { CPartCourse, CPartTrnOrg } from "../list-rows.ts";

const course = (stNumber: string, stCategory: string, stTitle: string, nHours: number): Partial<CCourse> => ({
  stNumber,
  stCategory,
  stTitle,
  nHours,
  stLevel: "初级",
  stTargets: "全体员工",
  stExpenses: "按场次",
});

export const courseTable = () =>
  new PracticeTable({
    path: "/KVB/DAPI/HR/TRN/Course",
    right: "#hr.trn.course.",
    parts: ["basic", ["records", "Records"], "cust"],
    row: CPartCourse,
    record: CCourse,
    names: ({ stNumber, stTitle }) => [stNumber, stTitle],
    seeds: [
      course("T-101", "通用", "高效沟通", 6),
      course("T-102", "通用", "时间管理", 4),
      course("M-201", "制造", "精益生产", 12),
      { ...course("M-202", "制造", "精益改善实战", 16), stPrerequisites: "3" },
      course("S-301", "安全", "消防与急救", 3),
      { ...course("T-099", "通用", "五笔打字", 8), stDeprecated: "1609459200000000" },
    ],
  });

export const institutionTable = () =>
  new PracticeTable({
    path: "/KVB/DAPI/HR/TRN/TrnIns",
    right: "#hr.trn.trnins.",
    parts: ["basic", ["contact", "Contact"], ["account", "Account"], "cust"],
    row: CPartTrnOrg,
    record: CTrnOrg,
    seeds: [
      { stName: "知行学院", stCategory: "管理", stURL: "https://zhixing.example.com", nScore: 90 },
      { stName: "匠心技能中心", stCategory: "制造", stURL: "https://jiangxin.example.com", nScore: 85 },
    ],
  });
