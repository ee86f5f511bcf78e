import {
  binaryStringToHex,
  type ConfigValue,
  type Dictionary,
  hexToBinaryString,
  type KeyNode,
  makeDictionary,
  makeNode,
  type StoredValue,
  TYPE,
  toBool,
  toDouble,
  toDWord,
  toQWord,
  toTextList,
  typeNameOf,
} from "./config-node.ts";
import { fillFromCsv, fillFromIni, fillFromJson, toCsv, toIni, toJson } from "./config-text.ts";

export type { ConfigValue } from "./config-node.ts";

function namesOf(path: string): string[] {
  if (path === "") return [];
  if (!path.includes("\\")) return [path];
  const names = path.split("\\");
  return names.includes("") ? names.filter((name) => name !== "") : names;
}

function copyValue(record: StoredValue): StoredValue {
  const { eType, mixValue, stNameWithCase } = record;
  return { eType, mixValue: Array.isArray(mixValue) ? [...mixValue] : mixValue, stNameWithCase };
}

function copyNode(node: KeyNode, name = node.stNameWithCase): KeyNode {
  const copy = makeNode(name);
  for (const key in node.tblValues) copy.tblValues[key] = copyValue(node.tblValues[key]!);
  for (const key in node.tblSubkeys) copy.tblSubkeys[key] = copyNode(node.tblSubkeys[key]!);
  return copy;
}

function mergeNode(target: KeyNode, source: KeyNode, withSubkeys: boolean, overwrite: boolean): void {
  for (const key in source.tblValues) {
    if (overwrite || !(key in target.tblValues)) target.tblValues[key] = copyValue(source.tblValues[key]!);
  }
  if (!withSubkeys) return;
  for (const key in source.tblSubkeys) {
    const child = source.tblSubkeys[key]!;
    target.tblSubkeys[key] ??= makeNode(child.stNameWithCase);
    mergeNode(target.tblSubkeys[key], child, true, overwrite);
  }
}

/** A key of a config tree, with its values and subkeys. Requests, responses and records all consist of config trees. */
export class CConfig {
  static readonly TYPE_STRING = TYPE.STRING;
  static readonly TYPE_STRING_EXP = TYPE.STRING_EXP;
  static readonly TYPE_BLOB = TYPE.BLOB;
  static readonly TYPE_DWORD = TYPE.DWORD;
  static readonly TYPE_QWORD = TYPE.QWORD;
  static readonly TYPE_STRING_SET = TYPE.STRING_SET;
  static readonly TYPE_DOUBLE = TYPE.FLOAT;
  static readonly TYPE_BOOL = TYPE.BOOL;

  m_iKey: KeyNode;

  constructor(key: KeyNode = makeNode("")) {
    this.m_iKey = key;
  }

  Clear(): void {
    this.ClearValues();
    this.ClearSubkeys();
  }

  ClearValues(): void {
    this.m_iKey.tblValues = makeDictionary();
  }

  ClearSubkeys(): void {
    this.m_iKey.tblSubkeys = makeDictionary();
  }

  IsSubkeyExist(path: string): boolean {
    return this.find(path) !== undefined;
  }

  CreateSubkey(path: string): void {
    this.gain(path);
  }

  GainSubkey(path: string): CConfig {
    return this.handleOf(this.gain(path));
  }

  ObtainSubkey(path: string): CConfig {
    const node = this.find(path);
    if (node) return this.handleOf(node);
    const names = namesOf(path.toLowerCase());
    const missing = names.find((_, index) => !this.find(names.slice(0, index + 1).join("\\")));
    throw new Error(
      `TOLM.CConfig.GainSubkey - can not find specified subkey\n  next subkey = ${missing}\n  full path   = ${path}`,
    );
  }

  ObtainSubkeyIfExist(path: string): CConfig {
    return this.handleOf(this.find(path));
  }

  RemoveSubkey(path: string): void {
    this.detach(path);
  }

  DetachSubkey(path: string): CConfig {
    return new CConfig(this.detach(path));
  }

  EnumSubkey<A = undefined>(run: (tree: CConfig, name: string, arg: A) => void, arg?: A): void {
    const { tblSubkeys } = this.m_iKey;
    for (const key in tblSubkeys) run(this, tblSubkeys[key]!.stNameWithCase, arg as A);
  }

  GetAllSubkeys(bRecursive = true): string[] {
    const paths: string[] = [];
    const walk = (node: KeyNode, prefix: string) => {
      for (const key in node.tblSubkeys) {
        const child = node.tblSubkeys[key]!;
        paths.push(prefix + child.stNameWithCase);
        if (bRecursive) walk(child, `${prefix}${child.stNameWithCase}\\`);
      }
    };
    walk(this.m_iKey, "");
    return paths;
  }

