/** What courses can be searched by. */
import {
  choiceEditor,
  dateTimeEditor,
  numberEditor,
  offerQueryFields,
  type QueryField,
  queryFields,
  titlesEditor,
} from "#forms";
import type { CTrnModelMgr } from "../model-mgr.ts";
import { inMinutes } from "./hours.ts";

/**
 * Takes its title from a list other than the one of the basic fields, so index starts again at 0
 * while the ids go on from 12.
 */
const held = (id: number, index: number, more: Partial<QueryField> = {}): QueryField => ({
  id,
  title: ["hr_trn.qcm.rec.fields", index],
  ...more,
});
/**
 * The defaults suit a time. Since more is spread last, field "102" can turn into a choice between
 * two states without a helper of its own.
 */
const revision = (id: string, index: number, more: Partial<QueryField> = {}): QueryField => ({
  id,
  title: ["revisions.query.fields", index],
  operators: "comparison",
  editor: dateTimeEditor,
  ...more,
});
const atTime = { operators: "comparison", editor: dateTimeEditor } as const;
/**
 * One editor object serves the fields 16 to 18. The course hours are not among them, because they
 * need a unit and a conversion to minutes.
 */
const measured = { operators: "comparison", editor: numberEditor() } as const;

/**
 * Builds the fields once and uses them twice: they are offered to the manager, and GetQueryField
 * lists them as rows. In field "102" the values [false, true] go with the titles by position, so
 * neither order may change alone.
 */
export function offerCourseFields(managers: CTrnModelMgr): void {
  const courses = managers.GetCourseMgr();
  const fields = queryFields("hr_trn.qcm.basic.fields", [
    { id: 1, title: 0 },
    { id: 2, title: 1 },
    { id: 3, title: 2 },
    { id: 4, title: 3 },
    { id: 5, title: 4, operators: "comparison", editor: numberEditor("Hours"), send: inMinutes },
    { id: 6, title: 5, operators: "equality", editor: choiceEditor(() => courses.GetCmbInfo(), true) },
    { id: 7, title: 6 },
    { id: 8, title: 7 },
    { id: 9, title: 8 },
    { id: 10, title: 9 },
    { id: 11, title: 10 },
    {
      title: "hr_trn.qcm.rec.folder",
      fields: [
        held(12, 0, atTime),
        held(13, 1, atTime),
        held(14, 2),
        held(15, 3),
        held(16, 4, measured),
        held(17, 5, measured),
        held(18, 6, measured),
        held(19, 7, { operators: "equality" }),
      ],
    },
    revision("100", 0),
    revision("101", 1),
    revision("102", 2, { operators: "equality", editor: titlesEditor("deprecated.status.list", [false, true]) }),
    revision("103", 3),
  ]);
  // The manager has to be fetched before the fields are defined, because the choice of field 6
  // calls it for its entries.
  offerQueryFields(courses, fields);
  /** What stands in a folder has its short title too. */
  const GetQueryField = () =>
    fields.rows().map(([id, title]) => {
      // For "Folder\Name" the second part is "Name", which becomes the third item of the row. A
      // title without a backslash has no second part, and its row keeps two items.
      const [, short] = title.split("\\");
      return short === undefined ? [id, title] : [id, title, short];
    });
  // The property name is the one that callers use on the manager, so renaming the constant would
  // also change the method.
  Object.assign(courses, { GetQueryField });
}
