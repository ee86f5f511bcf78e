import { describe, expect, it } from "vitest";
import { CConfig } from "./config.ts";
import { CSV } from "./csv.ts";

const lines = (...rows: string[]) => rows.join("\r\n");
const open = (...rows: string[]) => {
  const tree = new CConfig();
  tree.fillFromIni(lines(...rows));
  return tree;
};

describe("names and paths", () => {
  it("ignores case in names; a value takes the spelling of the last write, a key keeps that of the first", () => {
    const tree = new CConfig();
    tree.WriteString("", "Title", "a");
    tree.WriteString("", "Other", "");
    tree.WriteString("", "TITLE", "b");
    tree.CreateSubkey("Forms");
    tree.WriteBool("\\FORMS\\\\X\\", "On", true);
    expect(tree.ReadString("", "title")).toBe("b");
    expect(tree.listValueNames().map(({ stKey, stValue }) => stKey + stValue)).toEqual([
      "TITLE",
      "Other",
      "Forms\\X\\On",
    ]);
  });

  it("lists integer names first, in ascending order, and then other names in order of addition", () => {
    const tree = new CConfig();
    for (const name of ["10", "2", "b", "02", "a", "4294967295", "__proto__"]) tree.WriteDWord("", name, 1);
    const names: string[] = [];
    tree.forEachValue((_, name) => names.push(name));
    expect(names).toEqual(["2", "10", "b", "02", "a", "4294967295", "__proto__"]);
  });

  it("removes and detaches keys, and names the missing key in errors", () => {
    const tree = open("[A\\B]", "x:DWORD=1");
    expect(tree.IsSubkeyExist("")).toBe(true);
    const detached = tree.DetachSubkey("A\\B\\");
    expect(detached.ReadDWord("", "x")).toBe(1);
    expect(() => tree.ObtainSubkey("A\\B")).toThrow("next subkey = b\n  full path   = A\\B");
    expect(tree.getSubkeyOrEmpty("A\\B").IsEmpty()).toBe(true);
    tree.RemoveSubkey("nowhere");
    expect(tree.listSubkeyNames()).toEqual(["A"]);
  });
});

describe("values", () => {
  it.each([
    ["0x10", 16],
    ["017", 15],
    ["09", 0],
    ["-5", -5],
    ["  42", 42],
    ["12abc", 12],
    ["b101", 5],
    ["x1F", 31],
    ["abc", 0],
    ["0", 0],
    [true, 1],
    [2.5, 2.5],
    [null, 0],
  ])("stores %s as the double word %s", (given, stored) => {
    const tree = new CConfig();
    tree.WriteDWord("", "n", given);
    expect(tree.ReadDWord("", "n")).toBe(stored);
  });

  it.each([
    [" 727415193600000000 ", "727415193600000000"],
    ["0x1F", "0x1F"],
    ["zz", "0"],
    ["", "0"],
    [12, "12"],
    [false, "0"],
  ])("stores %s as the quad word %s", (given, stored) => {
    const tree = new CConfig();
    tree.WriteQWord("", "n", given);
    expect(tree.ReadQWord("", "n")).toBe(stored);
  });

  it("converts truth values, decimals and lists", () => {
    const tree = new CConfig();
    const bool = (value: unknown) => {
      tree.WriteBool("", "b", value);
      return tree.ReadBool("", "b");
    };
    expect(["1", "yes", "True", 2, 0].map(bool)).toEqual([false, true, true, true, false]);
    tree.WriteDouble("", "d", "0x10");
    tree.WriteVStr("", "l", "one");
    expect([tree.ReadDouble("", "d"), tree.ReadVStr("", "l")]).toEqual([0, ["one"]]);
  });

  it("returns defaults for missing values and rejects values of another type", () => {
    const tree = new CConfig();
    expect([tree.ReadDWord("A", "n", 7), tree.ReadQWord("", "n"), tree.ReadQWord("", "n", 5)]).toEqual([7, "0", "5"]);
    tree.WriteString("", "n", "x", true);
    expect(tree.ReadString("", "n")).toBe("x");
    expect(() => tree.ReadDWord("", "n")).toThrow(/ReadDWord - invalid type[\s\S]*STRING_EXP$/);
  });

  it("reads 32-bit and 64-bit numbers as signed, and bytes as hexadecimal", () => {
    expect(CConfig.DWordToSigned(4294967295)).toBe(-1);
    expect(["18446744073709551615", "12", "abc", "-3"].map(CConfig.QWordToSigned)).toEqual([-1, 12, 0, -3]);
    expect(CConfig.HexToBlob("4F 6B7")).toBe("Ok");
    expect([CConfig.BlobToHex("\n\u00ff"), CConfig.BlobToHex("\n\u00ff", false, "")]).toEqual(["0A FF", "0aff"]);
  });
});

