/** Fields of the advanced query for courses. */
import {
  choiceEditor,
  dateTimeEditor,
  defineQueryFields,
  numberEditor,
  offerQueryFields,
  type QueryField,
  titleChoiceEditor,
} from "#forms";
import type { CTrnModelMgr } from "../model-mgr.ts";
import { makeMinutesQueryValue } from "./hours-to-minutes.ts";

/**
 * The title names a list of texts and a position in it. Options are spread last, so they can add
 * operators and an editor, or replace the defaults.
 */
const makeLessonField = (id: number, index: number, options: Partial<QueryField> = {}): QueryField => ({
  id,
  title: ["hr_trn.qcm.rec.fields", index],
  ...options,
});
/**
 * Compares times unless the options say otherwise: field "102" replaces both the operators and the
 * editor to offer a choice of two states.
 */
const makeRecordHistoryQueryField = (id: string, index: number, options: Partial<QueryField> = {}): QueryField => ({
  id,
  title: ["revisions.query.fields", index],
  operators: "comparison",
  editor: dateTimeEditor,
  ...options,
});
/**
 * The const assertion keeps "comparison" a literal type when the object is passed on as options.
 * Without it the type would widen to string.
 */
const timeQueryField = { operators: "comparison", editor: dateTimeEditor } as const;
const numberQueryField = { operators: "comparison", editor: numberEditor() } as const;

/**
 * Ids and title positions are separate numberings: id 5 has title 4, and id 12 starts again at
 * title 0 of another list. A new field needs both set by hand. The course choices are passed as a
 * function, which leaves it to the editor when to read them.
 */
export function addCourseQueryFields(trainingModel: CTrnModelMgr): void {
  const courseMgr = trainingModel.GetCourseMgr();
  const courseFields = defineQueryFields("hr_trn.qcm.basic.fields", [
    { id: 1, title: 0 },
    { id: 2, title: 1 },
    { id: 3, title: 2 },
    { id: 4, title: 3 },
    { id: 5, title: 4, operators: "comparison", editor: numberEditor("Hours"), send: makeMinutesQueryValue },
    { id: 6, title: 5, operators: "equality", editor: choiceEditor(() => courseMgr.listCourseChoices(), true) },
    { id: 7, title: 6 },
    { id: 8, title: 7 },
    { id: 9, title: 8 },
    { id: 10, title: 9 },
    { id: 11, title: 10 },
    {
      title: "hr_trn.qcm.rec.folder",
      fields: [
        makeLessonField(12, 0, timeQueryField),
        makeLessonField(13, 1, timeQueryField),
        makeLessonField(14, 2),
        makeLessonField(15, 3),
        makeLessonField(16, 4, numberQueryField),
        makeLessonField(17, 5, numberQueryField),
        makeLessonField(18, 6, numberQueryField),
        makeLessonField(19, 7, { operators: "equality" }),
      ],
    },
    makeRecordHistoryQueryField("100", 0),
    makeRecordHistoryQueryField("101", 1),
    makeRecordHistoryQueryField("102", 2, {
      operators: "equality",
      editor: titleChoiceEditor("deprecated.status.list", [false, true]),
    }),
    makeRecordHistoryQueryField("103", 3),
  ]);
  // The manager is offered the same field set that the function below reads, so both show the same
  // fields.
  offerQueryFields(courseMgr, courseFields);
  /** Fields in a folder also have a short title, without the name of the folder. */
  const listCourseQueryFields = () =>
    courseFields.rows().map(([id, title]) => {
      // The backslash separates folder and field. A title "Folder\Name" gives the short title
      // "Name", while a title without a folder gives undefined and a row of two items. One level
      // of folders is expected, as in the list above.
      const [, shortTitle] = title.split("\\");
      return shortTitle === undefined ? [id, title] : [id, title, shortTitle];
    });
  // Puts the function on the manager under the name by which it is called there. Rows are computed
  // on each call, not once when the fields are added.
  Object.assign(courseMgr, { GetQueryField: listCourseQueryFields });
}
