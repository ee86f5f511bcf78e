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

const title = (name: string): string => `hr_trn.qles.field.${name}`;
const recordField = (id: string, name: string, more: Partial<QueryField> = {}): QueryField => ({
  id,
  title: title(name),
  ...more,
});

const listFields = (managers: CTrnModelMgr) =>
  queryFields("hr_trn.qles.fields", [
    { id: 0, title: 0, ...equality },
    { id: 4, title: 1, ...equality },
    { id: 5, title: 2, ...equality },
    { id: 6, title: 3, operators: "membership", editor: departmentEditor },
    { id: 7, title: 4, operators: "membership", editor: siteEditor },
    { id: 3, title: 5, operators: "comparison", editor: choiceEditor(() => managers.GetLessonMgr().GetStatus()) },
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

function recordFields(managers: CTrnModelMgr) {
  const scoreComparison = { operators: "comparison", editor: choiceEditor(() => managers.GetScore()) } as const;
  return queryFields("", [
    recordField("Ext~~~~Venue", "venue"),
    recordField("Ext~~~~Targets", "targets"),
    // in queries the server uses the name "Rank" for the contents
    recordField("Ext~~~~Rank", "contents"),
    recordField("Ext~~~~Objects", "objects"),
    recordField("Ext~~~~Expenses", "expenses", numberComparison),
    recordField("Ext~~~~Remarks", "remarks"),
    recordField("Ext~~Participants~~", "parti.folder", {
      fields: [
        recordField("UserID", "parti.userid", equality),
        recordField("Signed in", "parti.signed_in", {
          operators: "equality",
          editor: titlesEditor("hr_trn.eles.p.signed_list", [true, false]),
        }),
        recordField("WfID", "parti.process", equality),
      ],
    }),
    recordField("Ext~~Score~~", "score.folder", {
      fields: [
        recordField("Reviewer Count", "score.reviewers", numberComparison),
        recordField("Teacher Score", "score.tainer", numberComparison),
        recordField("Arrangements Score", "score.arrangements", numberComparison),
        recordField("Ext~~Score\\Instructor~~", "score.trn.folder", {
          fields: [
            recordField("Relevancy", "score.trn.relevancy", scoreComparison),
            recordField("Attitude", "score.trn.attitude", scoreComparison),
            recordField("Knowledge", "score.trn.knowledge", scoreComparison),
            recordField("Skill", "score.trn.skill", scoreComparison),
            recordField("Interactive", "score.trn.interactive", scoreComparison),
          ],
        }),
        recordField("Ext~~Score\\Arrangement~~", "score.arr.folder", {
          fields: [
            recordField("Arrangements", "score.arr.arrangements", scoreComparison),
            recordField("Environment", "score.arr.environment", scoreComparison),
            recordField("Services", "score.arr.services", scoreComparison),
            recordField("Overall", "score.arr.overall_benefits", scoreComparison),
          ],
        }),
      ],
    }),
    recordField("Ext~~Cost~~", "costs.folder", {
      fields: [
        recordField("Instructor", "costs.instructor", numberComparison),
        recordField("Arrangements", "costs.desc", numberComparison),
        recordField("Remarks", "costs.remarks"),
      ],
    }),
  ]);
}

export function offerLessonFields(managers: CTrnModelMgr): void {
  offerQueryFields(managers.GetLessonMgr(), listFields(managers), recordFields(managers));
}
