/** What lessons can be searched by. */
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

/**
 * Spread into each field that holds a time, so that all of them get the same operators and the
 * same editor.
 */
const atTime = { operators: "comparison", editor: dateTimeEditor } as const;
const measured = { operators: "comparison", editor: numberEditor() } as const;
/**
 * For values where greater or less has no use, such as the ids of users and processes. No editor
 * is given, so the default one applies.
 */
const exact = { operators: "equality" } as const;

/**
 * Prefixes a short name: "costs.remarks" becomes "hr_trn.qles.field.costs.remarks". The helper
 * below calls it, so names passed there must not contain the prefix already.
 */
const title = (name: string): string => `hr_trn.qles.field.${name}`;
/**
 * Folders are made with this too, by passing fields in more. Their names end in ".folder", which
 * keeps the title of a folder apart from the titles of its contents.
 */
const inRecord = (id: string, name: string, more: Partial<QueryField> = {}): QueryField => ({
  id,
  title: title(name),
  ...more,
});

/**
 * The id identifies a field, and the title is a position in the text list. The positions follow
 * the array from 0 to 15, but the ids don't: after id 7 comes id 3 with title 5, then id 8 with
 * title 6. A field inserted in the middle needs its text at the same position, or the titles after
 * it shift.
 */
const listedFields = (managers: CTrnModelMgr) =>
  queryFields("hr_trn.qles.fields", [
    { id: 0, title: 0, ...exact },
    { id: 4, title: 1, ...exact },
    { id: 5, title: 2, ...exact },
    { id: 6, title: 3, operators: "membership", editor: departmentEditor },
    { id: 7, title: 4, operators: "membership", editor: siteEditor },
    { id: 3, title: 5, operators: "comparison", editor: choiceEditor(() => managers.GetLessonMgr().GetStatus()) },
    { id: 8, title: 6, ...atTime },
    { id: 9, title: 7, ...atTime },
    { id: 10, title: 8, ...atTime },
    { id: 11, title: 9, operators: "comparison", editor: numberEditor("Hours") },
    { id: 12, title: 10, ...measured },
    { id: 13, title: 11, ...measured },
    { id: 14, title: 12, ...measured },
    { id: 15, title: 13, ...atTime },
    { id: 2, title: 14, ...atTime },
    { id: 16, title: 15, ...exact },
  ]);

/**
 * The nesting of folders mirrors the ids: "Ext~~Score\Instructor~~" stands inside "Ext~~Score~~"
 * and repeats its name before the backslash. Fields in a folder carry only their own name, so
 * "Arrangements" can occur both in a score folder and in the cost folder. Renaming a folder
 * therefore means changing the ids of the folders within it as well.
 */
function recordFields(managers: CTrnModelMgr) {
  // One definition for all nine single ratings. The list of scores is requested through a
  // function, so the managers are not asked for it at this point. Counts and total scores use a
  // typed number instead.
  const rated = { operators: "comparison", editor: choiceEditor(() => managers.GetScore()) } as const;
  return queryFields("", [
    inRecord("Ext~~~~Venue", "venue"),
    inRecord("Ext~~~~Targets", "targets"),
    // the server calls the contents so
    inRecord("Ext~~~~Rank", "contents"),
    inRecord("Ext~~~~Objects", "objects"),
    inRecord("Ext~~~~Expenses", "expenses", measured),
    inRecord("Ext~~~~Remarks", "remarks"),
    inRecord("Ext~~Participants~~", "parti.folder", {
      fields: [
        inRecord("UserID", "parti.userid", exact),
        inRecord("Signed in", "parti.signed_in", {
          operators: "equality",
          editor: titlesEditor("hr_trn.eles.p.signed_list", [true, false]),
        }),
        inRecord("WfID", "parti.process", exact),
      ],
    }),
    inRecord("Ext~~Score~~", "score.folder", {
      fields: [
        inRecord("Reviewer Count", "score.reviewers", measured),
        inRecord("Teacher Score", "score.tainer", measured),
        inRecord("Arrangements Score", "score.arrangements", measured),
        inRecord("Ext~~Score\\Instructor~~", "score.trn.folder", {
          fields: [
            inRecord("Relevancy", "score.trn.relevancy", rated),
            inRecord("Attitude", "score.trn.attitude", rated),
            inRecord("Knowledge", "score.trn.knowledge", rated),
            inRecord("Skill", "score.trn.skill", rated),
            inRecord("Interactive", "score.trn.interactive", rated),
          ],
        }),
        inRecord("Ext~~Score\\Arrangement~~", "score.arr.folder", {
          fields: [
            inRecord("Arrangements", "score.arr.arrangements", rated),
            inRecord("Environment", "score.arr.environment", rated),
            inRecord("Services", "score.arr.services", rated),
            inRecord("Overall", "score.arr.overall_benefits", rated),
          ],
        }),
      ],
    }),
    inRecord("Ext~~Cost~~", "costs.folder", {
      fields: [
        inRecord("Instructor", "costs.instructor", measured),
        inRecord("Arrangements", "costs.desc", measured),
        inRecord("Remarks", "costs.remarks"),
      ],
    }),
  ]);
}

/**
 * The listed fields go first and those inside the record second. Nothing is kept here, so each
 * call defines both sets anew.
 */
export function offerLessonFields(managers: CTrnModelMgr): void {
  offerQueryFields(managers.GetLessonMgr(), listedFields(managers), recordFields(managers));
}
