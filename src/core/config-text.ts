import type { CConfig } from "./config.ts";
import {
  binaryStringToHex,
  type ConfigValue,
  hexToBinaryString,
  type KeyNode,
  type StoredValue,
  toBool,
  toDouble,
  toDWord,
  toQWordText,
  toTextList,
  typeNameOf,
  valueTypeCodes,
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

const charactersByEscape: Record<string, string> = { r: "\r", n: "\n" };

/**
 * Reads from a position to the next unescaped `stop` character. Returns the unescaped text and the position behind
 * `stop`.
 */
function readEscapedText(line: string, from: number, stop: string): [text: string, next: number] {
  let unescapedText = "";
  let index = from;
  for (; index < line.length; index += 1) {
    const character = line[index]!;
    if (character === stop || character === "\0") return [unescapedText, index + 1];
    if (character === "~") {
      index += 1;
      const escapeLetter = line[index] ?? "";
      unescapedText += charactersByEscape[escapeLetter] ?? escapeLetter;
    } else {
      unescapedText += character;
    }
  }
  return [unescapedText, index];
}

function parseTextList(text: string): string[] {
  const textItems: string[] = [];
  for (let position = 0; position < text.length; ) {
    const [item, end] = readEscapedText(text, position, "|");
    textItems.push(item);
    position = end;
  }
  return textItems;
}

const unescapeText = (text: string): string => (/[~\0]/.test(text) ? readEscapedText(text, 0, "\0")[0] : text);

interface ValueType {
  eType: number;
  /** Parses the escaped text of an INI line. */
  parseText(text: string): ConfigValue;
  /** Converts a cell of a JSON or CSV row. */
  convertCell(cell: unknown): ConfigValue;
}

const valueTypes = new Map<string, ValueType>([
  ["STRING", { eType: valueTypeCodes.STRING, parseText: unescapeText, convertCell: String }],
  ["STRING_EXP", { eType: valueTypeCodes.STRING_EXP, parseText: unescapeText, convertCell: String }],
  [
    "BLOB",
    {
      eType: valueTypeCodes.BLOB,
      parseText: hexToBinaryString,
      convertCell: (cell) => hexToBinaryString(String(cell)),
    },
  ],
  ["DWORD", { eType: valueTypeCodes.DWORD, parseText: toDWord, convertCell: toDWord }],
  [
    "QWORD",
    { eType: valueTypeCodes.QWORD, parseText: (text) => toQWordText(unescapeText(text)), convertCell: toQWordText },
  ],
  ["STRING_SET", { eType: valueTypeCodes.STRING_SET, parseText: parseTextList, convertCell: toTextList }],
  ["FLOAT", { eType: valueTypeCodes.FLOAT, parseText: toDouble, convertCell: toDouble }],
  ["BOOL", { eType: valueTypeCodes.BOOL, parseText: toBool, convertCell: toBool }],
]);

/** The part before "=" in a line `name:TYPE=value`. */
interface NameAndType {
  name: string;
  lowerCaseName: string;
  type?: ValueType;
}

function makeNameAndType(name: string, typeName: string): NameAndType {
  return {
    name,
    lowerCaseName: name.toLowerCase(),
    type: valueTypes.get(trimBlanks(typeName).toUpperCase() || "STRING"),
  };
}

/** Parses value lines. Heads are cached, because all records of a list have the same names and types. */
class ValueLineParser {
  private readonly nameAndTypeByTextBeforeEquals = new Map<string, NameAndType>();

  parseLineInto(node: KeyNode, line: string): void {
    const equalsIndex = line.indexOf("=");
    const textBeforeEquals = line.slice(0, equalsIndex);
    let nameAndType = equalsIndex < 0 ? undefined : this.nameAndTypeByTextBeforeEquals.get(textBeforeEquals);
    let valueStart = equalsIndex + 1;
    if (!nameAndType) {
      const colonIndex = line.indexOf(":");
      if (colonIndex >= 0 && colonIndex < equalsIndex && !/[~\0]/.test(textBeforeEquals)) {
        nameAndType = makeNameAndType(textBeforeEquals.slice(0, colonIndex), textBeforeEquals.slice(colonIndex + 1));
        this.nameAndTypeByTextBeforeEquals.set(textBeforeEquals, nameAndType);
      } else {
        const [name, behindName] = readEscapedText(line, 0, ":");
        const [typeName, behindType] = readEscapedText(line, behindName, "=");
        nameAndType = makeNameAndType(name, typeName);
        valueStart = behindType;
      }
    }
    if (!nameAndType.type) return;
    const { eType, parseText } = nameAndType.type;
    node.tblValues[nameAndType.lowerCaseName] = {
      eType,
      mixValue: parseText(line.slice(valueStart)),
      stNameWithCase: nameAndType.name,
    };
  }
}

export function fillFromIni(tree: CConfig, text: string): boolean {
  tree.Clear();
  const lineParser = new ValueLineParser();
  let currentNode = tree.rootNode;
  for (const rawLine of linesOf(text)) {
    const line = trimBlanks(rawLine);
    if (line === "" || line[0] === ";" || line[0] === "#") continue;
    if (line[0] === "[" && line.endsWith("]")) {
      currentNode = tree.GainSubkey(unescapeText(line.slice(1)).slice(0, -1)).rootNode;
    } else {
      lineParser.parseLineInto(currentNode, line);
    }
  }
  return true;
}

const escapesByCharacter: Record<string, string> = { "\r": "~r", "\n": "~n" };
const makeEscapeFunction = (pattern: RegExp) => {
  const patternWithoutFlags = new RegExp(pattern.source);
  return (text: string): string =>
    patternWithoutFlags.test(text)
      ? text.replace(pattern, (character) => escapesByCharacter[character] ?? `~${character}`)
      : text;
};
const escapeText = makeEscapeFunction(/[\r\n~]/g);
const escapeListItem = makeEscapeFunction(/[\r\n~|]/g);
const escapeNameCharacters = makeEscapeFunction(/[\r\n~:]/g);
const escapeName = (name: string): string => (/^[#;[]/.test(name) ? "~" : "") + escapeNameCharacters(name);

function formatIniValue({ eType, mixValue }: StoredValue): string {
  if (eType === valueTypeCodes.BOOL) return mixValue ? "yes" : "no";
  if (eType === valueTypeCodes.BLOB) return binaryStringToHex(mixValue as string);
  if (eType === valueTypeCodes.STRING_SET) return (mixValue as string[]).map(escapeListItem).join("|");
  // QWORDs are stored as the given text, which may contain any character
  return typeof mixValue === "string" ? escapeText(mixValue) : String(mixValue);
}

export function toIni(root: KeyNode): string {
  let iniText = "";
  // cached: all records of a list have the same names and types
  const linePrefixesByType: Map<string, string>[] = [];
  const formatNameAndType = ({ stNameWithCase: name, eType }: StoredValue): string => {
    linePrefixesByType[eType] ??= new Map();
    let linePrefix = linePrefixesByType[eType].get(name);
    if (linePrefix === undefined) {
      linePrefix = `${escapeName(name)}:${typeNameOf(eType)}=`;
      linePrefixesByType[eType].set(name, linePrefix);
    }
    return linePrefix;
  };
  const writeNode = (node: KeyNode, path: string) => {
    for (const key in node.tblValues) {
      const value = node.tblValues[key]!;
      iniText += `${formatNameAndType(value)}${formatIniValue(value)}\r\n`;
    }
    for (const key in node.tblSubkeys) {
      const child = node.tblSubkeys[key]!;
      const childPath = path + escapeText(child.stNameWithCase);
      iniText += `\r\n[${childPath}]\r\n`;
      writeNode(child, `${childPath}\\`);
    }
  };
  writeNode(root, "");
  return iniText;
}

// ---- JSON and CSV: rows of [path, name, type, value] ----

type ValueRow = [path: string, name: string, typeName: string, value: string | number | string[]];

function toCellValue({ eType, mixValue }: StoredValue): ValueRow[3] {
  if (eType === valueTypeCodes.BOOL) return mixValue ? "yes" : "no";
  if (eType === valueTypeCodes.BLOB) return binaryStringToHex(mixValue as string, true, "");
  return mixValue as Exclude<ConfigValue, boolean>;
}

function toValueRows(root: KeyNode): ValueRow[] {
  const rows: ValueRow[] = [];
  const addRows = (node: KeyNode, path: string) => {
    if (node !== root) rows.push([path, "", "KEY", ""]);
    for (const key in node.tblValues) {
      const value = node.tblValues[key]!;
      rows.push([path, value.stNameWithCase, typeNameOf(value.eType), toCellValue(value)]);
    }
    for (const key in node.tblSubkeys) {
      const child = node.tblSubkeys[key]!;
      addRows(child, path === "" ? child.stNameWithCase : `${path}\\${child.stNameWithCase}`);
    }
  };
  addRows(root, "");
  return rows;
}

function fillFromRows(tree: CConfig, rows: readonly unknown[], readItems: (cell: string) => string[]): void {
  for (const row of rows) {
    if (!Array.isArray(row) || row.length < 4) continue;
    const [path, name, typeName, cell] = row as [unknown, unknown, unknown, unknown];
    if (typeName === "KEY") tree.CreateSubkey(String(path));
    const valueType = valueTypes.get(typeName as string);
    if (!valueType) continue;
    const { eType, convertCell } = valueType;
    const cellValue = eType === valueTypeCodes.STRING_SET && !Array.isArray(cell) ? readItems(String(cell)) : cell;
    const stNameWithCase = String(name); // the keys of `tblValues` are in lower case
    const { tblValues } = tree.GainSubkey(String(path)).rootNode;
    tblValues[stNameWithCase.toLowerCase()] = { eType, mixValue: convertCell(cellValue), stNameWithCase };
  }
}

const jsonEscapesByCharacter: Record<string, string> = { "\r": "\\r", "\n": "\\n", '"': '\\"', "\\": "\\\\" };
const quoteJsonText = (text: string): string =>
  `"${text.replace(/[\r\n"\\]/g, (character) => jsonEscapesByCharacter[character]!)}"`;

function formatJsonCell(cell: ValueRow[3]): string {
  return quoteJsonText(Array.isArray(cell) ? `[${cell.map(quoteJsonText).join(",")}]` : String(cell));
}

export function toJson(root: KeyNode, separator: string): string {
  const rows = toValueRows(root).map(
    ([path, name, typeName, value]) =>
      `[${quoteJsonText(path)},${quoteJsonText(name)},"${typeName}",${formatJsonCell(value)}]`,
  );
  return rows.length === 0 ? "[]" : `[${separator}${rows.join(`,${separator}`)}${separator}]`;
}

export function fillFromJson(tree: CConfig, text: string): boolean {
  tree.Clear();
  if (text === "") return true;
  const rows = parseJsonText(text);
  if (!Array.isArray(rows) || rows.length === 0) return false;
  fillFromRows(tree, rows, (cell) => {
    const items = cell === "" ? [] : parseJsonText(cell);
    return Array.isArray(items) ? items.map(String) : [];
  });
  return true;
}

export function toCsv(root: KeyNode): string {
  const rows = toValueRows(root).map(([path, name, typeName, value]) => [
    path,
    name,
    typeName,
    Array.isArray(value) ? CSV.Export([value], CSV.QT_IN_DEMAND, "\n", ";", "`") : value,
  ]);
  return CSV.Export(rows);
}

export function fillFromCsv(tree: CConfig, text: string): boolean {
  tree.Clear();
  if (text === "") return true;
  const rows = CSV.Import(text);
  if (rows.length === 0) return false;
  fillFromRows(tree, rows, (cell) => CSV.Import(cell, "\n", ";", "`")[0] ?? []);
  return true;
}
