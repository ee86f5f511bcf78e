/** Fields of the advanced query for teachers. */
import { joinList, lpk } from "#client";
import {
  choiceEditor,
  dateEditor,
  dateTimeEditor,
  defineQueryFields,
  departmentChoiceEditor,
  gridChoiceEditor,
  hasOrNotEditor,
  numberEditor,
  offerQueryFields,
  type QueryFieldNode,
  siteChoiceEditor,
  titleChoiceEditor,
  type ValueEditor,
} from "#forms";
import type { CCourseMgr } from "../courses.ts";
import type { CTrnModelMgr } from "../model-mgr.ts";
import { makeMinutesQueryValue } from "./hours-to-minutes.ts";

/**
 * Used for the teacher's own hours and for those of a lesson. The user types hours, and the send
 * function converts them: "2" is sent as [120].
 */
const hoursQueryField = {
  operators: "comparison",
  editor: numberEditor("Hours"),
  send: makeMinutesQueryValue,
} as const;
const equalityQueryField = { operators: "equality" } as const;
/**
 * A list of one operator, made of its title and its value 0. It is a function so that the text is
 * looked up when the operators are needed and not while the module loads.
 */
const listOnlyEqualOperator = () => [[lpk("chi.query.op", null, 0), 0]] as const;

/**
 * The definition of the field and showCourseTitles both use this id. If they differed, the cell
 * would show bare ids and store them without the outer commas.
 */
const coursesFieldId = "Ext~~~~Courses";

/** Puts commas around a list of ids: the server searches for ",3,", so that 3 doesn't match 13. */
export const addOuterCommas = (ids: string): string =>
  ids && `${ids.startsWith(",") ? "" : ","}${ids}${ids.endsWith(",") ? "" : ","}`;

/** Returns the titles of the listed courses. Unknown ids are left out. */
export const courseTitlesOf = (courses: CCourseMgr, ids: string): string =>
  joinList(
    ids
      .split(",")
      .filter((id) => courses.GetEntityById(id))
      .map((id) => courses.GetNameById(id)),
  );

/**
 * The part of the grid's edit event that is used here: the edited row, the name of its field and
 * the new value.
 */
interface EditedCell {
  record: { set(name: string, value: unknown): void };
  field: string;
  value: unknown;
}

/**
 * Offers the courses as a grid to pick one from, for the course of a single lesson. The grid is
 * set up inside the returned function, so its headers are looked up when the editor is requested,
 * not when the fields are defined.
 */
function makeCourseChoiceEditor(courses: CCourseMgr): ValueEditor {
  const listCourses = () => courses.makeCourseGridRows();
  // The position of a name selects its header from the text list: "Category" takes text 0 and
  // "Hours" text 4. Reordering the names without the texts would put wrong headers over the
  // columns. Each name must also occur in gFields, which has three more that are not shown as
  // columns: ID, Prerequisites and _SP.
  const columnNames = ["Category", "Number", "Title", "Level", "Hours", "PrerequisitesDisValue", "_Participants"];
  return (operator) =>
    gridChoiceEditor(listCourses, listCourses, {
      stCmpType: "combogrid",
      nTplWidth: 430,
      gFields: [
        ...["ID", "Number", "Category", "Title", "Level", "Hours"],
        ...["Prerequisites", "_Participants", "_SP", "PrerequisitesDisValue"],
      ],
      iNotSeaFields: { ID: "yes" },
      gCm: columnNames.map((dataIndex, index) => ({ header: lpk("hr_trn.set.cm.grid", null, index), dataIndex })),
      stDisplayField: "Title",
    })(operator);
}

/**
 * Offers the courses as a tree, and ignores the operator that editors are called with. The nodes
 * are made anew on each call, so they reflect the courses known at that time.
 */
const makeCourseTreeChoiceEditor =
  (courses: CCourseMgr): ValueEditor =>
  () => ({
    m_stValueEditorType: "combotree",
    m_gComboTreeNode: courses.makeCourseTreeNodes(),
    m_gComboTreeData: [[]],
  });

/**
 * The array decides the order of the fields and title positions follow it from 0 to 8, whereas the
 * ids jump: id 6 comes before id 5, and id 2 is last.
 */
function makeBasicTeacherQueryFields(trainingModel: CTrnModelMgr) {
  // The institutions are read each time the function is called. The option bAddAny asks for an
  // additional entry besides the institutions themselves.
  const listInstitutions = () => trainingModel.getInstitutionMgr().listInstitutionChoices({ bAddAny: true });
  return defineQueryFields("hr_trn.qtch.basic.fields", [
    { id: 0, title: 0, ...equalityQueryField },
    { id: 3, title: 1 },
    { id: 4, title: 2 },
    { id: 6, title: 3, operators: "comparison", editor: numberEditor() },
    { id: 5, title: 4, ...hoursQueryField },
    { id: 7, title: 5, operators: "equality", editor: choiceEditor(listInstitutions, true) },
    { id: 9, title: 6, operators: "equality", editor: siteChoiceEditor },
    { id: 8, title: 7, operators: "membership", editor: departmentChoiceEditor },
    { id: 2, title: 8, operators: "comparison", editor: dateTimeEditor },
  ]);
}

