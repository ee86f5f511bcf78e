/** Fields of the advanced query for job positions. */
import { lpk } from "#client";
import { choiceEditor, dateTimeEditor, type QueryField, queryFields, titlesEditor } from "#forms";
import type { CHRCMNModelMgr } from "./model-mgr.ts";

/** A higher grade has a smaller number, so "higher" and "lower" are swapped. */
const gradeOperators = () =>
  [0, 1, 4, 5, 2, 3].map((code, index) => [lpk("hr_cmn.qjob.grade_oper", null, index), code] as const);

const revision = (id: number, index: number, more: Partial<QueryField> = {}): QueryField => ({
  id,
  title: ["revisions.query.fields", index],
  operators: "comparison",
  editor: dateTimeEditor,
  ...more,
});
const firstRevisionField = 0x1000;

const treeOrder = [256, 512, 768, 1024, 1280, 1536, 3840, 2304, 2816, 3072, 3328, 1792, 2048, 3584, 2560];

export function jobPositionFields({ GetJobPositionMgr, GetPayGradMgr, GetCmPmDlMgr }: CHRCMNModelMgr) {
  const payGrade = (id: number, index: number, operators?: "comparison"): QueryField => {
    return { id, title: ["hr_cmn.qjob.fields.paygrd", index], operators };
  };
  const fields = queryFields("hr_cmn.qjob.fields", [
    { id: 256, title: 0 },
    { id: 512, title: 1 },
    { id: 768, title: 2 },
    { id: 1024, title: 3 },
    { id: 1280, title: 4 },
    { id: 1536, title: 5 },
    { id: 3840, title: 6, operators: gradeOperators, editor: choiceEditor(() => GetJobPositionMgr().GetGrade()) },
    { id: 1792, title: 7 },
    { id: 2048, title: 8 },
    { id: 2304, title: 9 },
    {
      id: 2560,
      title: 10,
      operators: "equality",
      editor: choiceEditor(() => GetPayGradMgr().GetPayGrdComboInfo()),
      fields: [
        payGrade(2561, 0),
        payGrade(2562, 1),
        payGrade(2563, 2, "comparison"),
        payGrade(2564, 3, "comparison"),
        payGrade(2565, 4, "comparison"),
      ],
    },
    { id: 2816, title: 11 },
    { id: 3072, title: 12 },
    { id: 3328, title: 13 },
    {
      id: 3584,
      title: 14,
      operators: "equality",
      editor: choiceEditor(() => GetCmPmDlMgr().GetCmpMdlLvInfoForCombo()),
    },
    revision(firstRevisionField, 0),
    revision(0x1100, 1),
    revision(0x1200, 2, { operators: "equality", editor: titlesEditor("deprecated.status.list", [false, true]) }),
    revision(0x1300, 3),
  ]);
  const sortPosition = (id: number | string) => treeOrder.indexOf(Number(id)) + 1 || Number(id);
  return {
    /** Returns the ids of revision fields as hexadecimal texts. `GetQuerFieldTreeData` returns them as numbers. */
    GetQuerFieldComboData: () =>
      fields.rows().map(([id, title]) => [Number(id) < firstRevisionField ? id : `0x${id.toString(16)}`, title]),
    GetQuerFieldTreeData: () => fields.choiceTree().sort((a, b) => sortPosition(a.stId) - sortPosition(b.stId)),
  };
}
