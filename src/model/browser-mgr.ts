import { CConfig } from "../core/config.ts";
import { readColumns, type ValuesOf, writeColumns } from "../core/record.ts";
import { browserSettingsColumns } from "./records/settings.ts";
import { type Result, Service } from "./service.ts";

/** The user's settings for this client, stored on the server. */
export class CBrowserMgr extends Service {
  path = "/KVB/LCore/Settings";
  private settings: ValuesOf<typeof browserSettingsColumns> = readColumns(browserSettingsColumns, new CConfig());

  private readonly requestSettings = this.request("GET Get", undefined, (response) => {
    this.settings = readColumns(browserSettingsColumns, response);
  });

  GetBrowserCfg(fnCb?: ((bOk: boolean) => void) | null): Promise<Result> {
    // loads the user's settings
    return this.requestSettings(fnCb, this, { bShowLoadMask: false });
  }

  /** Wait for the result before reloading the page: the new page reads the settings from the server. */
  SetBrowserCfg(part: "STD" | "CUST"): Promise<Result> {
    const sendSettings = this.request("PUT Set", () => {
      const { iStd, cfgCust } = browserSettingsColumns;
      return writeColumns(part === "STD" ? { iStd } : { cfgCust }, new CConfig(), this.settings);
    });
    return sendSettings();
  }

  GetLocale(): string {
    return this.settings.iStd.stLocale;
  }
  SetLocale(locale: string): void {
    this.settings.iStd.stLocale = locale;
  }
  GetCustKey(): CConfig {
    // settings that the client adds
    return this.settings.cfgCust;
  }
  GetCustString(path: string, name: string): string {
    return this.settings.cfgCust.ReadString(path, name);
  }
  GetCustDWord(path: string, name: string): number {
    return this.settings.cfgCust.ReadDWord(path, name);
  }
  GetDefaultItemsPerPage(): number {
    return this.settings.iStd.nPageSize;
  }
  GetMaxAutoComplete(): number {
    return this.settings.iStd.nSuggestions;
  }
  IsIgnoreUncaughtException(): boolean {
    return this.settings.iStd.bIgnoreUncaught;
  }
  GetInfo(): CConfig {
    return this.settings.cfgInfo;
  }
}