  HasSubkey(): boolean {
    for (const _ in this.m_iKey.tblSubkeys) return true;
    return false;
  }

  IsEmpty(): boolean {
    return !this.HasValue() && !this.HasSubkey();
  }

  Equals(other: unknown): boolean {
    return other instanceof CConfig && other.m_iKey === this.m_iKey;
  }

  IsValueExist(path: string, name: string): boolean {
    return this.record(path, name) !== undefined;
  }

  GetValueType(path: string, name: string): number {
    if (!this.find(path)) {
      throw new Error(`TOLM.CConfig.GetValueType - subkey does not exist\n  subkey path = ${path}`);
    }
    const record = this.record(path, name);
    if (!record) throw new Error(`TOLM.CConfig.GetValueType - value does not exist\n  value name = ${name}`);
    return record.eType;
  }

  ReadString(path: string, name: string, defaultValue?: string): string {
    const record = this.record(path, name);
    if (record?.eType === TYPE.STRING_EXP) return record.mixValue as string;
    return this.typed<string>("ReadString", TYPE.STRING, path, name, record) ?? (defaultValue || "");
  }

  ReadBlob(path: string, name: string, defaultValue?: string): string {
    return this.typed<string>("ReadBlob", TYPE.BLOB, path, name) ?? (defaultValue || "");
  }

  ReadDWord(path: string, name: string, defaultValue?: number): number {
    return this.typed<number>("ReadDWord", TYPE.DWORD, path, name) ?? (defaultValue || 0);
  }

  ReadQWord(path: string, name: string, defaultValue?: string | number): string {
    return this.typed<string>("ReadQWord", TYPE.QWORD, path, name) ?? String(defaultValue || "0");
  }

  ReadVStr(path: string, name: string, defaultValue?: string[]): string[] {
    return this.typed<string[]>("ReadVStr", TYPE.STRING_SET, path, name) ?? (defaultValue || []);
  }

  ReadDouble(path: string, name: string, defaultValue?: number): number {
    return this.typed<number>("ReadDouble", TYPE.FLOAT, path, name) ?? (defaultValue || 0);
  }

  ReadBool(path: string, name: string, defaultValue?: boolean): boolean {
    return this.typed<boolean>("ReadBool", TYPE.BOOL, path, name) ?? (defaultValue || false);
  }

  /** Returns a value of any type, or undefined if it is missing. */
  ReadRawValue(path: string, name: string): ConfigValue | undefined {
    return this.record(path, name)?.mixValue;
  }

  WriteString(path: string, name: string, value: unknown, bExp = false): void {
    this.store(path, name, bExp ? TYPE.STRING_EXP : TYPE.STRING, String(value ?? ""));
  }

  WriteBlob(path: string, name: string, bytes: string): void {
    this.store(path, name, TYPE.BLOB, bytes);
  }

  WriteDWord(path: string, name: string, value: unknown): void {
    this.store(path, name, TYPE.DWORD, toDWord(value));
  }

  WriteQWord(path: string, name: string, value: unknown): void {
    this.store(path, name, TYPE.QWORD, toQWord(value));
  }

  WriteVStr(path: string, name: string, value: unknown): void {
    this.store(path, name, TYPE.STRING_SET, toTextList(value));
  }

  WriteDouble(path: string, name: string, value: unknown): void {
    this.store(path, name, TYPE.FLOAT, toDouble(value));
  }

  WriteBool(path: string, name: string, value: unknown): void {
    this.store(path, name, TYPE.BOOL, toBool(value));
  }

  RemoveValue(path: string, name: string): void {
    const node = this.find(path);
    if (node) delete node.tblValues[name.toLowerCase()];
  }

  EnumValue<A = undefined>(run: (tree: CConfig, name: string, arg: A) => void, arg?: A): void {
    const { tblValues } = this.m_iKey;
    for (const key in tblValues) run(this, tblValues[key]!.stNameWithCase, arg as A);
  }

  GetAllValues(bRecursive = true): { stKey: string; stValue: string }[] {
    const values: { stKey: string; stValue: string }[] = [];
    const walk = (node: KeyNode, stKey: string) => {
      for (const key in node.tblValues) values.push({ stKey, stValue: node.tblValues[key]!.stNameWithCase });
      if (!bRecursive) return;
      for (const key in node.tblSubkeys) {
        const child = node.tblSubkeys[key]!;
        walk(child, `${stKey}${child.stNameWithCase}\\`);
      }
    };
    walk(this.m_iKey, "");
    return values;
  }

  HasValue(): boolean {
    for (const _ in this.m_iKey.tblValues) return true;
    return false;
  }

