import { CConfig, type ConfigValue, type KeyNode, type ValueRecord } from "./config.ts";
import { CSV } from "./csv.ts";
import { parseJsonText } from "./json.ts";

// ---- INI ----

/** Lines end with CR LF only; a CR before anything else is dropped and protects what follows it. */
function linesOf(text: string): string[] {
  if (!/\r(?!\n)/.test(text)) return text.split("\r\n");
  const lines: string[] = [];
  let line = "";
  for (let index = 0; index < text.length; index += 1) {
    if (text[index] !== "\r") {
      line += text[index];
    } else {
      index += 1;
      if (text[index] === "\n") {
        lines.push(line);
        line = "";
      } else {
        line += text[index] ?? "";
      }
    }
  }
  return [...lines, line];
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

/** One field of a line, from a position up to the unescaped stop character, which is consumed. */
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

function writeByWord(key: CConfig, path: string, name: string, word: string, text: string): void {
  if (word === "STRING") key.WriteString(path, name, unescapeText(text));
  else if (word === "DWORD") key.WriteDWord(path, name, text);
  else if (word === "QWORD") key.WriteQWord(path, name, unescapeText(text));
  else if (word === "BOOL") key.WriteBool(path, name, text);
  else if (word === "FLOAT") key.WriteDouble(path, name, text);
  else if (word === "STRING_SET") key.WriteVStr(path, name, readList(text));
  else if (word === "STRING_EXP") key.WriteString(path, name, unescapeText(text), true);
  else if (word === "BLOB") key.WriteBlob(path, name, CConfig.HexToBlob(text));
}

function readValueLine(key: CConfig, line: string): void {
  let name: string;
  let word: string;
  let start: number;
  const colon = line.indexOf(":");
  const equals = line.indexOf("=", colon);
  if (colon > 0 && equals > 0 && line.lastIndexOf("~", equals) < 0 && !line.includes("\0")) {
    name = line.slice(0, colon);
    word = line.slice(colon + 1, equals);
    start = equals + 1;
  } else {
    [name, start] = readField(line, 0, ":");
    [word, start] = readField(line, start, "=");
  }
  writeByWord(key, "", name, trimBlanks(word).toUpperCase() || "STRING", line.slice(start));
}

export function openIni(tree: CConfig, text: string): boolean {
  tree.Clear();
  let key = tree;
  for (const raw of linesOf(text)) {
    const line = trimBlanks(raw);
    if (line === "" || line[0] === ";" || line[0] === "#") continue;
    if (line[0] === "[" && line.endsWith("]")) {
      key = tree.GainSubkey(unescapeText(line.slice(1)).slice(0, -1));
    } else {
      readValueLine(key, line);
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
  if (eType === CConfig.TYPE_BOOL) return mixValue ? "yes" : "no";
  if (eType === CConfig.TYPE_BLOB) return CConfig.BlobToHex(mixValue as string);
  if (eType === CConfig.TYPE_STRING_SET) return (mixValue as string[]).map(escapeItem).join("|");
  // a 64-bit number is kept as the text that was written, so it may hold anything
  return typeof mixValue === "string" ? escapeText(mixValue) : String(mixValue);
}

export function saveIni(root: KeyNode): string {
  let text = "";
  const write = (node: KeyNode, path: string) => {
    for (const key in node.tblValues) {
      const record = node.tblValues[key]!;
      text += `${escapeName(record.stNameWithCase)}:${CConfig.TypeToStr(record.eType)}=${iniValue(record)}\r\n`;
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

// ---- rows of four cells: path, name, type word, value ----

type Row = [path: string, name: string, word: string, value: string | number | string[]];

function rowValue({ eType, mixValue }: ValueRecord): Row[3] {
  if (eType === CConfig.TYPE_BOOL) return mixValue ? "yes" : "no";
  if (eType === CConfig.TYPE_BLOB) return CConfig.BlobToHex(mixValue as string, true, "");
  return mixValue as Exclude<ConfigValue, boolean>;
}

function rowsOf(root: KeyNode): Row[] {
  const rows: Row[] = [];
  const walk = (node: KeyNode, path: string) => {
    if (node !== root) rows.push([path, "", "KEY", ""]);
    for (const key in node.tblValues) {
      const record = node.tblValues[key]!;
      rows.push([path, record.stNameWithCase, CConfig.TypeToStr(record.eType), rowValue(record)]);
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
    const [path, name, word, cell] = row as [unknown, unknown, unknown, unknown];
    const at = String(path);
    if (word === "KEY") tree.CreateSubkey(at);
    else if (word === "STRING_SET") {
      tree.WriteVStr(at, String(name), Array.isArray(cell) ? cell : readItems(String(cell)));
    } else if (word === "DWORD" || word === "FLOAT" || word === "QWORD" || word === "BOOL") {
      const write = { DWORD: tree.WriteDWord, FLOAT: tree.WriteDouble, QWORD: tree.WriteQWord, BOOL: tree.WriteBool };
      write[word].call(tree, at, String(name), cell);
    } else if (word === "BLOB") tree.WriteBlob(at, String(name), CConfig.HexToBlob(String(cell)));
    else if (word === "STRING" || word === "STRING_EXP") {
      tree.WriteString(at, String(name), cell, word === "STRING_EXP");
    }
  }
}

const jsonEscapes: Record<string, string> = { "\r": "\\r", "\n": "\\n", '"': '\\"', "\\": "\\\\" };
const jsonText = (text: string): string => `"${text.replace(/[\r\n"\\]/g, (character) => jsonEscapes[character]!)}"`;

function jsonCell(cell: Row[3]): string {
  return jsonText(Array.isArray(cell) ? `[${cell.map(jsonText).join(",")}]` : String(cell));
}

export function saveJson(root: KeyNode, separator: string): string {
  const rows = rowsOf(root).map(
    ([path, name, word, value]) => `[${jsonText(path)},${jsonText(name)},"${word}",${jsonCell(value)}]`,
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
  const rows = rowsOf(root).map(([path, name, word, value]) => [
    path,
    name,
    word,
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