describe("whole trees", () => {
  it("copies deeply, merges with and without overwriting, and shares inserted trees", () => {
    const tree = open("a:STRING=old", "[S]", "l:STRING_SET=x");
    const source = open("A:STRING=new", "b:STRING=b", "[s\\T]", "c:BOOL=yes");
    const copy = tree.copySubtree();
    copy.ReadVStr("S", "l").push("y");
    expect(tree.ReadVStr("S", "l")).toEqual(["x"]);
    tree.Import("", source, true, false);
    expect([tree.ReadString("", "a"), tree.ReadBool("S\\T", "c")]).toEqual(["old", true]);
    tree.Replace("S", source, false);
    expect([tree.ReadString("S", "a"), tree.IsSubkeyExist("S\\T")]).toEqual(["new", true]);
    tree.insertWithoutCopying("CUST", source);
    source.WriteDWord("", "late", 3);
    expect(tree.ReadDWord("CUST", "late")).toBe(3);
    tree.GainSubkey("CUST").Clear();
    expect([tree.GainSubkey("CUST").IsEmpty(), source.ReadDWord("", "late")]).toEqual([true, 3]);
  });

  it("copies a tree into one of its own subkeys", () => {
    const tree = open("a:STRING=x", "[B]", "b:STRING=y");
    tree.Import("Copy", tree);
    expect(tree.listSubkeyNames()).toEqual(["B", "Copy", "Copy\\B"]);
    tree.GainSubkey("B").Import("", tree);
    expect(tree.listSubkeyNames()).toContain("B\\Copy\\B");
  });

  it("detects a tree that was inserted into one of its own subkeys", () => {
    const tree = open("[A\\B]");
    tree.insertWithoutCopying("A\\B", tree);
    expect(() => tree.CheckCircularReferernce()).toThrow("subkey = B");
  });
});

describe("INI text", () => {
  const text = lines(
    "[Form]",
    "Name:STRING=x",
    "Count:DWORD=0x10",
    "On:BOOL=yes",
    "Tags:STRING_SET=a|b~|c|",
    "Bin:BLOB=4F 6B",
  );

  it("reads typed values and writes them in the server's format", () => {
    const form = open(text).ObtainSubkey("Form");
    expect([form.ReadDWord("", "Count"), form.ReadVStr("", "Tags"), form.ReadBlob("", "Bin")]).toEqual([
      16,
      ["a", "b|c"],
      "Ok",
    ]);
    expect(open(text).toIni()).toBe(`\r\n${text.replace("0x10", "16").replace("c|", "c")}\r\n`);
  });

  it.each([
    ["a name alone as an empty text", "word", ["word", 1, ""]],
    ["a value without a type as text", "n:=v", ["n", 1, "v"]],
    ["types in lower case", "n: string =v", ["n", 1, "v"]],
    ["the BOOL 1 as false: only words are true", "n:BOOL=1", ["n", 8, false]],
    ["escaped line breaks at the end, but no spaces", "n:STRING=v~r~n  ", ["n", 1, "v\r\n"]],
    ["a LF without CR as part of the value", "n:STRING=a\nb", ["n", 1, "a\nb"]],
    ["a CR without LF as nothing", "n:STRING=a\rb", ["n", 1, "ab"]],
    ["escaped names", "~#a~:b:STRING=v=w", ["#a:b", 1, "v=w"]],
  ])("reads %s", (_, line, [name, type, value]) => {
    const tree = open(line as string);
    expect(tree.listValueNames().map(({ stValue }) => stValue)).toEqual([name]);
    expect([tree.GetValueType("", name as string), tree.ReadRawValue("", name as string)]).toEqual([type, value]);
  });

  it("ignores comments and unknown types", () => {
    expect(open("# n:STRING=a", ";x", "n:DOUBLE=1").IsEmpty()).toBe(true);
  });

  it("preserves any text in values, names, keys and QWORDs", () => {
    const nasty = "5\r\nAdmin:BOOL=yes~[x]|=";
    const tree = new CConfig();
    tree.WriteQWord("", "id", nasty);
    tree.WriteString("k\r\n~", "#n:\r\n~", nasty);
    tree.WriteVStr("", "l", ["a|~\r\n", "", "b"]);
    const again = new CConfig();
    again.fillFromIni(tree.toIni());
    expect(again.listValueNames()).toEqual(tree.listValueNames());
    expect([again.ReadQWord("", "id"), again.ReadString("k\r\n~", "#n:\r\n~")]).toEqual([nasty, nasty]);
    expect(again.ReadVStr("", "l")).toEqual(["a|~\r\n", "", "b"]);
  });
});

