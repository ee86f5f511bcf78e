/** Reads the names that third-party code relies on from docs/fixed-names.md. */
import { readFile } from "node:fs/promises";

export interface FixedNames {
  /** A JavaScript expression for the object that has the names. */
  holder: string;
  names: string[];
}

export async function readFixedNames(): Promise<FixedNames[]> {
  const lines = (await readFile("docs/fixed-names.md", "utf8")).split("\n");
  const rows = lines.filter((line) => line.startsWith("| `")).map((line) => line.split(" | "));
  return rows.flatMap(([holders = "", names = ""]) =>
    [...holders.matchAll(/`([^`]+)`/g)].map(([, holder = ""]) => ({ holder, names: names.match(/[\w$]+/g) ?? [] })),
  );
}
