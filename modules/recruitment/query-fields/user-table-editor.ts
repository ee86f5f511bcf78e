/** Editor for query values that are users, such as a talent's recommender: a table to choose from. */
import { lpk, models } from "#client";
import { gridChoiceEditor, type ValueEditor } from "#forms";

/** Names of the cells in the rows of `listDetailedUserRows`. */
const cellNames = [
  ...["FullId", "ID", "Name", "Alias", "Site", "Department", "Branch", "Type", "Status", "_SP"],
  ...["Ext", "Tel", "Mobile", "EMail", "_TER_DptPath", "_TER_MgrName"],
  ...["stDptName", "stSiteName", "stBranchName", "stUserType", "stUserStatus", "Number"],
];
/**
 * Turned into a lookup by name below. It also names cells that are absent from `cellNames`, such
 * as "Portrait" and "Race".
 */
const unsearchedCellNames = [
  ...["Site", "Department", "Branch", "Type", "Status", "_TER_DptPath", "_TER_MgrName", "Portrait"],
  ...["Last rehire day", "Last working day", "Desc", "Ext", "Tel", "EMail", "Mobile"],
  ...["Nationality", "Race", "Gender", "Birthday", "Birthplace", "Marital Status"],
];
/**
 * Must be the same in the column's `id` and in `stAutoExpandCol`, which refers to the column by
 * it.
 */
const wideColumnId = "idUserAdvSearchAutoExpandQuery";

const listAllUsers = () => models().GetUserMgr().listDetailedUserRows();

/**
 * Columns, headers and options are made on each call, so `lpk` is not read at import.
 */
export const userChoiceEditor: ValueEditor = (operator) => {
  const headerOf = (title: number) => lpk("grid.basic.user", null, title);
  // Rows hold ids for department and site; this and the next function serve as renderers that turn
  // them into names for display.
  const departmentNameOf = (id: string) => models().GetUserMgr().GetGroupNameById(id);
  const siteNameOf = (id: number) => models().getSiteAndPlaceMgr().getSiteOrPlaceName(id);
  const gridColumns = [
    { header: "UID", dataIndex: "ID", hidden: true, hideable: false },
    { header: headerOf(0), dataIndex: "Number", hideable: false },
    { header: headerOf(1), dataIndex: "Name" },
    { header: headerOf(2), dataIndex: "Alias" },
    { header: headerOf(3), dataIndex: "Department", renderer: departmentNameOf },
    { header: headerOf(4), dataIndex: "Site", renderer: siteNameOf, id: wideColumnId },
  ];
  // Gives an object such as `{ Site: "yes", Department: "yes", … }`, keyed by cell name.
  const unsearchedCellFlags = Object.fromEntries(unsearchedCellNames.map((name) => [name, "yes"]));
  const gridOptions = {
    gFields: cellNames,
    iNotSeaFields: unsearchedCellFlags,
    gCm: gridColumns,
    stDisplayField: "Name",
    stAutoExpandCol: wideColumnId,
    nTplWidth: 540,
  };
  // `gridChoiceEditor` returns an editor function, which is applied to the operator at once.
  return gridChoiceEditor(listAllUsers, listAllUsers, gridOptions)(operator);
};
