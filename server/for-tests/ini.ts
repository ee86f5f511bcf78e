/** Converts between config trees and their text. The text may be indented like the code around it. */
import { CConfig } from "../../src/core/config.ts";

export function parseTree(text: string): CConfig {
  const tree = new CConfig();
  tree.fillFromIni(text.trim().replace(/\r?\n\s*/g, "\r\n"));
  return tree;
}

export const linesOf = (section: CConfig): string[] => section.toIni().trim().split("\r\n");
