/** The names that others rely on, as docs/fixed-names.md lists them. */
import { readFile } from "node:fs/promises";

export interface FixedNames {
  /** An expression: what it gives on the page has the names. */
  holder: string;
  names: string[];
}

export async function fixedNames(): Promise<FixedNames[]> {
  const lines = (await readFile("docs/fixed-names.md", "utf8")).split("\n");
  const rows = lines.filter((line) => line.startsWith("| `")).map((line) => line.split(" | "));
  return rows.flatMap(([holders = "", names = ""]) =>
    [...holders.matchAll(/`([^`]+)`/g)].map(([, holder = ""]) => ({ holder, names: names.match(/[\w$]+/g) ?? [] })),
  );
}
