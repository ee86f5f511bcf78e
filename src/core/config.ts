/*
 * Stores typed values in a tree of named keys and gives access to them by path. A path lists key
 * names separated by backslashes; an empty path means the key itself. Names are looked up in lower
 * case, while nodes and values also keep a spelling with case. Typed reads go through findValue
 * and check the stored type; writes go through storeValue, which creates missing keys. Several
 * CConfig objects may stand for the same node or share its tables, so a change made through one
 * can show in others.
 */
import { addAliases } from "./aliases.ts";
import {
  binaryStringToHex,
  type ConfigValue,
  type Dictionary,
  hexToBinaryString,
  type KeyNode,
  makeDictionary,
  makeNode,
  type StoredValue,
  toBool,
  toDouble,
  toDWord,
  toQWordText,
  toTextList,
  typeNameOf,
  valueTypeCodes,
} from "./config-node.ts";
import { fillFromCsv, fillFromIni, fillFromJson, toCsv, toIni, toJson } from "./config-text.ts";

export type { ConfigValue } from "./config-node.ts";

/** Formulas also use ids, which are numbers, as names. */
type Name = string | number;

/**
 * Empty names are dropped, so "\A\\B\" gives A and B, and a path may start or end with a
 * backslash.
 */
function keyNamesOf(path: Name): string[] {
  if (path === "") return [];
  const pathText = path.toString();
  if (!pathText.includes("\\")) return [pathText];
  const names = pathText.split("\\");
  return names.includes("") ? names.filter((name) => name !== "") : names;
}

/**
 * A list gets an array of its own; otherwise an edit of the copied list would also change the tree
 * it came from.
 */
function copyValue(value: StoredValue): StoredValue {
  const { eType, mixValue, stNameWithCase } = value;
  return { eType, mixValue: Array.isArray(mixValue) ? [...mixValue] : mixValue, stNameWithCase };
}

/**
 * Copies the whole subtree by calling itself, so the tree must not contain itself, or the
 * recursion would not end.
 */
function copyNode(node: KeyNode, name = node.stNameWithCase): KeyNode {
  const nodeCopy = makeNode(name);
  for (const key in node.tblValues) nodeCopy.tblValues[key] = copyValue(node.tblValues[key]!);
  for (const key in node.tblSubkeys) nodeCopy.tblSubkeys[key] = copyNode(node.tblSubkeys[key]!);
  return nodeCopy;
}

