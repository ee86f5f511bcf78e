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

const timeComparison = { operators: "comparison", editor: dateTimeEditor } as const;
const numberComparison = { operators: "comparison", editor: numberEditor() } as const;
const equality = { operators: "equality" } as const;

const titleKeyOf = (name: string): string => `hr_trn.qles.field.${name}`;
const makeRecordField = (id: string, name: string, more: Partial<QueryField> = {}): QueryField => ({
  id,
  title: titleKeyOf(name),
  ...more,
});

const makeListFields = (trainingModel: CTrnModelMgr) =>
  queryFields("hr_trn.qles.fields", [
    { id: 0, title: 0, ...equality },
    { id: 4, title: 1, ...equality },
    { id: 5, title: 2, ...equality },
    { id: 6, title: 3, operators: "membership", editor: departmentEditor },
    { id: 7, title: 4, operators: "membership", editor: siteEditor },
    { id: 3, title: 5, operators: "comparison", editor: choiceEditor(() => trainingModel.GetLessonMgr().GetStatus()) },
    { id: 8, title: 6, ...timeComparison },
    { id: 9, title: 7, ...timeComparison },
    { id: 10, title: 8, ...timeComparison },
    { id: 11, title: 9, operators: "comparison", editor: numberEditor("Hours") },
    { id: 12, title: 10, ...numberComparison },
    { id: 13, title: 11, ...numberComparison },
    { id: 14, title: 12, ...numberComparison },
    { id: 15, title: 13, ...timeComparison },
    { id: 2, title: 14, ...timeComparison },
    { id: 16, title: 15, ...equality },
  ]);

function makeRecordFields(trainingModel: CTrnModelMgr) {
  const scoreComparison = { operators: "comparison", editor: choiceEditor(() => trainingModel.GetScore()) } as const;
  return queryFields("", [
    makeRecordField("Ext~~~~Venue", "venue"),
    makeRecordField("Ext~~~~Targets", "targets"),
    // in queries the server uses the name "Rank" for the contents
    makeRecordField("Ext~~~~Rank", "contents"),
    makeRecordField("Ext~~~~Objects", "objects"),
    makeRecordField("Ext~~~~Expenses", "expenses", numberComparison),
    makeRecordField("Ext~~~~Remarks", "remarks"),
    makeRecordField("Ext~~Participants~~", "parti.folder", {
      fields: [
        makeRecordField("UserID", "parti.userid", equality),
        makeRecordField("Signed in", "parti.signed_in", {
          operators: "equality",
          editor: titlesEditor("hr_trn.eles.p.signed_list", [true, false]),
        }),
        makeRecordField("WfID", "parti.process", equality),
      ],
    }),
    makeRecordField("Ext~~Score~~", "score.folder", {
      fields: [
        makeRecordField("Reviewer Count", "score.reviewers", numberComparison),
        makeRecordField("Teacher Score", "score.tainer", numberComparison),
        makeRecordField("Arrangements Score", "score.arrangements", numberComparison),
        makeRecordField("Ext~~Score\\Instructor~~", "score.trn.folder", {
          fields: [
            makeRecordField("Relevancy", "score.trn.relevancy", scoreComparison),
            makeRecordField("Attitude", "score.trn.attitude", scoreComparison),
            makeRecordField("Knowledge", "score.trn.knowledge", scoreComparison),
            makeRecordField("Skill", "score.trn.skill", scoreComparison),
            makeRecordField("Interactive", "score.trn.interactive", scoreComparison),
          ],
        }),
        makeRecordField("Ext~~Score\\Arrangement~~", "score.arr.folder", {
          fields: [
            makeRecordField("Arrangements", "score.arr.arrangements", scoreComparison),
            makeRecordField("Environment", "score.arr.environment", scoreComparison),
            makeRecordField("Services", "score.arr.services", scoreComparison),
            makeRecordField("Overall", "score.arr.overall_benefits", scoreComparison),
          ],
        }),
      ],
    }),
    makeRecordField("Ext~~Cost~~", "costs.folder", {
      fields: [
        makeRecordField("Instructor", "costs.instructor", numberComparison),
        makeRecordField("Arrangements", "costs.desc", numberComparison),
        makeRecordField("Remarks", "costs.remarks"),
      ],
    }),
  ]);
}

export function offerLessonFields(trainingModel: CTrnModelMgr): void {
  offerQueryFields(trainingModel.GetLessonMgr(), makeListFields(trainingModel), makeRecordFields(trainingModel));
}
