/** Fields of the advanced query for job positions. */
import { lpk } from "#client";
import { choiceEditor, dateTimeEditor, defineQueryFields, type QueryField, titleChoiceEditor } from "#forms";
import type { CHRCMNModelMgr } from "./model-mgr.ts";

/** A higher grade has a smaller number, so "higher" and "lower" are swapped. */
const listGradeOperators = () =>
  [0, 1, 4, 5, 2, 3].map((code, index) => [lpk("hr_cmn.qjob.grade_oper", null, index), code] as const);

/**
 * The options are spread last, so they replace the defaults. Field 0x1200 uses this to swap both
 * the operators and the editor, while the other three keep the comparison of days.
 */
const makeRecordHistoryQueryField = (id: number, index: number, options: Partial<QueryField> = {}): QueryField => ({
  id,
  title: ["revisions.query.fields", index],
  operators: "comparison",
  editor: dateTimeEditor,
  ...options,
});
/**
 * Ids from 4096 upwards get the hexadecimal form in `GetQuerFieldComboData`, so a job position
 * field must keep an id below this limit.
 */
const lowestIdOfRecordHistoryFields = 0x1000;

/**
 * This differs from the order of the definitions below: 3840 follows 1536, and 2560 comes last. An
 * id that is not listed is still shown, sorted by its own number after these.
 */
const fieldIdsInTreeOrder = [256, 512, 768, 1024, 1280, 1536, 3840, 2304, 2816, 3072, 3328, 1792, 2048, 3584, 2560];

/**
 * Destructuring detaches the three getters from the model manager, so they must work without
 * `this`. Both returned functions read the same `jobPositionFields`.
 */
export function makeJobPositionQueryFields({ GetJobPositionMgr, GetPayGradMgr, getCompetencyMgr }: CHRCMNModelMgr) {
  // The titles come from a text list of their own, so `index` starts at 0 again under the parent
  // field with title 10.
  const makePayGradeField = (id: number, index: number, operators?: "comparison"): QueryField => {
    return { id, title: ["hr_cmn.qjob.fields.paygrd", index], operators };
  };
  const jobPositionFields = defineQueryFields("hr_cmn.qjob.fields", [
    { id: 256, title: 0 },
    { id: 512, title: 1 },
    { id: 768, title: 2 },
    { id: 1024, title: 3 },
    { id: 1280, title: 4 },
    { id: 1536, title: 5 },
    {
      id: 3840,
      title: 6,
      operators: listGradeOperators,
      editor: choiceEditor(() => GetJobPositionMgr().listJobGrades()),
    },
    { id: 1792, title: 7 },
    { id: 2048, title: 8 },
    { id: 2304, title: 9 },
    {
      id: 2560,
      title: 10,
      operators: "equality",
      editor: choiceEditor(() => GetPayGradMgr().choices()),
      fields: [
        makePayGradeField(2561, 0),
        makePayGradeField(2562, 1),
        makePayGradeField(2563, 2, "comparison"),
        makePayGradeField(2564, 3, "comparison"),
        makePayGradeField(2565, 4, "comparison"),
      ],
    },
    { id: 2816, title: 11 },
    { id: 3072, title: 12 },
    { id: 3328, title: 13 },
    {
      id: 3584,
      title: 14,
      operators: "equality",
      editor: choiceEditor(() => getCompetencyMgr().listCompetencyChoices()),
    },
    makeRecordHistoryQueryField(lowestIdOfRecordHistoryFields, 0),
    makeRecordHistoryQueryField(0x1100, 1),
    makeRecordHistoryQueryField(0x1200, 2, {
      operators: "equality",
      editor: titleChoiceEditor("deprecated.status.list", [false, true]),
    }),
    makeRecordHistoryQueryField(0x1300, 3),
  ]);
  // A listed id gives its place counted from 1: 256 gives 1 and 2560 gives 15. For 4096, `indexOf`
  // gives -1, the sum is 0, and `||` falls back to 4096. Without the `+ 1`, the first listed id
  // would give 0 and be sorted as 256.
  const sortPositionOf = (id: number | string) => fieldIdsInTreeOrder.indexOf(Number(id)) + 1 || Number(id);
  return {
    /** Returns the ids of record history fields as hexadecimal texts. `GetQuerFieldTreeData` returns them as numbers. */
    GetQuerFieldComboData: () =>
      jobPositionFields
        .rows()
        .map(([id, title]) => [Number(id) < lowestIdOfRecordHistoryFields ? id : `0x${id.toString(16)}`, title]),
    // Only the top level is sorted here. The children of 2560 stay in the order in which
    // `choiceTree` gives them.
    GetQuerFieldTreeData: () =>
      jobPositionFields.choiceTree().sort((a, b) => sortPositionOf(a.stId) - sortPositionOf(b.stId)),
  };
}
