import { type CConfig, type Column, time } from "#records";

/** An instant as local text; the server writes 0 for none. */
export const moment = (wire: string): Column<string> => {
  const column = time(wire);
  const isSet = (tree: CConfig) => tree.ReadQWord("", wire) !== "0";
  return { ...column, read: (tree, name) => (isSet(tree) ? column.read(tree, name) : "") };
};
