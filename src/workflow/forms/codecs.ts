/** How the values of forms are read from and written to config trees, by type. */
import { readBool, readDWord, readNumber, readText } from "../../core/any-type.ts";
import type { CConfig } from "../../core/config.ts";
import { dayToMicroseconds, formatStoredDay } from "../../core/date-time.ts";
import type { ValueCodec } from "./form-field.ts";

export type Codec<V> = Pick<ValueCodec<V>, "read" | "write" | "none">;
export type NumberOrNone = number | null;

const readSignedNumber = (tree: CConfig, name: string): NumberOrNone => readNumber(tree, "", name) ?? null;
const readUnsignedNumber = (tree: CConfig, name: string): NumberOrNone => readDWord(tree, "", name) ?? null;
const writeDWord = (tree: CConfig, name: string, value: NumberOrNone): void => tree.WriteDWord("", name, value ?? 0);

/** The type of the values of each codec. Ids of 64 bits ("qword") are texts. An id of 0 reads as empty. */
export interface ValueTypeByCodec {
  text: string;
  bool: boolean | null;
  /** "true", "false" or "". Other stored texts, such as "是", stay as they are. */
  boolText: string;
  /** 32 bits, signed. */
  dword: NumberOrNone;
  /** 32 bits, unsigned. */
  count: NumberOrNone;
  /** 32 bits, signed or unsigned: the number is stored as the user has typed it. */
  integer: NumberOrNone;
  double: NumberOrNone;
  id: NumberOrNone;
  qword: string;
}

export const codecs: { [W in keyof ValueTypeByCodec]: Codec<ValueTypeByCodec[W]> } = {
  text: {
    read: (tree, name) => readText(tree, "", name) ?? "",
    write: (tree, name, value) => tree.WriteString("", name, value),
  },
  bool: {
    read: (tree, name) => readBool(tree, "", name) ?? null,
    write: (tree, name, value) => tree.WriteBool("", name, value ?? false),
  },
  boolText: {
    read(tree, name) {
      const text = readText(tree, "", name) ?? "";
      const isYesOrNo = /^(true|false|yes|no|[tfyn]|-?[\d.]+)$/i.test(text);
      return isYesOrNo ? String(readBool(tree, "", name)) : text;
    },
    write: (tree, name, value) => tree.WriteString("", name, value),
  },
  dword: { read: readSignedNumber, write: writeDWord, none: 0 },
  count: { read: readUnsignedNumber, write: writeDWord, none: 0 },
  integer: { read: readUnsignedNumber, write: writeDWord, none: 0 },
  double: { read: readSignedNumber, write: (tree, name, value) => tree.WriteDouble("", name, value ?? 0), none: 0 },
  // `>>> 0` makes the number unsigned
  id: { read: (tree, name) => (readUnsignedNumber(tree, name) ?? 0) >>> 0 || null, write: writeDWord, none: 0 },
  qword: {
    read: (tree, name) => (readText(tree, "", name) ?? "").replace(/^0$/, ""),
    write: (tree, name, value) => tree.WriteQWord("", name, value === "" ? "0" : value),
    none: "0",
  },
};

export const dayCodec: Codec<string> = {
  read(tree, name) {
    const storedDay = String(tree.ReadRawValue("", name) ?? "0");
    if (storedDay === "0") return "";
    // companies' forms may have any text, such as "27.02.2024"
    return /^-?\d{10,}$/.test(storedDay) ? formatStoredDay(storedDay) : storedDay;
  },
  write: (tree, name, value) => tree.WriteQWord("", name, dayToMicroseconds(value)),
};
