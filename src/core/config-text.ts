import type { CConfig } from "./config.ts";
import {
  blobToHex,
  type ConfigValue,
  hexToBlob,
  type KeyNode,
  TYPE,
  toBool,
  toDouble,
  toDWord,
  toQWord,
  toTexts,
  typeNameOf,
  type ValueRecord,
} from "./config-node.ts";
import { CSV } from "./csv.ts";
import { parseJsonText } from "./json.ts";

// ---- INI ----

/** Splits at CR LF only. A CR before another character escapes that character, and is dropped. */
function linesOf(text: string): string[] {
  if (!/\r(?!\n)/.test(text)) return text.split("\r\n");
  const lines = [""];
  for (const [piece, escapedCharacter] of text.matchAll(/\r\n|\r([\s\S]?)|[^\r]+/g)) {
    if (piece === "\r\n") lines.push("");
    else lines.push(lines.pop() + (escapedCharacter ?? piece));
  }
  return lines;
}

const isBlank = (code: number): boolean => code === 32 || code === 9 || code === 13 || code === 10;

function trimBlanks(line: string): string {
  let start = 0;
  let end = line.length;
  while (start < end && isBlank(line.charCodeAt(start))) start += 1;
  while (end > start && isBlank(line.charCodeAt(end - 1))) end -= 1;
  return start === 0 && end === line.length ? line : line.slice(start, end);
}

const escaped: Record<string, string> = { r: "\r", n: "\n" };

/**
 * Reads from a position to the next unescaped `stop` character. Returns the unescaped text and the position behind
 * `stop`.
 */
function readField(line: string, from: number, stop: string): [text: string, next: number] {
  let text = "";
  let index = from;
  for (; index < line.length; index += 1) {
    const character = line[index]!;
    if (character === stop || character === "\0") return [text, index + 1];
    if (character === "~") {
      index += 1;
      const next = line[index] ?? "";
      text += escaped[next] ?? next;
    } else {
      text += character;
    }
  }
  return [text, index];
}

function readList(text: string): string[] {
  const items: string[] = [];
  for (let next = 0; next < text.length; ) {
    const [item, end] = readField(text, next, "|");
    items.push(item);
    next = end;
  }
  return items;
}

const unescapeText = (text: string): string => (/[~\0]/.test(text) ? readField(text, 0, "\0")[0] : text);

interface ValueType {
  eType: number;
  /** Parses the escaped text of an INI line. */
  read(text: string): ConfigValue;
  /** Converts a cell of a JSON or CSV row. */
  store(cell: unknown): ConfigValue;
}

const valueTypes = new Map<string, ValueType>([
  ["STRING", { eType: TYPE.STRING, read: unescapeText, store: String }],
  ["STRING_EXP", { eType: TYPE.STRING_EXP, read: unescapeText, store: String }],
  ["BLOB", { eType: TYPE.BLOB, read: hexToBlob, store: (cell) => hexToBlob(String(cell)) }],
  ["DWORD", { eType: TYPE.DWORD, read: toDWord, store: toDWord }],
  ["QWORD", { eType: TYPE.QWORD, read: (text) => toQWord(unescapeText(text)), store: toQWord }],
  ["STRING_SET", { eType: TYPE.STRING_SET, read: readList, store: toTexts }],
  ["FLOAT", { eType: TYPE.FLOAT, read: toDouble, store: toDouble }],
  ["BOOL", { eType: TYPE.BOOL, read: toBool, store: toBool }],
]);

/** The part before "=" in a line `name:TYPE=value`. */
interface Head {
  name: string;
  lowerCaseName: string;
  type?: ValueType;
}

function makeHead(name: string, typeName: string): Head {
  return {
    name,
    lowerCaseName: name.toLowerCase(),
    type: valueTypes.get(trimBlanks(typeName).toUpperCase() || "STRING"),
  };
}

/** Parses value lines. Heads are cached, because all records of a list have the same names and types. */
class ValueLines {
  private readonly heads = new Map<string, Head>();

  read(node: KeyNode, line: string): void {
    const equals = line.indexOf("=");
    const text = line.slice(0, equals);
    let head = equals < 0 ? undefined : this.heads.get(text);
    let start = equals + 1;
    if (!head) {
      const colon = line.indexOf(":");
      if (colon >= 0 && colon < equals && !/[~\0]/.test(text)) {
        head = makeHead(text.slice(0, colon), text.slice(colon + 1));
        this.heads.set(text, head);
      } else {
        const [name, behindName] = readField(line, 0, ":");
        const [typeName, behindType] = readField(line, behindName, "=");
        head = makeHead(name, typeName);
        start = behindType;
      }
    }
    if (!head.type) return;
    const { eType, read } = head.type;
    node.tblValues[head.lowerCaseName] = { eType, mixValue: read(line.slice(start)), stNameWithCase: head.name };
  }
}

export function openIni(tree: CConfig, text: string): boolean {
  tree.Clear();
  const values = new ValueLines();
  let node = tree.m_iKey;
  for (const raw of linesOf(text)) {
    const line = trimBlanks(raw);
    if (line === "" || line[0] === ";" || line[0] === "#") continue;
    if (line[0] === "[" && line.endsWith("]")) {
      node = tree.GainSubkey(unescapeText(line.slice(1)).slice(0, -1)).m_iKey;
    } else {
      values.read(node, line);
    }
  }
  return true;
}

