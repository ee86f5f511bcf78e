/** Columns whose texts are less precise than the stored values: times without seconds, scores with two decimals. */
import {
  type CConfig,
  type Column,
  computed,
  copyValue,
  double,
  formatStoredTime,
  IsEmpty,
  localTime,
  mapColumn,
  qword,
  sentIf,
  TimeFormat,
  ToFixedStr,
  unsetTime,
} from "#records";

const unsetTimeText = String(unsetTime);

export const makeScoreColumn = (name: string): Column<string> =>
  mapColumn(double(name), (value) => ToFixedStr(value, { bAuto: true }), Number);

/** "" if there is no score. An empty score isn't sent. */
export const makeOptionalScoreColumn = (name: string): Column<string> => {
  const optionalColumn = sentIf(makeScoreColumn(name), (value) => !IsEmpty(value));
  return { ...optionalColumn, read: (tree, key) => (optionalColumn.has(tree) ? optionalColumn.read(tree, key) : "") };
};

export const isMicroseconds = (value: unknown): boolean => /^-?\d+$/.test(String(value));

/** Local time as "yyyy-mm-dd hh:mm". Third-party editors may also set microseconds since 1970, or null for "not set". */
export const makeTimeWithoutSecondsColumn = (name: string): Column<string> => ({
  ...localTime(name),
  write(tree, value) {
    if (isMicroseconds(value)) tree.WriteQWord("", name, value);
    else localTime(name).write(tree, value ?? "");
  },
});

/** Microseconds since 1970. Third-party editors may also set the values that `makeTimeWithoutSecondsColumn` accepts. */
export const makeMicrosecondTimeColumn = (name: string): Column<string> => ({
  ...makeTimeWithoutSecondsColumn(name),
  read: qword(name, unsetTimeText).read,
});

/** Local time as "yyyy-mm-dd hh:mm", or a space if it isn't set. */
export const makeDayAndTimeColumn = (name: string): Column<string> =>
  computed((tree) => {
    const time = tree.ReadQWord("", name, unsetTimeText);
    return `${formatStoredTime(time, TimeFormat.YMD)} ${formatStoredTime(time, TimeFormat.HM)}`;
  });

/** A column with the tree from which the record was read, for `restoreUnchangedValues`. */
export const makeOriginalTreeColumn = (): Column<CConfig> => computed((tree) => tree);

/** Copies the original values of unchanged texts, so that saving a record doesn't round them. */
export function restoreUnchangedValues(
  tree: CConfig,
  originalTree: CConfig | undefined,
  textColumns: Record<string, Column<string>>,
): void {
  if (!originalTree) return;
  for (const [name, text] of Object.entries(textColumns)) {
    if (text.has(originalTree) && text.read(tree, "") === text.read(originalTree, ""))
      copyValue(originalTree, tree, name);
  }
}
