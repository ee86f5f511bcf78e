/** Fields of the advanced query for teachers. */
import { lpk } from "#client";
import {
  choiceEditor,
  dateEditor,
  dateTimeEditor,
  departmentEditor,
  gridEditor,
  hasOrNot,
  numberEditor,
  offerQueryFields,
  type QueryNode,
  queryFields,
  siteEditor,
  titlesEditor,
  type ValueEditor,
} from "#forms";
import type { CCourseMgr } from "../courses.ts";
import type { CTrnModelMgr } from "../model-mgr.ts";
import { hoursToMinutes } from "./hours-to-minutes.ts";

const hours = { operators: "comparison", editor: numberEditor("Hours"), send: hoursToMinutes } as const;
const equality = { operators: "equality" } as const;
const equalOnly = () => [[lpk("chi.query.op", null, 0), 0]] as const;

const coursesId = "Ext~~~~Courses";

/** Puts commas around a list of ids: the server searches for ",3,", so that 3 doesn't match 13. */
export const withOuterCommas = (ids: string): string =>
  ids && `${ids.startsWith(",") ? "" : ","}${ids}${ids.endsWith(",") ? "" : ","}`;

/** Returns the titles of the listed courses. Unknown ids are left out. */
export const titlesOf = (courses: CCourseMgr, ids: string): string =>
  ids
    .split(",")
    .filter((id) => courses.GetEntityById(id))
    .map((id) => courses.GetNameById(id))
    .join(", ");

interface EditedCell {
  record: { set(name: string, value: unknown): void };
  field: string;
  value: unknown;
}

function courseGrid(courses: CCourseMgr): ValueEditor {
  const list = () => courses.GetListInfo();
  const columns = ["Category", "Number", "Title", "Level", "Hours", "PrerequisitesDisValue", "_Participants"];
  return (operator) =>
    gridEditor(list, list, {
      stCmpType: "combogrid",
      nTplWidth: 430,
      gFields: [
        ...["ID", "Number", "Category", "Title", "Level", "Hours"],
        ...["Prerequisites", "_Participants", "_SP", "PrerequisitesDisValue"],
      ],
      iNotSeaFields: { ID: "yes" },
      gCm: columns.map((dataIndex, index) => ({ header: lpk("hr_trn.set.cm.grid", null, index), dataIndex })),
      stDisplayField: "Title",
    })(operator);
}

const courseTree =
  (courses: CCourseMgr): ValueEditor =>
  () => ({
    m_stValueEditorType: "combotree",
    m_gComboTreeNode: courses.GetTreeData(),
    m_gComboTreeData: [[]],
  });

function listFields(managers: CTrnModelMgr) {
  const institutions = () => managers.GetTrnOrgMgr().GetCmbInfo({ bAddAny: true });
  return queryFields("hr_trn.qtch.basic.fields", [
    { id: 0, title: 0, ...equality },
    { id: 3, title: 1 },
    { id: 4, title: 2 },
    { id: 6, title: 3, operators: "comparison", editor: numberEditor() },
    { id: 5, title: 4, ...hours },
    { id: 7, title: 5, operators: "equality", editor: choiceEditor(institutions, true) },
    { id: 9, title: 6, operators: "equality", editor: siteEditor },
    { id: 8, title: 7, operators: "membership", editor: departmentEditor },
    { id: 2, title: 8, operators: "comparison", editor: dateTimeEditor },
  ]);
}

const recordFields = (courses: CCourseMgr) =>
  queryFields("", [
    { id: "Ext~~~~UID", title: "UID", operators: equalOnly },
    { id: "Ext~~~~Portrait", title: "usr.field.100800", operators: equalOnly, editor: hasOrNot },
    { id: coursesId, title: "hr_trn.qtch.adv.course", editor: courseTree(courses) },
    { id: "Ext~~~~Rank", title: "hr_trn.qtch.adv.rank" },
    {
      id: "Ext~~~~Gender",
      title: "usr.field.200300",
      operators: "equality",
      editor: titlesEditor("list.basic.user.gender", [0, 1, 2]),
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
          editor: courseGrid(courses),
        },
        { id: "Date", title: "hr_trn.qtch.adv.les.date", operators: "comparison", editor: dateEditor },
        { id: "Hours", title: "hr_trn.qtch.adv.les.hours", ...hours },
        { id: "Score", title: "hr_trn.qtch.adv.les.score", operators: "comparison", editor: numberEditor() },
        { id: "LessonID", title: "hr_trn.qtch.adv.les.lession_id", ...equality },
      ],
    },
  ]);

export function offerTeacherFields(managers: CTrnModelMgr): void {
  const [courses, teachers] = [managers.GetCourseMgr(), managers.GetTeacherMgr()];
  const [basic, advanced] = [listFields(managers), recordFields(courses)];
  offerQueryFields(teachers, basic, advanced);

  /** The value of the field "courses" is a list of ids, but the editor shows titles. */
  const withTitles = (node: QueryNode) =>
    node.stId !== coursesId
      ? node
      : {
          ...node,
          fnAfterEdit: ({ record, field, value }: EditedCell) =>
            record.set(field, withOuterCommas(String(value ?? ""))),
          fnRender: (value: unknown) => titlesOf(courses, String(value ?? "")),
        };
  Object.assign(teachers, {
    GetSetOperByValueField: () => ({ ...basic.sending(), ...advanced.sending() }),
    GetAdvQueryFieldCmbAndTreeData: () => ({
      ggmixCmbData: advanced.rows(),
      giTreeData: advanced.choiceTree().map(withTitles),
    }),
  });
}