const writtenEscapes: Record<string, string> = { "\r": "~r", "\n": "~n" };
const escapeWith = (pattern: RegExp) => {
  const test = new RegExp(pattern.source);
  return (text: string): string =>
    test.test(text) ? text.replace(pattern, (character) => writtenEscapes[character] ?? `~${character}`) : text;
};
const escapeText = escapeWith(/[\r\n~]/g);
const escapeItem = escapeWith(/[\r\n~|]/g);
const escapeNameCharacters = escapeWith(/[\r\n~:]/g);
const escapeName = (name: string): string => (/^[#;[]/.test(name) ? "~" : "") + escapeNameCharacters(name);

function iniValue({ eType, mixValue }: ValueRecord): string {
  if (eType === TYPE.BOOL) return mixValue ? "yes" : "no";
  if (eType === TYPE.BLOB) return blobToHex(mixValue as string);
  if (eType === TYPE.STRING_SET) return (mixValue as string[]).map(escapeItem).join("|");
  // QWORDs are stored as the given text, which may contain any character
  return typeof mixValue === "string" ? escapeText(mixValue) : String(mixValue);
}

export function saveIni(root: KeyNode): string {
  let text = "";
  // cached: all records of a list have the same names and types
  const heads: Map<string, string>[] = [];
  const headOf = ({ stNameWithCase: name, eType }: ValueRecord): string => {
    heads[eType] ??= new Map();
    let head = heads[eType].get(name);
    if (head === undefined) {
      head = `${escapeName(name)}:${typeNameOf(eType)}=`;
      heads[eType].set(name, head);
    }
    return head;
  };
  const write = (node: KeyNode, path: string) => {
    for (const key in node.tblValues) {
      const record = node.tblValues[key]!;
      text += `${headOf(record)}${iniValue(record)}\r\n`;
    }
    for (const key in node.tblSubkeys) {
      const child = node.tblSubkeys[key]!;
      const childPath = path + escapeText(child.stNameWithCase);
      text += `\r\n[${childPath}]\r\n`;
      write(child, `${childPath}\\`);
    }
  };
  write(root, "");
  return text;
}

// ---- JSON and CSV: rows of [path, name, type, value] ----

type Row = [path: string, name: string, typeName: string, value: string | number | string[]];

function rowValue({ eType, mixValue }: ValueRecord): Row[3] {
  if (eType === TYPE.BOOL) return mixValue ? "yes" : "no";
  if (eType === TYPE.BLOB) return blobToHex(mixValue as string, true, "");
  return mixValue as Exclude<ConfigValue, boolean>;
}

function rowsOf(root: KeyNode): Row[] {
  const rows: Row[] = [];
  const walk = (node: KeyNode, path: string) => {
    if (node !== root) rows.push([path, "", "KEY", ""]);
    for (const key in node.tblValues) {
      const record = node.tblValues[key]!;
      rows.push([path, record.stNameWithCase, typeNameOf(record.eType), rowValue(record)]);
    }
    for (const key in node.tblSubkeys) {
      const child = node.tblSubkeys[key]!;
      walk(child, path === "" ? child.stNameWithCase : `${path}\\${child.stNameWithCase}`);
    }
  };
  walk(root, "");
  return rows;
}

function readRows(tree: CConfig, rows: readonly unknown[], readItems: (cell: string) => string[]): void {
  for (const row of rows) {
    if (!Array.isArray(row) || row.length < 4) continue;
    const [path, name, typeName, cell] = row as [unknown, unknown, unknown, unknown];
    if (typeName === "KEY") tree.CreateSubkey(String(path));
    const type = valueTypes.get(typeName as string);
    if (!type) continue;
    const { eType, store } = type;
    const value = eType === TYPE.STRING_SET && !Array.isArray(cell) ? readItems(String(cell)) : cell;
    const stNameWithCase = String(name);
    const { tblValues } = tree.GainSubkey(String(path)).m_iKey;
    tblValues[stNameWithCase.toLowerCase()] = { eType, mixValue: store(value), stNameWithCase };
  }
}

const jsonEscapes: Record<string, string> = { "\r": "\\r", "\n": "\\n", '"': '\\"', "\\": "\\\\" };
const jsonText = (text: string): string => `"${text.replace(/[\r\n"\\]/g, (character) => jsonEscapes[character]!)}"`;

function jsonCell(cell: Row[3]): string {
  return jsonText(Array.isArray(cell) ? `[${cell.map(jsonText).join(",")}]` : String(cell));
}

export function saveJson(root: KeyNode, separator: string): string {
  const rows = rowsOf(root).map(
    ([path, name, typeName, value]) => `[${jsonText(path)},${jsonText(name)},"${typeName}",${jsonCell(value)}]`,
  );
  return rows.length === 0 ? "[]" : `[${separator}${rows.join(`,${separator}`)}${separator}]`;
}

export function openJson(tree: CConfig, text: string): boolean {
  tree.Clear();
  if (text === "") return true;
  const rows = parseJsonText(text);
  if (!Array.isArray(rows) || rows.length === 0) return false;
  readRows(tree, rows, (cell) => {
    const items = cell === "" ? [] : parseJsonText(cell);
    return Array.isArray(items) ? items.map(String) : [];
  });
  return true;
}

export function saveCsv(root: KeyNode): string {
  const rows = rowsOf(root).map(([path, name, typeName, value]) => [
    path,
    name,
    typeName,
    Array.isArray(value) ? CSV.Export([value], CSV.QT_IN_DEMAND, "\n", ";", "`") : value,
  ]);
  return CSV.Export(rows);
}

export function openCsv(tree: CConfig, text: string): boolean {
  tree.Clear();
  if (text === "") return true;
  const rows = CSV.Import(text);
  if (rows.length === 0) return false;
  readRows(tree, rows, (cell) => CSV.Import(cell, "\n", ";", "`")[0] ?? []);
  return true;
}