/**
 * Adds copies of the source's values and subkeys; what only the target has stays. With target a=1
 * and source a=2, b=3, the result is a=2, b=3 if `overwrite` is set, and a=1, b=3 if not.
 */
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
  static readonly TYPE_STRING = valueTypeCodes.STRING;
  static readonly TYPE_STRING_EXP = valueTypeCodes.STRING_EXP; // a text that contains an expression
  static readonly TYPE_BLOB = valueTypeCodes.BLOB;
  static readonly TYPE_DWORD = valueTypeCodes.DWORD;
  static readonly TYPE_QWORD = valueTypeCodes.QWORD;
  static readonly TYPE_STRING_SET = valueTypeCodes.STRING_SET;
  static readonly TYPE_DOUBLE = valueTypeCodes.FLOAT;
  static readonly TYPE_BOOL = valueTypeCodes.BOOL;

  rootNode: KeyNode;

  /**
   * Wraps the given node without copying it. Undefined brings in the default, an unnamed empty
   * node; getSubkeyOrEmpty and DetachSubkey rely on that for missing paths.
   */
  constructor(key: KeyNode = makeNode("")) {
    this.rootNode = key;
  }

  Clear(): void {
    this.ClearValues();
    this.ClearSubkeys();
  }

  ClearValues(): void {
    this.rootNode.tblValues = makeDictionary();
  }

  ClearSubkeys(): void {
    this.rootNode.tblSubkeys = makeDictionary();
  }

  IsSubkeyExist(path: string): boolean {
    return this.findNode(path) !== undefined;
  }

  CreateSubkey(path: string): void {
    this.findOrCreateNode(path);
  }

  /** Returns a subkey, and creates it if it is missing. */
  GainSubkey(path: string): CConfig {
    return this.treeOf(this.findOrCreateNode(path));
  }

  /** Returns a subkey. Throws an error if it is missing. */
  ObtainSubkey(path: string): CConfig {
    const node = this.findNode(path);
    if (node) return this.treeOf(node);
    const names = keyNamesOf(path.toLowerCase());
    // Tests ever longer parts of the path to name the first gap. If only A exists, "A\B\C" is
    // tested as "a", then "a\b", and the message reports "b".
    const missingName = names.find((_, index) => !this.findNode(names.slice(0, index + 1).join("\\")));
    throw new Error(
      `TOLM.CConfig.GainSubkey - can not find specified subkey\n  next subkey = ${missingName}\n  full path   = ${path}`,
    );
  }

  /**
   * A missing path gives a new empty tree that isn't attached here: writes to it don't reach this
   * tree.
   */
  getSubkeyOrEmpty(path: string): CConfig {
    return this.treeOf(this.findNode(path));
  }

  RemoveSubkey(path: string): void {
    this.removeNode(path);
  }

  /**
   * The removed node keeps its values and subkeys and becomes the root of the returned tree.
   */
  DetachSubkey(path: string): CConfig {
    return new CConfig(this.removeNode(path));
  }

  /** Calls `run` for each subkey. */
  EnumSubkey<A = undefined>(run: (parent: CConfig, subkeyName: string, arg: A) => void, arg?: A): void {
    const { tblSubkeys } = this.rootNode;
    for (const key in tblSubkeys) run(this, tblSubkeys[key]!.stNameWithCase, arg as A);
  }

  listSubkeyNames(bRecursive = true): string[] {
    const paths: string[] = [];
    const addPaths = (node: KeyNode, prefix: string) => {
      for (const key in node.tblSubkeys) {
        const child = node.tblSubkeys[key]!;
        paths.push(prefix + child.stNameWithCase);
        if (bRecursive) addPaths(child, `${prefix}${child.stNameWithCase}\\`);
      }
    };
    addPaths(this.rootNode, "");
    return paths;
  }

  HasSubkey(): boolean {
    for (const _ in this.rootNode.tblSubkeys) return true;
    return false;
  }

  IsEmpty(): boolean {
    return !this.HasValue() && !this.HasSubkey();
  }

  /** True if both are the same key of the same tree. Keys with equal values aren't equal. */
  Equals(other: unknown): boolean {
    return other instanceof CConfig && other.rootNode === this.rootNode;
  }

  IsValueExist(path: string, name: string): boolean {
    return this.findValue(path, name) !== undefined;
  }

  GetValueType(path: string, name: string): number {
    if (!this.findNode(path)) {
      throw new Error(`TOLM.CConfig.GetValueType - subkey does not exist\n  subkey path = ${path}`);
    }
    const value = this.findValue(path, name);
    if (!value) throw new Error(`TOLM.CConfig.GetValueType - value does not exist\n  value name = ${name}`);
    return value.eType;
  }

  ReadString(path: string, name: string, defaultValue?: string): string {
    const value = this.findValue(path, name);
    // An expression is returned as its text, unevaluated; without this case the check for STRING
    // below would throw.
    if (value?.eType === valueTypeCodes.STRING_EXP) return value.mixValue as string;
    return this.readValueOfType<string>("ReadString", valueTypeCodes.STRING, path, name, value) ?? (defaultValue || "");
  }

  /** Returns a string with one byte per character. */
  ReadBlob(path: string, name: string, defaultValue?: string): string {
    return this.readValueOfType<string>("ReadBlob", valueTypeCodes.BLOB, path, name) ?? (defaultValue || "");
  }

  ReadDWord(path: string, name: string, defaultValue?: number): number {
    // `??` lets a stored 0 through, so the default applies only to a missing value.
    return this.readValueOfType<number>("ReadDWord", valueTypeCodes.DWORD, path, name) ?? (defaultValue || 0);
  }

  /**
   * The number stays a text because a double holds all integers exactly only up to 2^53, while a
   * QWORD can have 64 bits. A default of 0 or "" becomes "0".
   */
  ReadQWord(path: string, name: string, defaultValue?: string | number): string {
    return this.readValueOfType<string>("ReadQWord", valueTypeCodes.QWORD, path, name) ?? String(defaultValue || "0");
  }

  /** Returns a list of texts. */
  ReadVStr(path: string, name: string, defaultValue?: string[]): string[] {
    // Hands out the stored array itself, so a caller that changes it changes the tree.
    return this.readValueOfType<string[]>("ReadVStr", valueTypeCodes.STRING_SET, path, name) ?? (defaultValue || []);
  }

  ReadDouble(path: string, name: string, defaultValue?: number): number {
    return this.readValueOfType<number>("ReadDouble", valueTypeCodes.FLOAT, path, name) ?? (defaultValue || 0);
  }

  ReadBool(path: string, name: string, defaultValue?: boolean): boolean {
    return this.readValueOfType<boolean>("ReadBool", valueTypeCodes.BOOL, path, name) ?? (defaultValue || false);
  }

  /** Returns a value of any type, or undefined if it is missing. */
  ReadRawValue(path: string, name: string): ConfigValue | undefined {
    return this.findValue(path, name)?.mixValue;
  }

  WriteString(path: string, name: string, value: unknown, bExp = false): void {
    this.storeValue(path, name, bExp ? valueTypeCodes.STRING_EXP : valueTypeCodes.STRING, String(value ?? ""));
  }

  WriteBlob(path: string, name: string, bytes: string): void {
    this.storeValue(path, name, valueTypeCodes.BLOB, bytes);
  }

  WriteDWord(path: string, name: string, value: unknown): void {
    this.storeValue(path, name, valueTypeCodes.DWORD, toDWord(value));
  }

  WriteQWord(path: string, name: string, value: unknown): void {
    this.storeValue(path, name, valueTypeCodes.QWORD, toQWordText(value));
  }

  /** Writes a list of texts. */
  WriteVStr(path: string, name: string, value: unknown): void {
    this.storeValue(path, name, valueTypeCodes.STRING_SET, toTextList(value));
  }

  WriteDouble(path: string, name: string, value: unknown): void {
    this.storeValue(path, name, valueTypeCodes.FLOAT, toDouble(value));
  }

  WriteBool(path: string, name: string, value: unknown): void {
    this.storeValue(path, name, valueTypeCodes.BOOL, toBool(value));
  }

  RemoveValue(path: string, name: string): void {
    const node = this.findNode(path);
    if (node) delete node.tblValues[name.toLowerCase()];
  }

  forEachValue<A = undefined>(run: (tree: CConfig, valueName: string, arg: A) => void, arg?: A): void {
    const { tblValues } = this.rootNode;
    for (const key in tblValues) run(this, tblValues[key]!.stNameWithCase, arg as A);
  }

  /**
   * `stKey` ends with a backslash, or is empty for the values of this key itself: value x in A\B
   * gives "A\B\". keyNamesOf drops the empty name at the end, so `stKey` works as a path.
   */
  listValueNames(bRecursive = true): { stKey: string; stValue: string }[] {
    const valuePaths: { stKey: string; stValue: string }[] = [];
    const addValuePaths = (node: KeyNode, stKey: string) => {
      for (const key in node.tblValues) valuePaths.push({ stKey, stValue: node.tblValues[key]!.stNameWithCase });
      if (!bRecursive) return;
      for (const key in node.tblSubkeys) {
        const child = node.tblSubkeys[key]!;
        addValuePaths(child, `${stKey}${child.stNameWithCase}\\`);
      }
    };
    addValuePaths(this.rootNode, "");
    return valuePaths;
  }

  HasValue(): boolean {
    for (const _ in this.rootNode.tblValues) return true;
    return false;
  }

  copySubtree(path = "", bWithSubkeys = true): CConfig {
    const source = this.findOrCreateNode(path);
    const nodeCopy = makeNode("");
    mergeNode(nodeCopy, source, bWithSubkeys, true);
    return new CConfig(nodeCopy);
  }

  Import(path: string, src: CConfig, bWithSubkeys = true, bOverwrite = true): void {
    // copy first: source and target may be parts of the same tree, which would grow while it is read
    const source = copyNode(src.rootNode);
    // The target is looked up after copying, so a subkey created here can't end up in the copy if
    // `src` is this tree.
    mergeNode(this.findOrCreateNode(path), source, bWithSubkeys, bOverwrite);
  }

  /**
   * Unlike Import, drops the target's old values instead of merging. Its old subkeys go too,
   * unless `bWithSubkeys` is false. The node itself and its name remain.
   */
  Replace(path: string, src: CConfig, bWithSubkeys = true): void {
    const node = this.findOrCreateNode(path);
    const nodeCopy = copyNode(src.rootNode);
    node.tblValues = nodeCopy.tblValues;
    if (bWithSubkeys) node.tblSubkeys = nodeCopy.tblSubkeys;
  }

  /** Inserts `src` without copying it: both trees then share their values and subkeys. */
  insertWithoutCopying(path: string, src: CConfig): void {
    // Only the two tables are shared; the node here remains a separate one with its own name.
    // Inserting a tree below itself creates a cycle, on which recursive copying or listing would
    // not end.
    const node = this.findOrCreateNode(path);
    node.tblValues = src.rootNode.tblValues;
    node.tblSubkeys = src.rootNode.tblSubkeys;
  }

  /**
   * Looks for a way down that leads back to this key. After `t.insertWithoutCopying("A", t)`, A
   * holds the same subkey table as t, so the error names A. Tables already visited are skipped,
   * which ends the search in cycles that don't pass through this key.
   */
  CheckCircularReferernce(): void {
    const ownSubkeys = this.rootNode.tblSubkeys;
    const visitedSubkeys = new Set<Dictionary<KeyNode>>();
    const throwIfCircular = (subkeys: Dictionary<KeyNode>) => {
      visitedSubkeys.add(subkeys);
      for (const key in subkeys) {
        const child = subkeys[key]!;
        // Tables are compared, not nodes, because insertWithoutCopying shares tables between
        // different nodes.
        if (child.tblSubkeys === ownSubkeys) {
          throw new Error(
            `TOLM.CConfig.CheckCircularReferernce - circular reference detected\n  subkey = ${child.stNameWithCase}`,
          );
        }
        if (!visitedSubkeys.has(child.tblSubkeys)) throwIfCircular(child.tblSubkeys);
      }
    };
    throwIfCircular(ownSubkeys);
  }

  fillFromIni(text: string): boolean {
    return fillFromIni(this, text);
  }

  toIni(): string {
    return toIni(this.rootNode);
  }

  fillFromJson(text: string): boolean {
    return fillFromJson(this, text);
  }

  toJson(separator = ""): string {
    return toJson(this.rootNode, separator);
  }

  fillFromCsv(text: string): boolean {
    return fillFromCsv(this, text);
  }

  toCsv(): string {
    return toCsv(this.rootNode);
  }

  static TypeToStr = typeNameOf;
  static HexToBlob = hexToBinaryString;
  /** Converts a string with one byte per character. */
  static BlobToHex = binaryStringToHex;

  /**
   * Reads the upper half of the unsigned 32-bit range as negative: 4294967295 becomes -1 and
   * 2147483648 becomes -2147483648.
   */
  static DWordToSigned(value: number): number {
    return value < 2147483648 ? value : value - 4294967296;
  }

  static QWordToSigned(value: string | number): number {
    if (typeof value === "number") return value >= 2 ** 63 ? value - 2 ** 64 : value;
    // Takes the leading integer and ignores what follows: "12.7" gives 12, "0x1F" gives 31, and
    // "abc" gives 0. The sign is caught apart because BigInt rejects a signed hex text such as
    // "-0x1F".
    const numberMatch = /^\s*([+-]?)(0x[\da-f]+|\d+)/i.exec(value);
    if (!numberMatch) return 0;
    const absoluteValue = BigInt(numberMatch[2]!);
    const signedValue = numberMatch[1] === "-" ? -absoluteValue : absoluteValue;
    // Subtracts as BigInt, before rounding to a double, so "18446744073709551615" gives exactly
    // -1. Results beyond 2^53 in size may lose their last digits.
    return Number(signedValue >= 2n ** 63n ? signedValue - 2n ** 64n : signedValue);
  }

  private treeOf(node?: KeyNode): CConfig {
    return node === this.rootNode ? this : new CConfig(node);
  }

  private findNode(path: string): KeyNode | undefined {
    let node: KeyNode | undefined = this.rootNode;
    for (const name of keyNamesOf(path)) {
      node = node.tblSubkeys[name.toLowerCase()];
      if (!node) return undefined;
    }
    return node;
  }

  private findOrCreateNode(path: string): KeyNode {
    let node = this.rootNode;
    for (const name of keyNamesOf(path)) {
      const lowerCaseName = name.toLowerCase();
      // The lower-case name is the table key; the spelling given first stays in the node. After
      // "Users", a path with "USERS" finds the same node, still named Users.
      node = node.tblSubkeys[lowerCaseName] ??= makeNode(name);
    }
    return node;
  }

  private removeNode(path: string): KeyNode | undefined {
    const names = keyNamesOf(path.toLowerCase());
    const lastKeyName = names.pop() ?? "";
    // A missing parent yields a throwaway table, on which the lookup finds nothing and the delete
    // has no effect.
    const siblings = this.findNode(names.join("\\"))?.tblSubkeys ?? makeDictionary();
    const node = siblings[lastKeyName];
    delete siblings[lastKeyName];
    return node;
  }

  /** All read functions call it. The interpreter of scripts replaces it to learn which values a script has read. */
  findValue(path: string, name: Name): StoredValue | undefined {
    return this.findNode(path)?.tblValues[name.toString().toLowerCase()];
  }

  /**
   * Replaces the whole entry: writing "AGE" as DWORD over a string "Age" leaves one value, spelled
   * AGE and of type DWORD.
   */
  private storeValue(path: string, name: string, eType: number, mixValue: ConfigValue): void {
    this.findOrCreateNode(path).tblValues[name.toLowerCase()] = { eType, mixValue, stNameWithCase: name };
  }

  private readValueOfType<T extends ConfigValue>(
    operation: string,
    eType: number,
    path: string,
    name: string,
    value = this.findValue(path, name),
  ): T | undefined {
    // Undefined makes the caller fall back to its default. A value of another type throws instead,
    // so a default can't hide a type mix-up.
    if (!value) return undefined;
    if (value.eType === eType) return value.mixValue as T;
    throw new Error(
      `TOLM.CConfig.${operation} - invalid type\n  subkey path = ${path}\n  value name  = ${name}\n  value type  = ${typeNameOf(value.eType)}`,
    );
  }
}

addAliases(CConfig, {
  m_iKey: "rootNode",
  ObtainSubkeyIfExist: "getSubkeyOrEmpty",
  EnumValue: "forEachValue",
  GetAllValues: "listValueNames",
  Export: "copySubtree",
  Insert: "insertWithoutCopying",
  OpenIni: "fillFromIni",
  SaveIni: "toIni",
  OpenJson: "fillFromJson",
  SaveJson: "toJson",
  OpenCsv: "fillFromCsv",
  SaveCsv: "toCsv",
  GetAllSubkeys: "listSubkeyNames",
});
