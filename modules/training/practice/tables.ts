/** The practice server's tables of courses and training institutions. */
import { localize } from "../../../server/localize.ts";
import { PracticeTable } from "../../../server/setting-table.ts";
import { CCourse } from "../course-record.ts";
import { CPartCourse } from "../course-row.ts";
import { CPartTrnOrg, CTrnOrg } from "../institution-records.ts";

/**
 * Category and title are passed as "Chinese|English" pairs and localized here, so callers must not
 * localize them first. Level, targets and expenses are the same for every sample. A sample that
 * needs more values spreads the result and adds them.
 */
const makeCourse = (stNumber: string, stCategory: string, stTitle: string, nHours: number): Partial<CCourse> => ({
  stNumber,
  stCategory: localize(stCategory),
  stTitle: localize(stTitle),
  nHours,
  stLevel: localize("初级|Beginner"),
  stTargets: localize("全体员工|All employees"),
  stExpenses: localize("按场次|Per lesson"),
});

/**
 * Other practice data refers to courses by number: the sample lessons use courses 1 to 6, and the
 * sample teachers list 1 to 4. Six courses are defined here, so check those places before removing
 * or reordering any.
 */
export const makeCourseTable = () =>
  new PracticeTable({
    path: "/KVB/DAPI/HR/TRN/Course",
    right: "#hr.trn.course.",
    restrictedParts: ["basic", ["records", "Records"], "cust"],
    row: CPartCourse,
    record: CCourse,
    // A search looks at the number and the title, so "M-2" can find a course by its number, but
    // its category is not searched.
    searchTexts: ({ stNumber, stTitle }) => [stNumber, stTitle],
    sampleRecords: [
      makeCourse("T-101", "通用|General", "高效沟通|Effective Communication", 6),
      makeCourse("T-102", "通用|General", "时间管理|Time Management", 4),
      makeCourse("M-201", "制造|Production", "精益生产|Lean Manufacturing", 12),
      {
        ...makeCourse("M-202", "制造|Production", "精益改善实战|Lean Improvement in Practice", 16),
        stPrerequisites: "3",
      },
      makeCourse("S-301", "安全|Safety", "消防与急救|Fire Safety and First Aid", 3),
      { ...makeCourse("T-099", "通用|General", "五笔打字|Typing", 8), stDeprecated: "1609459200000000" },
    ],
  });

/**
 * Built like the course table, but without searchTexts of its own. A restricted part is either a
 * plain name or a pair of a lower-case name and its capitalized form. The external sample teacher
 * refers to institution 2, so keep at least two samples here.
 */
export const makeInstitutionTable = () =>
  new PracticeTable({
    path: "/KVB/DAPI/HR/TRN/TrnIns",
    right: "#hr.trn.trnins.",
    restrictedParts: ["basic", ["contact", "Contact"], ["account", "Account"], "cust"],
    row: CPartTrnOrg,
    record: CTrnOrg,
    sampleRecords: [
      {
        stName: localize("知行学院|Zhixing Academy"),
        stCategory: localize("管理|Management"),
        stURL: "https://zhixing.example.com",
        nScore: 90,
      },
      {
        stName: localize("匠心技能中心|Jiangxin Skills Center"),
        stCategory: localize("制造|Production"),
        stURL: "https://jiangxin.example.com",
        nScore: 85,
      },
    ],
  });
