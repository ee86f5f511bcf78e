import type { CConfig } from "../../core/config.ts";

type Read = "ReadString" | "ReadQWord" | "ReadDWord" | "ReadBool" | "ReadDouble";

/** Reads stored forms. Old forms use older names for their values. The first found value decides which names are used. */
export class CWftValueReader {
  private readonly tree: CConfig;
  private format: "current" | "older" | null = null;

  constructor(tree: CConfig) {
    this.tree = tree;
  }

  UsingNewFormat(): boolean {
    return this.format === "current";
  }

  private read(how: Read, path: string, current = "", older = "") {
    if (!this.format) {
      if (this.tree.IsValueExist(path, current)) this.format = "current";
      else if (this.tree.IsValueExist(path, older)) this.format = "older";
      else return "";
    }
    return this.tree[how](path, this.format === "current" ? current : older);
  }

  ReadString = (current?: string, older?: string) => this.read("ReadString", "", current, older);
  ReadQWord = (current?: string, older?: string) => this.read("ReadQWord", "", current, older);
  ReadDWord = (current?: string, older?: string) => this.read("ReadDWord", "", current, older);
  ReadBool = (current?: string, older?: string) => this.read("ReadBool", "", current, older);
  ReadDouble = (current?: string, older?: string) => this.read("ReadDouble", "", current, older);
  ReadKeyString = (path: string, current?: string, older?: string) => this.read("ReadString", path, current, older);
  ReadKeyQWord = (path: string, current?: string, older?: string) => this.read("ReadQWord", path, current, older);
  ReadKeyDWord = (path: string, current?: string, older?: string) => this.read("ReadDWord", path, current, older);
  ReadKeyBool = (path: string, current?: string, older?: string) => this.read("ReadBool", path, current, older);
  ReadKeyDouble = (path: string, current?: string, older?: string) => this.read("ReadDouble", path, current, older);
}
