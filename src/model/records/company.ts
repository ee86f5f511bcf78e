/** Columns of users, departments, sites and places. The practice server uses them, too. */
import type { CConfig } from "../../core/config.ts";
import { bool, defineRecord, dword, type Id, key, nested, rows, subtree, text, texts } from "../../core/record.ts";

/** Response of GET /KVB/LCore/Self/Get: the logged-in user and their rights. */
export const loggedInUserColumns = {
  nId: dword("ID"),
  bSuper: bool("Super"),
  cfgRights: subtree("Rights"),
  gstWindows: texts("Windows"),
  gstReadable: texts("Readable"),
  gModules: rows("Modules", { stBModName: text("Name"), stVer: text("Version") }, 2),
  stLastEvent: text("Last Event"),
};

/** Sender of messages that come from no user. */
export const noUserId = 4294967295;

/** Row of "User\\Content" in the response of GET /KVB/LCore/BatchRetriveList. */
export class CPartUser extends defineRecord({
  nId: { ...dword("ID"), sent: false, read: (_: CConfig, id: string) => Number(id) },
  stName: text("Name"),
  stAlias: text("Alias"),
  stNumber: text("Number"),
  stSp: text("_SP"),
  nSite: dword("Site"),
  stDepartment: text("Department"),
  stBranch: text("Branch"),
  nStatus: dword("Status"),
  iBasic: nested("Basic", { stPortrait: text("Portrait") }),
}) {}

/** Row in the response of GET /KVB/LCore/User/RetriveList. */
export class CUserTableRow extends defineRecord({
  nId: { ...dword("ID"), sent: false, read: (_: CConfig, id: string) => Number(id) },
  nType: dword("Type"),
  nMgr: dword("Manager"),
  stExt: text("Ext"),
  stTel: text("Tel"),
  stMobile: text("Mobile"),
  stEMail: text("EMail"),
}) {}

export class CPartGroup extends defineRecord({
  stId: key(),
  stName: text("Name"),
  stSp: text("_SP"),
  stParent: text("Parent"),
  nMgr: dword("Manager"),
  nCCenter: dword("Cost Center"),
}) {}

/** Sites, places, cost centres, roles and employee types. */
export class CNamed extends defineRecord({
  nId: { ...dword("ID"), sent: false, read: (_: CConfig, id: string) => Number(id) },
  stName: text("Name"),
  stSp: text("_SP"),
  nParent: dword("Parent"),
}) {}

const contactColumns = { stMobile: text("Mobile"), stTel: text("Tel"), stExt: text("Ext") };
const employmentColumns = { nType: dword("Type"), nStatus: dword("Status"), stLastrehireday: text("Last Rehire Day") };

/** Response of POST /KVB/LCore/User/Get. */
export class CUser extends defineRecord({
  stName: text("Name"),
  stNumber: text("Number"),
  stBranch: text("Branch"),
  stDepartment: text("Department"),
  nSite: dword("Site"),
  _nMgr: dword("_Manager"),
  iBasic: nested("Basic", {
    iContact: nested("Contact", contactColumns),
    iRecruitment: nested("Recruitment", employmentColumns),
  }),
  cfgExt: subtree("Ext."),
  cfgFendOpt: subtree("FendOpt"),
}) {
  declare nId: number;

  override Import(id: Id, tree: CConfig): void {
    super.Import(id, tree);
    this.nId = Number(id);
  }
}

/** Response of POST /KVB/LCore/Site/Get. */
export class CSite extends defineRecord({ stName: text("Name"), cfgExt: subtree("Ext.") }) {}
