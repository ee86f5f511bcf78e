/*
 * Holds one copy of the user's settings in memory, from which the getters read without waiting.
 * Loading replaces that copy, setters change it only locally, and `saveUserSettings` sends one of
 * its two writable parts to the server.
 */
import { addAliases } from "../core/aliases.ts";
import { CConfig } from "../core/config.ts";
import { dword, readColumns, text, type ValuesOf, writeColumns } from "../core/record.ts";
import { browserSettingsColumns } from "./records/settings.ts";
import { type Result, Service } from "./service.ts";

/** The user's settings for this client, stored on the server. */
export class CBrowserMgr extends Service {
  apiPath = "/KVB/LCore/Settings";
  /**
   * Read from an empty configuration, so the getters work before anything is loaded.
   */
  private userSettings: ValuesOf<typeof browserSettingsColumns> = readColumns(browserSettingsColumns, new CConfig());

  private readonly requestUserSettings = this.defineRequest("GET Get", undefined, (response) => {
    // Replaces the whole object: unsaved changes are gone, and trees handed out earlier no longer
    // belong to it.
    this.userSettings = readColumns(browserSettingsColumns, response);
  });

  loadUserSettings(fnCb?: ((bOk: boolean) => void) | null): Promise<Result> {
    return this.requestUserSettings(fnCb, this, { bShowLoadMask: false });
  }

  /** Third-party code reloads the page at once, so the request continues. Our code waits for the result, to report a failure. */
  saveUserSettings(part: "STD" | "CUST"): Promise<Result> {
    // Defined anew for each call, because the columns to write depend on `part`. The other part
    // isn't sent, so its unsaved changes stay local.
    const saveSettingsPart = this.defineRequest("PUT Set", () => {
      const { iStd, cfgCust } = browserSettingsColumns;
      return writeColumns(part === "STD" ? { iStd } : { cfgCust }, new CConfig(), this.userSettings);
    });
    return saveSettingsPart(null, this, { keepalive: true });
  }

  GetLocale(): string {
    return this.userSettings.iStd.stLocale;
  }
  /**
   * Reaches the server only with `saveUserSettings("STD")`.
   */
  SetLocale(locale: string): void {
    this.userSettings.iStd.stLocale = locale;
  }
  /**
   * The live tree, not a copy: what callers write into it is sent by the next save of "CUST".
   */
  getClientSettings(): CConfig {
    return this.userSettings.cfgCust;
  }
  getClientSettingText(path: string, name: string): string {
    return text.readAt(this.userSettings.cfgCust, path, name);
  }
  getNumericClientSetting(path: string, name: string): number {
    return dword.readAt(this.userSettings.cfgCust, path, name);
  }
  GetDefaultItemsPerPage(): number {
    return this.userSettings.iStd.nPageSize;
  }
  getMaxSuggestionCount(): number {
    return this.userSettings.iStd.nSuggestions;
  }
  IsIgnoreUncaughtException(): boolean {
    return this.userSettings.iStd.bIgnoreUncaught;
  }
  /**
   * Neither part of a save includes this tree, so changes to it stay in the page.
   */
  getServerSettings(): CConfig {
    return this.userSettings.cfgInfo;
  }
}

addAliases(CBrowserMgr, {
  GetBrowserCfg: "loadUserSettings",
  GetCustKey: "getClientSettings",
  GetCustString: "getClientSettingText",
  GetCustDWord: "getNumericClientSetting",
  GetMaxAutoComplete: "getMaxSuggestionCount",
  GetInfo: "getServerSettings",
  SetBrowserCfg: "saveUserSettings",
});
