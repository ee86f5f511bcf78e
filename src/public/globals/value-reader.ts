/*
 * Wraps a `CConfig` so that callers can give two names for one value. The read functions pass both
 * names to `readValue`, which picks one and calls the tree's method of the same kind. The pick
 * stays in the instance and affects later reads, so each tree needs its own reader.
 */
import type { CConfig } from "../../core/config.ts";

type ReadMethod = "ReadString" | "ReadQWord" | "ReadDWord" | "ReadBool" | "ReadDouble";

/** Reads stored forms. Old forms use older names for their values. The first found value decides which names are used. */
export class CWftValueReader {
  private readonly tree: CConfig;
  private valueNameFormat: "current" | "older" | null = null;

  constructor(tree: CConfig) {
    this.tree = tree;
  }

  /**
   * Also false while no value has been found, so false alone doesn't mean that the older names are
   * in use.
   */
  UsingNewFormat(): boolean {
    return this.valueNameFormat === "current";
  }

  /**
   * Until a name is found, a missing value gives "" even for numbers and booleans, and the next
   * call checks again. If only B exists, reading ("A", "B") settles on the older names; a later
   * ("C", "D") then reads D, even if C exists.
   */
  private readValue(how: ReadMethod, path: string, current = "", older = "") {
    if (!this.valueNameFormat) {
      if (this.tree.IsValueExist(path, current)) this.valueNameFormat = "current";
      else if (this.tree.IsValueExist(path, older)) this.valueNameFormat = "older";
      else return "";
    }
    return this.tree[how](path, this.valueNameFormat === "current" ? current : older);
  }

  ReadString = (current?: string, older?: string) => this.readValue("ReadString", "", current, older);
  ReadQWord = (current?: string, older?: string) => this.readValue("ReadQWord", "", current, older);
  ReadDWord = (current?: string, older?: string) => this.readValue("ReadDWord", "", current, older);
  ReadBool = (current?: string, older?: string) => this.readValue("ReadBool", "", current, older);
  ReadDouble = (current?: string, older?: string) => this.readValue("ReadDouble", "", current, older);
  /** Like `ReadString`, but reads from the subkey `path`. So do the other `ReadKey…` functions. */
  ReadKeyString = (path: string, current?: string, older?: string) =>
    this.readValue("ReadString", path, current, older);
  ReadKeyQWord = (path: string, current?: string, older?: string) => this.readValue("ReadQWord", path, current, older);
  ReadKeyDWord = (path: string, current?: string, older?: string) => this.readValue("ReadDWord", path, current, older);
  ReadKeyBool = (path: string, current?: string, older?: string) => this.readValue("ReadBool", path, current, older);
  ReadKeyDouble = (path: string, current?: string, older?: string) =>
    this.readValue("ReadDouble", path, current, older);
}
