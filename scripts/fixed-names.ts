/** Reads the names that third-party code relies on from docs/fixed-names.md. */
import { readFile } from "node:fs/promises";
import { relative } from "node:path";
import type ts from "typescript";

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

/** Forms have getters for all their fields, so the names of these aren't in the code. */
const isFormModel = (holder: string): boolean => holder.startsWith("new QXMS.MODEL.CWft");

/**
 * Finds names that are nowhere in the code any more. A name that several objects have is only found when the last one
 * has lost it.
 */
export async function findDeletedFixedNames(program: ts.Program): Promise<string[]> {
  const wordsInCode = new Set<string>();
  for (const { fileName, text } of program.getSourceFiles()) {
    if (!/^(src|modules)\/(?!samples\/)(?!.*\bpractice\b)/.test(relative(".", fileName))) continue;
    const codeWithoutComments = text.replace(/^\s*(?:\/\*|\*|\/\/).*$/gm, "");
    for (const [word] of codeWithoutComments.matchAll(/[\w$]+/g)) wordsInCode.add(word);
  }
  const isInCode = (name: string) => {
    // `makeGetterAndSetter` defines `GetAppCtl` and `SetAppCtl` by one of these names
    const nameWithoutVerb = name.replace(/^[GS]et/, "");
    return [name, nameWithoutVerb, `Get${nameWithoutVerb}`].some((one) => wordsInCode.has(one));
  };
  return (await readFixedNames())
    .filter(({ holder }) => !isFormModel(holder))
    .flatMap(({ holder, names }) => names.filter((name) => !isInCode(name)).map((name) => `${holder}.${name}`))
    .map((name) => `${name} is missing, but third-party code uses it: see docs/fixed-names.md`);
}
