/** Editor for query values that are users, such as a talent's recommender: a table to choose from. */
import { lpk, models } from "#client";
import { gridEditor, type ValueEditor } from "#forms";

/** Names of the cells in the rows of `GetUserInfo`. */
const rowFields = [
  ...["FullId", "ID", "Name", "Alias", "Site", "Department", "Branch", "Type", "Status", "_SP"],
  ...["Ext", "Tel", "Mobile", "EMail", "_TER_DptPath", "_TER_MgrName"],
  ...["stDptName", "stSiteName", "stBranchName", "stUserType", "stUserStatus", "Number"],
];
const unsearchedFields = [
  ...["Site", "Department", "Branch", "Type", "Status", "_TER_DptPath", "_TER_MgrName", "Portrait"],
  ...["Last rehire day", "Last working day", "Desc", "Ext", "Tel", "EMail", "Mobile"],
  ...["Nationality", "Race", "Gender", "Birthday", "Birthplace", "Marital Status"],
];
const wideColumn = "idUserAdvSearchAutoExpandQuery";

const allUsers = () => models().GetUserMgr().GetUserInfo();

export const userTableEditor: ValueEditor = (operator) => {
  const header = (title: number) => lpk("grid.basic.user", null, title);
  const departmentOf = (id: string) => models().GetUserMgr().GetGroupNameById(id);
  const siteOf = (id: number) => models().GetSiteGeoMgr().GetCityNameById(id);
  const gCm = [
    { header: "UID", dataIndex: "ID", hidden: true, hideable: false },
    { header: header(0), dataIndex: "Number", hideable: false },
    { header: header(1), dataIndex: "Name" },
    { header: header(2), dataIndex: "Alias" },
    { header: header(3), dataIndex: "Department", renderer: departmentOf },
    { header: header(4), dataIndex: "Site", renderer: siteOf, id: wideColumn },
  ];
  const iNotSeaFields = Object.fromEntries(unsearchedFields.map((name) => [name, "yes"]));
  const params = {
    gFields: rowFields,
    iNotSeaFields,
    gCm,
    stDisplayField: "Name",
    stAutoExpandCol: wideColumn,
    nTplWidth: 540,
  };
  return gridEditor(allUsers, allUsers, params)(operator);
};
