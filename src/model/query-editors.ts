/** Input fields for the values of query conditions, in the form that third-party query editors expect. */
import { lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { treeFromPaths } from "../core/record-paths.ts";
import { jobPositionMgr } from "./job-positions.ts";
import type { PathRow } from "./named-table.ts";

export interface QueryEditor {
  // a third-party editor for one condition of a query
  m_cmbQueryOpEditor: { store: { loadData(rows: readonly unknown[]): void } };
}
export type ValueEditor = (operatorCode: number) => Record<string, unknown>; // returns the options of a value's editor
type ChoiceRows = readonly (readonly unknown[])[];

const belongsToOperatorCode = 8;

export const textEditor: ValueEditor = () => ({ m_stValueEditorType: "text" });
export const dateEditor: ValueEditor = () => ({ m_stValueEditorType: "datefield" });
export const dateTimeEditor: ValueEditor = () => ({ m_stValueEditorType: "datetimeeditor" });

/** @param suffix key of the text behind the number, such as "Hours" */
export const numberEditor =
  (suffix = ""): ValueEditor =>
  () => ({ m_stValueEditorType: "mixspinnerfield", m_iQueryEditorParams: { stSuffix: suffix && lpk(suffix) } });

export const choiceEditor =
  (rows: () => ChoiceRows, canType = false): ValueEditor =>
  () => ({ m_stValueEditorType: "combo", bDisableEdit: !canType, m_gValueEditorValue: rows() });

/** Offers a choice of titles. `key` is their key in the language pack, `values` contains the value for each title. */
export const titleChoiceEditor = (key: string, values: readonly unknown[]): ValueEditor =>
  choiceEditor(() => values.map((value, index) => [value, lpk(key, null, index)]));
export const yesOrNoEditor: ValueEditor = titleChoiceEditor("chi.query.value.bool", [true, false]);
/** Offers "Has" and "Has Not". */
export const hasOrNotEditor: ValueEditor = titleChoiceEditor("chi.query.value.has", [1, 0]);

interface ChoiceNode {
  stId: number | string;
  text: string;
  stSp: string;
  sorttext: string;
  leaf: boolean;
  children: ChoiceNode[];
}

function makeChoiceNodes(rows: readonly PathRow[]): ChoiceNode[] {
  const parentPaths = new Set(rows.map(([, , , , parentPath]) => parentPath));
  const rowsParentsFirst = [...rows].sort((a, b) => a[5].length - b[5].length);
  return treeFromPaths(
    rowsParentsFirst,
    (row) => row[5].split("\\"),
    (segments, row): ChoiceNode => {
      const lastSegment = segments.at(-1)!;
      const isLeaf = !parentPaths.has(segments.join("\\"));
      return {
        stId: row?.[0] ?? "",
        text: lastSegment,
        stSp: row?.[2] ?? "",
        sorttext: lastSegment,
        leaf: isLeaf,
        children: [],
      };
    },
  );
}

/** Offers a tree. With `leavesOnly`, nodes that have children can only be selected for the operator "Belong to". */
export const treeChoiceEditor =
  (rows: () => readonly PathRow[], leavesOnly = false): ValueEditor =>
  (operator) => ({
    m_stValueEditorType: "combotree",
    m_gComboTreeNode: makeChoiceNodes(rows()),
    m_gComboTreeData: rows(),
    stSortProperty: "sorttext",
    bSelectLeafOnly: leavesOnly && operator !== belongsToOperatorCode,
    bExpandShowLoadMask: true,
  });
export const departmentChoiceEditor = treeChoiceEditor(() => models().GetUserMgr().listDepartmentChoices());
export const siteChoiceEditor = treeChoiceEditor(() => models().getSiteAndPlaceMgr().listSiteChoices(), true);
export const cityChoiceEditor = treeChoiceEditor(() => models().getSiteAndPlaceMgr().listPlaceChoices(), true);

export const gridChoiceEditor =
  (rows: () => ChoiceRows, store: () => ChoiceRows, params: object): ValueEditor =>
  () => ({
    m_stValueEditorType: "combogrd",
    m_gGrdEditorValue: rows(),
    m_gStoreEditorValue: store(),
    m_iQueryEditorParams: { bHideTrigger: true, stValueField: "ID", ...params },
  });

const getUserMgr = () => models().GetUserMgr();
export const userChoiceEditor = gridChoiceEditor(
  () => getUserMgr().listDetailedUserRows(),
  () => getUserMgr().listUserChoices(),
  { stDisplayField: "Name", nTplWidth: 600 },
);

const getColumnTitle = (title: number) => lpk("hr_cmn.grid.job_match", null, title);
let createdGridCount = 0;
export const jobPositionChoiceEditor: ValueEditor = (operator) => {
  createdGridCount += 1;
  // the grid finds its widest column by element id, which must be unique on the page
  const stAutoExpandCol = `jobPositions${createdGridCount}autoExpandColumn`;
  return gridChoiceEditor(
    () => jobPositionMgr()?.GetJobPositionInfo() ?? [],
    () => jobPositionMgr()?.GetJobPositionInfoForCombo() ?? [],
    {
      gFields: ["ID", "Number", "Category", "Function", "Family", "Title", "Level", "_SP"],
      iNotSeaFields: { ID: "yes", Category: "yes", Function: "yes", Family: "yes", Level: "yes" },
      gCm: [
        { header: getColumnTitle(0), dataIndex: "Number", width: 200 },
        { header: getColumnTitle(1), dataIndex: "Title", width: 200, id: stAutoExpandCol },
      ],
      stAutoExpandCol,
      stDisplayField: "Title",
      nTplWidth: 540,
    },
  )(operator);
};
