/** Fields of the advanced query for lessons. */
import {
  choiceEditor,
  dateTimeEditor,
  defineQueryFields,
  departmentChoiceEditor,
  numberEditor,
  offerQueryFields,
  type QueryField,
  siteChoiceEditor,
  titleChoiceEditor,
} from "#forms";
import type { CTrnModelMgr } from "../model-mgr.ts";

const timeQueryField = { operators: "comparison", editor: dateTimeEditor } as const;
/**
 * Every field that spreads this object shares one number editor without a unit. A field with a
 * unit makes its own, as the one with id 11 does for hours.
 */
const numberQueryField = { operators: "comparison", editor: numberEditor() } as const;
const equalityQueryField = { operators: "equality" } as const;

/**
 * Turns a short name into the full key of a text: "parti.userid" becomes
 * "hr_trn.qles.field.parti.userid".
 */
const titleKeyOf = (name: string): string => `hr_trn.qles.field.${name}`;
/**
 * Serves single fields and folders alike, since a folder is just a field whose options contain
 * further fields. Options come last and can override the id or the title.
 */
const makeLessonQueryField = (id: string, name: string, options: Partial<QueryField> = {}): QueryField => ({
  id,
  title: titleKeyOf(name),
  ...options,
});

/**
 * Title positions run from 0 to 15 in the order of the array, but the ids do not: id 3 stands
 * sixth, with title 5, and id 2 next to last, with title 14. When fields are moved, each id has to
 * stay with its own title. The lesson states are passed as a function, so the manager is asked for
 * them only when that function is called.
 */
const makeBasicLessonQueryFields = (trainingModel: CTrnModelMgr) =>
  defineQueryFields("hr_trn.qles.fields", [
    { id: 0, title: 0, ...equalityQueryField },
    { id: 4, title: 1, ...equalityQueryField },
    { id: 5, title: 2, ...equalityQueryField },
    { id: 6, title: 3, operators: "membership", editor: departmentChoiceEditor },
    { id: 7, title: 4, operators: "membership", editor: siteChoiceEditor },
    {
      id: 3,
      title: 5,
      operators: "comparison",
      editor: choiceEditor(() => trainingModel.GetLessonMgr().listLessonStates()),
    },
    { id: 8, title: 6, ...timeQueryField },
    { id: 9, title: 7, ...timeQueryField },
    { id: 10, title: 8, ...timeQueryField },
    { id: 11, title: 9, operators: "comparison", editor: numberEditor("Hours") },
    { id: 12, title: 10, ...numberQueryField },
    { id: 13, title: 11, ...numberQueryField },
    { id: 14, title: 12, ...numberQueryField },
    { id: 15, title: 13, ...timeQueryField },
    { id: 2, title: 14, ...timeQueryField },
    { id: 16, title: 15, ...equalityQueryField },
  ]);

/**
 * Describes the values held inside the lesson record, including its lists of participants, scores
 * and costs. These ids are texts, unlike the numbers of the basic fields.
 */
function makeAdvancedLessonQueryFields(trainingModel: CTrnModelMgr) {
  // Shared by the nine single ratings of instructor and arrangement, where the user picks from the
  // list of scores. The three fields directly in the score folder take a typed number instead.
  const scoreQueryField = {
    operators: "comparison",
    editor: choiceEditor(() => trainingModel.listScoreChoices()),
  } as const;
  // A field at the top level has "Ext~~~~" before its name. A folder puts its path between "Ext~~"
  // and "~~", with a single backslash at run time for a nested one, and its fields have bare
  // names. Such a name is unique only within its folder: "Arrangements" occurs under both the
  // ratings and the costs. In the signed-in choice the values [true, false] go with the titles by
  // position, so their order must match the text list.
  return defineQueryFields("", [
    makeLessonQueryField("Ext~~~~Venue", "venue"),
    makeLessonQueryField("Ext~~~~Targets", "targets"),
    // in queries the server uses the name "Rank" for the contents
    makeLessonQueryField("Ext~~~~Rank", "contents"),
    makeLessonQueryField("Ext~~~~Objects", "objects"),
    makeLessonQueryField("Ext~~~~Expenses", "expenses", numberQueryField),
    makeLessonQueryField("Ext~~~~Remarks", "remarks"),
    makeLessonQueryField("Ext~~Participants~~", "parti.folder", {
      fields: [
        makeLessonQueryField("UserID", "parti.userid", equalityQueryField),
        makeLessonQueryField("Signed in", "parti.signed_in", {
          operators: "equality",
          editor: titleChoiceEditor("hr_trn.eles.p.signed_list", [true, false]),
        }),
        makeLessonQueryField("WfID", "parti.process", equalityQueryField),
      ],
    }),
    makeLessonQueryField("Ext~~Score~~", "score.folder", {
      fields: [
        makeLessonQueryField("Reviewer Count", "score.reviewers", numberQueryField),
        makeLessonQueryField("Teacher Score", "score.tainer", numberQueryField),
        makeLessonQueryField("Arrangements Score", "score.arrangements", numberQueryField),
        makeLessonQueryField("Ext~~Score\\Instructor~~", "score.trn.folder", {
          fields: [
            makeLessonQueryField("Relevancy", "score.trn.relevancy", scoreQueryField),
            makeLessonQueryField("Attitude", "score.trn.attitude", scoreQueryField),
            makeLessonQueryField("Knowledge", "score.trn.knowledge", scoreQueryField),
            makeLessonQueryField("Skill", "score.trn.skill", scoreQueryField),
            makeLessonQueryField("Interactive", "score.trn.interactive", scoreQueryField),
          ],
        }),
        makeLessonQueryField("Ext~~Score\\Arrangement~~", "score.arr.folder", {
          fields: [
            makeLessonQueryField("Arrangements", "score.arr.arrangements", scoreQueryField),
            makeLessonQueryField("Environment", "score.arr.environment", scoreQueryField),
            makeLessonQueryField("Services", "score.arr.services", scoreQueryField),
            makeLessonQueryField("Overall", "score.arr.overall_benefits", scoreQueryField),
          ],
        }),
      ],
    }),
    makeLessonQueryField("Ext~~Cost~~", "costs.folder", {
      fields: [
        makeLessonQueryField("Instructor", "costs.instructor", numberQueryField),
        makeLessonQueryField("Arrangements", "costs.desc", numberQueryField),
        makeLessonQueryField("Remarks", "costs.remarks"),
      ],
    }),
  ]);
}

/**
 * Joins the two halves of the query and hands them to the lesson manager, basic fields first. The
 * same order is used for teachers. Both builders get the whole training model, because their
 * choice lists come from different places: the states from the lesson manager, the scores from the
 * model itself.
 */
export function addLessonQueryFields(trainingModel: CTrnModelMgr): void {
  offerQueryFields(
    trainingModel.GetLessonMgr(),
    makeBasicLessonQueryFields(trainingModel),
    makeAdvancedLessonQueryFields(trainingModel),
  );
}
