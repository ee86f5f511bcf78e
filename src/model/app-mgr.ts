/*
 * Loads the logged-in user once a session starts and answers questions about rights, windows and
 * modules from that record. `loadLoggedInUser` must succeed before the synchronous getters and
 * `applyUserRights` are called, because they all read the same stored record and throw without it.
 * The system title, the push token and the logout are requests of their own that don't need the
 * record.
 */
import { makeCacheBustingQuery, serverUrl } from "../app/address.ts";
import { GetLocale } from "../app/locale.ts";
import type { PushDevice } from "../app/phone.ts";
import { addAliases } from "../core/aliases.ts";
import { CKeywordTree } from "../core/keyword-tree.ts";
import { dword, readColumns, text, type ValuesOf } from "../core/record.ts";
import { send } from "../net/transport.ts";
import { loggedInUserColumns } from "./records/company.ts";
import { type Result, Service } from "./service.ts";

export interface InstalledModule {
  stBModName: string;
  stVer: string;
}

/** The logged-in user, their rights, and the installed business modules. */
export class CAppMgr extends Service {
  apiPath = "/KVB/LCore";
  private loadedUser: ValuesOf<typeof loggedInUserColumns> | null = null;

  private readonly requestLoggedInUser = this.defineRequest("GET Self/Get", undefined, (response) => {
    const receivedUser = readColumns(loggedInUserColumns, response);
    // an incomplete response counts as a failure, so that the page reports it instead of staying empty
    if (receivedUser.nId === 0) throw new Error("The server's response has no user id");
    // Stored only after the check, so a failed reload keeps the user that was loaded before.
    this.loadedUser = receivedUser;
  });

  loadLoggedInUser(fnCb?: (() => void) | null): Promise<Result> {
    return this.requestLoggedInUser(fnCb, this, { bShowLoadMask: false });
  }

  /**
   * Turns the rights at the root of the user's settings tree into a new keyword tree of numbers
   * and hands it to `SetPermInfo`. Loading the user doesn't do this by itself, so it has to be
   * called afterwards.
   */
  applyUserRights(): void {
    const rightsByName = new CKeywordTree<number>();
    const { cfgRights } = this.loggedInUser;
    cfgRights.forEachValue((_, name) => rightsByName.SetItem(name, cfgRights.ReadDWord("", name)));
    this.SetPermInfo(rightsByName);
  }

  GetLoginUserId(): number {
    return this.loggedInUser.nId;
  }

  /** Returns the number of the last event before the start. The long poll begins with the next one. */
  getLastEventNumberAtStart(): string {
    return this.loggedInUser.stLastEvent;
  }

  /** True if the user may open this window. */
  CanShowWin(key: string): boolean {
    return this.LoginUserIsSuperUser() || this.loggedInUser.gstWindows.includes(key);
  }

  /**
   * A superuser passes without a look at the list; for others the entity must be in it exactly as
   * written.
   */
  canReadRecordsOf(entity: string): boolean {
    return this.LoginUserIsSuperUser() || this.loggedInUser.gstReadable.includes(entity);
  }

  LoginUserIsSuperUser(): boolean {
    return this.loggedInUser.bSuper;
  }

  getUserRights(): CKeywordTree<number> {
    return this.userRights;
  }

  /**
   * Copies each entry, so callers can change what they get without touching the stored user.
   */
  getInstalledModules(): InstalledModule[] {
    return this.loggedInUser.gModules.map((module) => ({ ...module }));
  }

  /**
   * An empty string means that the module isn't installed.
   */
  getModuleVersion(name: string): string {
    return this.loggedInUser.gModules.find((module) => module.stBModName === name)?.stVer ?? "";
  }

  async GetSystemTitle(fnCb?: ((bOk: boolean, stTitle: string) => void) | null): Promise<Result<string>> {
    const titleResponse = await this.Ajax({
      stUrl: "/KVB/CLI/GetTitle",
      stMethod: "GET",
      bShowLoadMask: false,
      iHeader: { "X-Locale": GetLocale() },
    });
    const title = titleResponse.cfgResult.ReadString("", "Title");
    // Runs before the promise resolves, and after a failure too, so callbacks must look at `bOk`
    // before they use the title.
    fnCb?.(titleResponse.bOk, title);
    // A failure passes on the fields of the response, so the caller can still see what went wrong.
    return titleResponse.bOk ? { bOk: true, value: title } : { ...titleResponse, bOk: false };
  }

  private readonly requestPushTokenChange = this.defineRequest("PUT Self/SetPushToken", {
    nPlatform: dword("Platform"),
    stToken: text("Token"),
  });

  SendPlatformPushToken(device: PushDevice, fnCb?: (() => void) | null): Promise<Result> {
    return this.requestPushTokenChange({ ...device, bShowLoadMask: false }, fnCb);
  }

  /**
   * The server gets this request even if the page is closed. Wait for the result before deleting the session's cookie.
   */
  async Logout(): Promise<void> {
    const logoutUrl = serverUrl("/KVB/Auth/Logout") + makeCacheBustingQuery();
    await send({
      method: "POST",
      url: logoutUrl,
      headers: { "Content-Type": "text/ini", "X-Locale": GetLocale() },
      keepalive: true,
    });
  }

  private get loggedInUser(): ValuesOf<typeof loggedInUserColumns> {
    // Fails loudly, since an empty default would look like a user without rights.
    if (!this.loadedUser) throw new Error("loadLoggedInUser must succeed first");
    return this.loadedUser;
  }
}

// The keys are further names for the methods given as strings. Renaming a method above means
// changing its string here as well.
addAliases(CAppMgr, {
  GetSelfInfo: "loadLoggedInUser",
  InitVRInfo: "applyUserRights",
  EntityCanRead: "canReadRecordsOf",
  PermInfoPropForApp: "getUserRights",
  GetBModVerByName: "getModuleVersion",
  GetBModList: "getInstalledModules",
});
