import { lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { refreshWithRetry } from "../app/retry.ts";
import { addAliases } from "../core/aliases.ts";
import { CConfig } from "../core/config.ts";
import { dword } from "../core/record.ts";
import { once, shareWorkPerKey } from "../core/shared-work.ts";
import { withNumber } from "../core/text.ts";
import { GroupTable } from "./group-table.ts";
import { IdTable } from "./id-table.ts";
import { refreshAllLists } from "./missing-tables.ts";
import { trackNameLoad } from "./name-loads.ts";
import { NamedTable } from "./named-table.ts";
import { CPartUser, CUser, CUserTableRow } from "./records/company.ts";
import { idWithRights, type Operation } from "./service.ts";
import type { TableFillers } from "./tables-mgr.ts";

export interface UserSummary {
  nId: number;
  stName: string;
  stNumber: string;
  stAlias: string;
  nSite: number;
  stSitePath: string;
  stDepartment: string;
  stDptPath: string;
  stSp: string;
}

interface UserNameOptions {
  bWithAlias?: boolean;
  bIsUseAsyn?: boolean;
  fnCb?: (stName: string) => void;
}

const userIdColumn = idWithRights(dword("ID"));
const avatarColours = ["#b4532a", "#2f7d6b", "#4667a8", "#8a5a9e", "#9a6b1f", "#a8485f"];

/** Employees, branches and departments of the company. */
export class CUserMgr extends GroupTable {
  private readonly users = new IdTable(() => CPartUser);
  /** Users that were loaded one by one, because the list didn't contain them. Refreshing the list keeps them. */
  private readonly usersMissingInList = new Map<number, CPartUser>();
  private readonly userTypes = new NamedTable();
  private readonly userDetails = new IdTable(() => CUserTableRow);
  private advancedOptions = new CConfig();
  private lastLoadedUser = new CUser();

  readonly tableFillers: TableFillers = {
    User: (list) => this.refillUsers(list),
    Group: (list) => this.groups.refill(list),
    UserType: (list) => this.userTypes.refill(list),
  };
  refillUsers(list: CConfig): void {
    this.users.refill(list);
    for (const [id, user] of this.usersMissingInList) if (!this.users.get(id)) this.users.set(id, user);
  }

  // ---- names ----

  GetUserNameById(id: number, options: UserNameOptions = {}): string {
    const { bWithAlias, bIsUseAsyn, fnCb } = options;
    if (bIsUseAsyn) {
      void this.fetchName(id).then((name) => fnCb?.(name));
    }
    const user = this.users.get(id);
    if (!user) return "";
    return bWithAlias && user.stAlias ? `${user.stName} (${user.stAlias})` : user.stName;
  }

  /** Returns a user's name. Loads the user if the tables don't contain them. Returns "" if there is no such user. */
  async fetchName(id: number): Promise<string> {
    if (id !== 0 && !this.users.get(id)) await trackNameLoad(this.loadMissingUser(id));
    return this.GetUserNameById(id);
  }

  /** Loads a user's name by id, but each one only once. */
  private readonly loadMissingUser = shareWorkPerKey(once, (id: number) => {
    const loadUserWithRetry = refreshWithRetry(async (_, isRetry) => {
      const result = await this.requestUser(id, null, null, { bShowLoadMask: false });
      if (result.bOk && isRetry) void refreshAllLists();
      return result;
    });
    return loadUserWithRetry();
  });

  private readonly requestUser = this.defineRequest("POST User/GetMinInfo", dword("ID"), (response, id) => {
    this.addMissingUser(new CPartUser(id, response));
  });

  /** Give the user's record if you have it: after a transfer, the list of users still has the earlier department. */
  getManagerNameOf(userId: number, { stDepartment = this.users.get(userId)?.stDepartment ?? "" } = {}): string {
    return this.GetUserNameById(this.findManagerIdOfUser(userId, stDepartment));
  }

  getEmployeeTypeName(type: number): string {
    return this.userTypes.nameOf(type);
  }

  listEmployeeTypes(): [id: number, text: string][] {
    return this.userTypes.all.map((type) => [type.nId, type.stName]);
  }

  getPortraitId(id: number): string {
    const portraitId = this.users.get(id)?.iBasic.stPortrait ?? "";
    return portraitId === "0" ? "" : portraitId;
  }

  /** Returns what is shown instead of a portrait. */
  getInitialAndColour(id: number): { stBgColor: string; stNameFirstChar: string } {
    const [first = ""] = this.GetUserNameById(id);
    return { stBgColor: avatarColours[id % avatarColours.length]!, stNameFirstChar: first };
  }

  // ---- records that the tables hold ----

  GetUserEntityById(id: number): CPartUser | undefined {
    return this.users.get(id);
  }

  GetUserTblEntityById(id: number): CPartUser | undefined {
    return this.users.get(id);
  }

  /** Returns the summary of a user, who is found by id or by employee number. */
  GetMiniUser(id: number | null | "", number?: string): UserSummary | undefined {
    // don't search for an empty number, because some users have none
    const findUserByNumber = () => (number ? this.users.all.find((user) => user.stNumber === number) : undefined);
    const user = id ? this.users.get(id) : findUserByNumber();
    return user && this.makeUserSummary(user);
  }

  private makeUserSummary({ nId, stName, stNumber, stAlias, nSite, stDepartment, stSp }: CPartUser): UserSummary {
    const stSitePath = models().getSiteAndPlaceMgr().GetSitePathById(nSite);
    const stDptPath = this.GetGroupNameById(stDepartment);
    return { nId, stName, stNumber, stAlias, nSite, stSitePath, stDepartment, stDptPath, stSp };
  }

  addMissingUser(user: Partial<CPartUser> & { nId: number }): void {
    const newUser = Object.assign(new CPartUser(user.nId), user);
    this.usersMissingInList.set(user.nId, newUser);
    this.users.set(user.nId, newUser);
  }

  // ---- lists ----

  loadUserList = this.defineRequest("GET User/RetriveMinInfoList", undefined, (response) => this.refillUsers(response));

  /**
   * Returns rows of [id, id, name with number, alias, site, site path, department, department path, phrase, number].
   */
  listUserRows(_flag?: unknown, except?: number): (string | number)[][] {
    return [...this.iterateUserRows()].filter(([id]) => id !== except);
  }

  /** Yields the rows of `listUserRows` one by one, so that a search can stop early. */
  *iterateUserRows(): Generator<(string | number)[]> {
    for (const user of this.users) {
      const { nId, stName, stNumber, stAlias, nSite, stSitePath, stDepartment, stDptPath, stSp } =
        this.makeUserSummary(user);
      const nameWithNumber = withNumber(stName, stNumber);
      yield [nId, nId, nameWithNumber, stAlias, nSite, stSitePath, stDepartment, stDptPath, stSp, stNumber];
    }
  }

  loadUserDetails = this.defineRequest("GET User/RetriveList", undefined, (response) =>
    this.userDetails.refill(response),
  );

  listDetailedUserRows(): (string | number)[][] {
    return this.userDetails.all.flatMap((detail) => {
      const { nId, nType, nMgr, stExt, stTel, stMobile, stEMail } = detail;
      const user = this.users.get(nId);
      if (!user) return [];
      const { stName, stAlias, nSite, stDepartment, stBranch, nStatus, stSp, stNumber } = user;
      const department = this.GetGroupNameById(stDepartment);
      const placeNames = [
        department,
        models().getSiteAndPlaceMgr().getSiteOrPlaceName(nSite),
        this.GetGroupNameById(stBranch),
      ];
      const idsAndCodes = [nSite, stDepartment, stBranch, nType, nStatus];
      const contactDetails = [stExt, stTel, stMobile, stEMail];
      const departmentAndManager = [department, this.GetUserNameById(nMgr)];
      const typeAndStatus = [this.getEmployeeTypeName(nType), lpk("list.basic.user.status", null, nStatus)];
      const textCells = [stSp, ...contactDetails, ...departmentAndManager, ...placeNames, ...typeAndStatus, stNumber];
      return [[nId, nId, stName, stAlias, ...idsAndCodes, ...textCells]];
    });
  }

  listUserChoices({ nStatus }: { nStatus?: number } = {}): [id: number, name: string, sp: string][] {
    return this.users.all
      .filter((user) => nStatus === undefined || user.nStatus === nStatus)
      .map((user) => [user.nId, user.stName, `${user.stSp} ${user.stNumber}`]);
  }

  loadAdvancedOptions = this.defineRequest("GET User/GetAdvOpt", undefined, (response) => {
    this.advancedOptions = response;
  });

  getAdvancedOptions(): CConfig {
    return this.advancedOptions;
  }

  /** Returns the users whose name or search phrase contains the text, as rows. */
  GetUserDataForAutoCmp({ stFilterStr }: { stFilterStr: string }): (string | number)[][] {
    const searchText = stFilterStr.toLowerCase();
    return this.listUserRows().filter((row) => `${row[2]} ${row[8]}`.toLowerCase().includes(searchText));
  }

  // ---- the user that is open in a form ----

  loadUser = this.defineRequest("POST User/Get", userIdColumn, (response, id) => {
    this.lastLoadedUser = new CUser(id, response);
    return this.lastLoadedUser;
  });

  /** Returns the user that was loaded last. */
  GetCurUser(): CUser {
    return this.lastLoadedUser;
  }

  ExportCurrentUser(): CUser {
    return this.lastLoadedUser;
  }

  /** Loads a user into `iOutUser`. The current user record doesn't change. */
  loadUserWithoutSelecting: Operation<[{ nId: number; iOutUser?: CUser }], CUser> = (query, fnCb, scope) => {
    const getRecordToFill = () => query.iOutUser ?? new CUser();
    const requestUserRecord = this.defineLoadIntoMember(getRecordToFill, {
      call: "POST User/Get",
      idColumn: userIdColumn,
      id: "nId",
      target: "iOutUser",
    });
    return requestUserRecord(query, fnCb, scope, { bShowLoadMask: false });
  };
  GetMiniUserById(id: number): UserSummary | undefined {
    return this.GetMiniUser(id);
  }
}

addAliases(CUserMgr, {
  GetMgrName: "getManagerNameOf",
  GetUserTypeById: "getEmployeeTypeName",
  GetUserType: "listEmployeeTypes",
  GetUserPortraitById: "getPortraitId",
  GetUserNameWithBg: "getInitialAndColour",
  AddPartUserEntity: "addMissingUser",
  RetriveMinInfoList: "loadUserList",
  RetriveUserList: "loadUserDetails",
  GetMiniUserInfo: "listUserRows",
  GetUserInfo: "listDetailedUserRows",
  GetMobileSelectFieldUserInfo: "listUserChoices",
  GetUserAdvOpt: "loadAdvancedOptions",
  GetUserAdvOptInfo: "getAdvancedOptions",
  GetUserForTempUse: "loadUserWithoutSelecting",
  GetUserById: "loadUser",
});
