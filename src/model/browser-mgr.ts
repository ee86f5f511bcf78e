import { CConfig } from "../core/config.ts";
import { type Fields, readColumns, writeColumns } from "../core/record.ts";
import { browserSettings } from "./records/settings.ts";
import { type Result, Service } from "./service.ts";

/** The user's settings for this client, stored on the server. */
export class CBrowserMgr extends Service {
  path = "/KVB/LCore/Settings";
  private own: Fields<typeof browserSettings> = readColumns(browserSettings, new CConfig());

  private readonly load = this.request("GET Get", undefined, (answer) => {
    this.own = readColumns(browserSettings, answer);
  });

  GetBrowserCfg(fnCb?: ((bOk: boolean) => void) | null): Promise<Result> {
    return this.load(fnCb, this, { bShowLoadMask: false });
  }

  /** Wait for the result before reloading the page: the new page reads the settings from the server. */
  SetBrowserCfg(part: "STD" | "CUST"): Promise<Result> {
    const save = this.request("PUT Set", () => {
      const { iStd, cfgCust } = browserSettings;
      return writeColumns(part === "STD" ? { iStd } : { cfgCust }, new CConfig(), this.own);
    });
    return save();
  }

  GetLocale(): string {
    return this.own.iStd.stLocale;
  }
  SetLocale(locale: string): void {
    this.own.iStd.stLocale = locale;
  }
  GetCustKey(): CConfig {
    return this.own.cfgCust;
  }
  GetCustString(path: string, name: string): string {
    return this.own.cfgCust.ReadString(path, name);
  }
  GetCustDWord(path: string, name: string): number {
    return this.own.cfgCust.ReadDWord(path, name);
  }
  GetDefaultItemsPerPage(): number {
    return this.own.iStd.nPageSize;
  }
  GetMaxAutoComplete(): number {
    return this.own.iStd.nSuggestions;
  }
  IsIgnoreUncaughtException(): boolean {
    return this.own.iStd.bIgnoreUncaught;
  }
  GetInfo(): CConfig {
    return this.own.cfgInfo;
  }
}
