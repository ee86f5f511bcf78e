export type LangPackTable = Record<string, unknown>;
type ListMember = "Title" | "Tip" | "Help" | "Data";

/** Texts of one language, by key. If a title is missing, the key itself is returned. */
export class CLangPack {
  readonly m_iLpk: LangPackTable;

  constructor(table: LangPackTable = {}) {
    this.m_iLpk = table;
  }

  GetTitle(key: string, index = 0): string {
    return this.item(key, "Title", index) ?? key;
  }

  _(key: string, index = 0): string {
    return this.GetTitle(key, index);
  }

  GetTip(key: string, index = 0): string {
    return this.item(key, "Tip", index) ?? "";
  }

  $(key: string, index = 0): string {
    return this.GetTip(key, index);
  }

  GetHelp(key: string, index = 0): string {
    return this.item(key, "Help", index) ?? "";
  }

  GetTag(key: string): string {
    const tag = this.entry(key)?.Tag;
    return typeof tag === "string" ? tag : "";
  }

  GetData(key: string, index = 0, bDecode = true): string {
    const data = this.item(key, "Data", index) ?? "";
    if (!bDecode) return data;
    const pairs = data.match(/[\s\S]{1,2}/g) ?? [];
    return pairs.map((pair) => String.fromCharCode(/^[\da-f]/i.test(pair) ? Number.parseInt(pair, 16) : 0)).join("");
  }

  Merge(otherTable: LangPackTable, bOverwrite = true): void {
    for (const [key, entry] of Object.entries(otherTable)) {
      if (key !== "_HEADER" && (bOverwrite || !Object.hasOwn(this.m_iLpk, key))) this.m_iLpk[key] = entry;
    }
  }

  GetJsonValue(): LangPackTable {
    return this.m_iLpk;
  }

  GetLpkName = (): string => this.header("Name");
  GetLpkEnglishName = (): string => this.header("AsciiName");
  GetLpkCanonicalNames = (): string => this.header("CanonicalName");
  // the language files have five spaces at the end of this name
  GetLpkCodePages = (): string => this.header("CodePage     ");
  GetLpkOriginEncode = (): string => this.header("OriginEncode");
  GetLpkReadDirection = (): string => this.header("ReadDirection");
  GetLpkAppName = (): string => this.header("AppName");

  private header(name: string): string {
    return String(this.entry("_HEADER")?.[name] ?? "");
  }

  private entry(key: string): Record<string, unknown> | undefined {
    const entry = Object.hasOwn(this.m_iLpk, key) ? this.m_iLpk[key] : undefined;
    return typeof entry === "object" && entry !== null ? (entry as Record<string, unknown>) : undefined;
  }

  private item(key: string, member: ListMember, index: number): string | undefined {
    const list = this.entry(key)?.[member];
    const item = Array.isArray(list) ? list[index] : undefined;
    return item === undefined || item === null ? undefined : String(item);
  }
}
