export type LangPackTable = Record<string, unknown>;
type TextKind = "Title" | "Tip" | "Help" | "Data";

/** Texts of one language, by key. If a title is missing, the key itself is returned. */
export class CLangPack {
  readonly m_iLpk: LangPackTable;

  constructor(table: LangPackTable = {}) {
    this.m_iLpk = table;
  }

  GetTitle(key: string, index = 0): string {
    return this.readItem(key, "Title", index) ?? key;
  }

  _(key: string, index = 0): string {
    return this.GetTitle(key, index);
  }

  GetTip(key: string, index = 0): string {
    return this.readItem(key, "Tip", index) ?? "";
  }

  $(key: string, index = 0): string {
    return this.GetTip(key, index);
  }

  GetHelp(key: string, index = 0): string {
    return this.readItem(key, "Help", index) ?? "";
  }

  /** Returns additional data of a text. Only third-party code uses it. */
  GetTag(key: string): string {
    const tag = this.findEntry(key)?.Tag;
    return typeof tag === "string" ? tag : "";
  }

  /** Returns binary data, which the pack contains as hexadecimal text. */
  GetData(key: string, index = 0, bDecode = true): string {
    const hexText = this.readItem(key, "Data", index) ?? "";
    if (!bDecode) return hexText;
    const hexPairs = hexText.match(/[\s\S]{1,2}/g) ?? [];
    return hexPairs.map((pair) => String.fromCharCode(/^[\da-f]/i.test(pair) ? Number.parseInt(pair, 16) : 0)).join("");
  }

  Merge(otherTable: LangPackTable, bOverwrite = true): void {
    for (const [key, entry] of Object.entries(otherTable)) {
      if (key !== "_HEADER" && (bOverwrite || !Object.hasOwn(this.m_iLpk, key))) this.m_iLpk[key] = entry;
    }
  }

  getAllEntries(): LangPackTable {
    return this.m_iLpk;
  }

  GetLpkName = (): string => this.readHeaderValue("Name");
  GetLpkEnglishName = (): string => this.readHeaderValue("AsciiName");
  /** Returns a list such as ",en_US,en_GB,". */
  GetLpkCanonicalNames = (): string => this.readHeaderValue("CanonicalName");
  // the language files have five spaces at the end of this name
  GetLpkCodePages = (): string => this.readHeaderValue("CodePage     ");
  GetLpkOriginEncode = (): string => this.readHeaderValue("OriginEncode");
  GetLpkReadDirection = (): string => this.readHeaderValue("ReadDirection");
  GetLpkAppName = (): string => this.readHeaderValue("AppName");

  private readHeaderValue(name: string): string {
    return String(this.findEntry("_HEADER")?.[name] ?? "");
  }

  private findEntry(key: string): Record<string, unknown> | undefined {
    const textEntry = Object.hasOwn(this.m_iLpk, key) ? this.m_iLpk[key] : undefined;
    return typeof textEntry === "object" && textEntry !== null ? (textEntry as Record<string, unknown>) : undefined;
  }

  private readItem(key: string, member: TextKind, index: number): string | undefined {
    const list = this.findEntry(key)?.[member];
    const item = Array.isArray(list) ? list[index] : undefined;
    return item === undefined || item === null ? undefined : String(item);
  }
}