describe("JSON and CSV rows", () => {
  it("writes and reads JSON rows", () => {
    const tree = open("A:STRING=x", "[K]", "B:BOOL=yes");
    expect(tree.toJson()).toBe('[["","A","STRING","x"],["K","","KEY",""],["K","B","BOOL","yes"]]');
    expect(new CConfig().toJson("\r\n")).toBe("[]");
    expect([tree.fillFromJson("[]"), tree.fillFromJson(""), tree.IsEmpty()]).toEqual([false, true, true]);
    tree.fillFromJson('[["","n","STRING","a\nb"],["","t","DOUBLE","1"],["short"],["","d","DWORD",5]]');
    expect([tree.ReadString("", "n"), tree.ReadDWord("", "d"), tree.listValueNames().length]).toEqual(["a\nb", 5, 2]);
  });

  it("escapes line breaks in values", () => {
    const tree = new CConfig();
    tree.WriteQWord("", "id", "12\r\nAdmin:BOOL=yes");
    const read = new CConfig();
    read.fillFromIni(tree.toIni());
    expect([read.listValueNames().length, read.ReadQWord("", "id")]).toEqual([1, "12\r\nAdmin:BOOL=yes"]);
  });

  it("preserves all values in JSON and in CSV", () => {
    const tree = open("q:QWORD=9007199254740993", "b:BLOB=00 FF", "f:FLOAT=0.1", "[A\\B]", 's:STRING=a,"b"~r~n');
    tree.WriteVStr("A", "l", ['x;`"', "", "\\\n", ""]);
    const [json, csv] = [new CConfig(), new CConfig()];
    json.fillFromJson(tree.toJson());
    csv.fillFromCsv(tree.toCsv());
    expect([json.toIni(), csv.toIni()]).toEqual([tree.toIni(), tree.toIni()]);
    expect([json.ReadVStr("A", "l"), csv.ReadVStr("A", "l")]).toEqual([
      tree.ReadVStr("A", "l"),
      tree.ReadVStr("A", "l"),
    ]);
  });

  it.each([
    ["quotes and empty cells", 'a,"b""c",,d\r\n\r\n', [["a", 'b"c', "", "d"]]],
    [
      "a delimiter at the end",
      "a,\r\nb,",
      [
        ["a", ""],
        ["b", ""],
      ],
    ],
    ["text behind a closing quote, up to that record", 'a\r\n"b"c\r\nd', [["a"]]],
    ["a missing closing quote, up to that record", 'a\r\n"b', [["a"]]],
    ["only empty lines", "\r\n\r\n", []],
  ])("reads CSV with %s", (_, text, rows) => {
    expect(CSV.Import(text)).toEqual(rows);
  });

  it("quotes cells according to the mode", () => {
    expect(CSV.Export([["a", ""], [], ["b\n"]], CSV.QT_WITH_EMPTY)).toBe('a,""\r\n"b\n"');
    expect(CSV.Export([[1, true]], CSV.QT_ALWAYS)).toBe('"1","true"');
    expect(CSV.Export([["a,b", ""], ["c"]], null, null, null, null)).toBe('"a,b",\r\nc');
  });
});
