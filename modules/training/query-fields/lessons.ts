/** Fields of the advanced query for lessons. */
import {
  choiceEditor,
  dateTimeEditor,
  departmentEditor,
  numberEditor,
  offerQueryFields,
  type QueryField,
  queryFields,
  siteEditor,
  titlesEditor,
} from "#forms";
import type { CTrnModelMgr } from "../model-mgr.ts";

const timeField = { operators: "comparison", editor: dateTimeEditor } as const;
const numberField = { operators: "comparison", editor: numberEditor() } as const;
const equalityField = { operators: "equality" } as const;

const titleKeyOf = (name: string): string => `hr_trn.qles.field.${name}`;
const makeAdvancedField = (id: string, name: string, options: Partial<QueryField> = {}): QueryField => ({
  id,
  title: titleKeyOf(name),
  ...options,
});

const makeBasicLessonFields = (trainingModel: CTrnModelMgr) =>
  queryFields("hr_trn.qles.fields", [
    { id: 0, title: 0, ...equalityField },
    { id: 4, title: 1, ...equalityField },
    { id: 5, title: 2, ...equalityField },
    { id: 6, title: 3, operators: "membership", editor: departmentEditor },
    { id: 7, title: 4, operators: "membership", editor: siteEditor },
    { id: 3, title: 5, operators: "comparison", editor: choiceEditor(() => trainingModel.GetLessonMgr().GetStatus()) },
    { id: 8, title: 6, ...timeField },
    { id: 9, title: 7, ...timeField },
    { id: 10, title: 8, ...timeField },
    { id: 11, title: 9, operators: "comparison", editor: numberEditor("Hours") },
    { id: 12, title: 10, ...numberField },
    { id: 13, title: 11, ...numberField },
    { id: 14, title: 12, ...numberField },
    { id: 15, title: 13, ...timeField },
    { id: 2, title: 14, ...timeField },
    { id: 16, title: 15, ...equalityField },
  ]);

function makeAdvancedLessonFields(trainingModel: CTrnModelMgr) {
  const scoreField = { operators: "comparison", editor: choiceEditor(() => trainingModel.GetScore()) } as const;
  return queryFields("", [
    makeAdvancedField("Ext~~~~Venue", "venue"),
    makeAdvancedField("Ext~~~~Targets", "targets"),
    // in queries the server uses the name "Rank" for the contents
    makeAdvancedField("Ext~~~~Rank", "contents"),
    makeAdvancedField("Ext~~~~Objects", "objects"),
    makeAdvancedField("Ext~~~~Expenses", "expenses", numberField),
    makeAdvancedField("Ext~~~~Remarks", "remarks"),
    makeAdvancedField("Ext~~Participants~~", "parti.folder", {
      fields: [
        makeAdvancedField("UserID", "parti.userid", equalityField),
        makeAdvancedField("Signed in", "parti.signed_in", {
          operators: "equality",
          editor: titlesEditor("hr_trn.eles.p.signed_list", [true, false]),
        }),
        makeAdvancedField("WfID", "parti.process", equalityField),
      ],
    }),
    makeAdvancedField("Ext~~Score~~", "score.folder", {
      fields: [
        makeAdvancedField("Reviewer Count", "score.reviewers", numberField),
        makeAdvancedField("Teacher Score", "score.tainer", numberField),
        makeAdvancedField("Arrangements Score", "score.arrangements", numberField),
        makeAdvancedField("Ext~~Score\\Instructor~~", "score.trn.folder", {
          fields: [
            makeAdvancedField("Relevancy", "score.trn.relevancy", scoreField),
            makeAdvancedField("Attitude", "score.trn.attitude", scoreField),
            makeAdvancedField("Knowledge", "score.trn.knowledge", scoreField),
            makeAdvancedField("Skill", "score.trn.skill", scoreField),
            makeAdvancedField("Interactive", "score.trn.interactive", scoreField),
          ],
        }),
        makeAdvancedField("Ext~~Score\\Arrangement~~", "score.arr.folder", {
          fields: [
            makeAdvancedField("Arrangements", "score.arr.arrangements", scoreField),
            makeAdvancedField("Environment", "score.arr.environment", scoreField),
            makeAdvancedField("Services", "score.arr.services", scoreField),
            makeAdvancedField("Overall", "score.arr.overall_benefits", scoreField),
          ],
        }),
      ],
    }),
    makeAdvancedField("Ext~~Cost~~", "costs.folder", {
      fields: [
        makeAdvancedField("Instructor", "costs.instructor", numberField),
        makeAdvancedField("Arrangements", "costs.desc", numberField),
        makeAdvancedField("Remarks", "costs.remarks"),
      ],
    }),
  ]);
}

export function offerLessonFields(trainingModel: CTrnModelMgr): void {
  offerQueryFields(
    trainingModel.GetLessonMgr(),
    makeBasicLessonFields(trainingModel),
    makeAdvancedLessonFields(trainingModel),
  );
}