  Export(path = "", bWithSubkeys = true): CConfig {
    const source = this.gain(path);
    const copy = makeNode("");
    mergeNode(copy, source, bWithSubkeys, true);
    return new CConfig(copy);
  }

  Import(path: string, src: CConfig, bWithSubkeys = true, bOverwrite = true): void {
    // copy first: source and target may be parts of the same tree, which would grow while it is read
    const source = copyNode(src.m_iKey);
    mergeNode(this.gain(path), source, bWithSubkeys, bOverwrite);
  }

  Replace(path: string, src: CConfig, bWithSubkeys = true): void {
    const node = this.gain(path);
    const copy = copyNode(src.m_iKey);
    node.tblValues = copy.tblValues;
    if (bWithSubkeys) node.tblSubkeys = copy.tblSubkeys;
  }

  /** Inserts `src` without copying it: both trees then share their values and subkeys. */
  Insert(path: string, src: CConfig): void {
    const node = this.gain(path);
    node.tblValues = src.m_iKey.tblValues;
    node.tblSubkeys = src.m_iKey.tblSubkeys;
  }

  CheckCircularReferernce(): void {
    const ownSubkeys = this.m_iKey.tblSubkeys;
    const seen = new Set<Dictionary<KeyNode>>();
    const walk = (subkeys: Dictionary<KeyNode>) => {
      seen.add(subkeys);
      for (const key in subkeys) {
        const child = subkeys[key]!;
        if (child.tblSubkeys === ownSubkeys) {
          throw new Error(
            `TOLM.CConfig.CheckCircularReferernce - circular reference detected\n  subkey = ${child.stNameWithCase}`,
          );
        }
        if (!seen.has(child.tblSubkeys)) walk(child.tblSubkeys);
      }
    };
    walk(ownSubkeys);
  }

  OpenIni(text: string): boolean {
    return fillFromIni(this, text);
  }

  SaveIni(): string {
    return toIni(this.m_iKey);
  }

  OpenJson(text: string): boolean {
    return fillFromJson(this, text);
  }

  SaveJson(separator = ""): string {
    return toJson(this.m_iKey, separator);
  }

  OpenCsv(text: string): boolean {
    return fillFromCsv(this, text);
  }

  SaveCsv(): string {
    return toCsv(this.m_iKey);
  }

  static TypeToStr = typeNameOf;
  static HexToBlob = hexToBinaryString;
  static BlobToHex = binaryStringToHex;

  static DWordToSigned(value: number): number {
    return value < 2147483648 ? value : value - 4294967296;
  }

  static QWordToSigned(value: string | number): number {
    if (typeof value === "number") return value >= 2 ** 63 ? value - 2 ** 64 : value;
    const digits = /^\s*([+-]?)(0x[\da-f]+|\d+)/i.exec(value);
    if (!digits) return 0;
    const size = BigInt(digits[2]!);
    const signed = digits[1] === "-" ? -size : size;
    return Number(signed >= 2n ** 63n ? signed - 2n ** 64n : signed);
  }

  private handleOf(node?: KeyNode): CConfig {
    return node === this.m_iKey ? this : new CConfig(node);
  }

  private find(path: string): KeyNode | undefined {
    let node: KeyNode | undefined = this.m_iKey;
    for (const name of namesOf(path)) {
      node = node.tblSubkeys[name.toLowerCase()];
      if (!node) return undefined;
    }
    return node;
  }

  private gain(path: string): KeyNode {
    let node = this.m_iKey;
    for (const name of namesOf(path)) {
      const lowerCaseName = name.toLowerCase();
      node = node.tblSubkeys[lowerCaseName] ??= makeNode(name);
    }
    return node;
  }

  private detach(path: string): KeyNode | undefined {
    const names = namesOf(path.toLowerCase());
    const last = names.pop() ?? "";
    const siblings = this.find(names.join("\\"))?.tblSubkeys ?? makeDictionary();
    const node = siblings[last];
    delete siblings[last];
    return node;
  }

  private record(path: string, name: string): StoredValue | undefined {
    return this.find(path)?.tblValues[name.toLowerCase()];
  }

  private store(path: string, name: string, eType: number, mixValue: ConfigValue): void {
    this.gain(path).tblValues[name.toLowerCase()] = { eType, mixValue, stNameWithCase: name };
  }

  private typed<T extends ConfigValue>(
    operation: string,
    eType: number,
    path: string,
    name: string,
    record = this.record(path, name),
  ): T | undefined {
    if (!record) return undefined;
    if (record.eType === eType) return record.mixValue as T;
    throw new Error(
      `TOLM.CConfig.${operation} - invalid type\n  subkey path = ${path}\n  value name  = ${name}\n  value type  = ${typeNameOf(record.eType)}`,
    );
  }
}