/**
 * Needs just the course manager, for the two editors that choose courses: a tree for the list of
 * courses a teacher can give, and a grid for the one course of a lesson. Fields in a folder have
 * bare names, such as "Hours", and the others carry the "Ext~~~~" prefix. Fields without operators
 * or an editor leave both to the defaults.
 */
const makeAdvancedTeacherQueryFields = (courses: CCourseMgr) =>
  defineQueryFields("", [
    { id: "Ext~~~~UID", title: "UID", operators: listOnlyEqualOperator },
    { id: "Ext~~~~Portrait", title: "usr.field.100800", operators: listOnlyEqualOperator, editor: hasOrNotEditor },
    { id: coursesFieldId, title: "hr_trn.qtch.adv.course", editor: makeCourseTreeChoiceEditor(courses) },
    { id: "Ext~~~~Rank", title: "hr_trn.qtch.adv.rank" },
    {
      id: "Ext~~~~Gender",
      title: "usr.field.200300",
      operators: "equality",
      editor: titleChoiceEditor("list.basic.user.gender", [0, 1, 2]),
    },
    { id: "Ext~~~~Birthday", title: "usr.field.200400", operators: "comparison", editor: dateEditor },
    { id: "Ext~~~~Desc", title: "usr.field.200202" },
    {
      id: "Ext~~Contact~~",
      title: "#user.basic.contact.",
      fields: [
        { id: "EMail", title: "usr.field.120400" },
        { id: "Mobile", title: "usr.field.400400" },
      ],
    },
    {
      id: "Ext~~Lessons~~",
      title: "hr_trn.qtch.adv.les.folder",
      fields: [
        {
          id: "CourseID",
          title: "hr_trn.qtch.adv.les.course",
          operators: "equality",
          editor: makeCourseChoiceEditor(courses),
        },
        { id: "Date", title: "hr_trn.qtch.adv.les.date", operators: "comparison", editor: dateEditor },
        { id: "Hours", title: "hr_trn.qtch.adv.les.hours", ...hoursQueryField },
        { id: "Score", title: "hr_trn.qtch.adv.les.score", operators: "comparison", editor: numberEditor() },
        { id: "LessonID", title: "hr_trn.qtch.adv.les.lession_id", ...equalityQueryField },
      ],
    },
  ]);

/**
 * Offers both field sets to the teacher manager, then gives it two functions that work on the same
 * sets. One of them adapts the courses field, whose stored value is not what the user should see.
 */
export function addTeacherQueryFields(trainingModel: CTrnModelMgr): void {
  const [courses, teachers] = [trainingModel.GetCourseMgr(), trainingModel.GetTeacherMgr()];
  // Kept in variables because the functions below need the same sets again after they have been
  // offered.
  const [basic, advanced] = [makeBasicTeacherQueryFields(trainingModel), makeAdvancedTeacherQueryFields(courses)];
  offerQueryFields(teachers, basic, advanced);

  /** The value of the field "courses" is a list of ids, but the editor shows titles. */
  const showCourseTitles = (node: QueryFieldNode) =>
    node.stId !== coursesFieldId
      ? node
      : {
          ...node,
          // Runs after an edit and stores the value again in the form used for searching: "3,13"
          // becomes ",3,13,". A cleared cell gives a blank text, which addOuterCommas returns
          // without commas, so it doesn't turn into a search for ",,".
          fnAfterEdit: ({ record, field, value }: EditedCell) => record.set(field, addOuterCommas(String(value ?? ""))),
          // Changes only what the cell displays. The record keeps the ids, and null or undefined
          // is treated as a list without courses.
          fnRender: (value: unknown) => courseTitlesOf(courses, String(value ?? "")),
        };
  Object.assign(teachers, {
    // Merges the converters of both sets, such as the one from hours to minutes. For a key found
    // in both, the advanced one would win.
    GetSetOperByValueField: () => ({ ...basic.sendFunctions(), ...advanced.sendFunctions() }),
    // Rows and tree are built on each call. The mapping reaches just the top level of the tree,
    // which is enough because the courses field is not in a folder. Moving it into one would need
    // a recursive mapping.
    GetAdvQueryFieldCmbAndTreeData: () => ({
      ggmixCmbData: advanced.rows(),
      giTreeData: advanced.choiceTree().map(showCourseTitles),
    }),
  });
}
