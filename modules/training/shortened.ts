/** Texts that show less than a record holds: a time without its seconds, a score with two decimals. */
import {
  mapColumn,
  type CConfig,
  type Column,
  computed,
  copyValue,
  double,
  IsEmpty,
  localTime,
  NOT_VALID_Number,
  qword,
  ReadTime,
  sentIf,
  TimeFormat,
  ToFixedStr,
} from "#records";

const notSet = String(NOT_VALID_Number);

export const average = (name: string): Column<string> =>
  mapColumn(double(name), (value) => ToFixedStr(value, { bAuto: true }), Number);

/** Empty while nobody has given one, and not sent then. */
export const score = (name: string): Column<string> => {
  const given = sentIf(average(name), (value) => !IsEmpty(value));
  return { ...given, read: (tree, key) => (given.has(tree) ? given.read(tree, key) : "") };
};

export const isMicroTime = (value: unknown): boolean => /^-?\d+$/.test(String(value));

/** Editors may also put the wire's own number here, and nothing for a time that is not set. */
export const schedule = (name: string): Column<string> => ({
  ...localTime(name),
  write(tree, value) {
    if (isMicroTime(value)) tree.WriteQWord("", name, value);
    else localTime(name).write(tree, value ?? "");
  },
});

/** The wire's own number; editors may put there what `schedule` takes. */
export const microTime = (name: string): Column<string> => ({ ...schedule(name), read: qword(name, notSet).read });

/** Day and time, or a blank. */
export const dayAndTime = (name: string): Column<string> =>
  computed((tree) => {
    const time = tree.ReadQWord("", name, notSet);
    return `${ReadTime(time, TimeFormat.YMD)} ${ReadTime(time, TimeFormat.HM)}`;
  });

/** The tree from which a record was read. */
export const source = (): Column<CConfig> => computed((tree) => tree);

/** What still reads as it did goes back as it came. */
export function restore(tree: CConfig, before: CConfig | undefined, texts: Record<string, Column<string>>): void {
  if (!before) return;
  for (const [name, text] of Object.entries(texts)) {
    if (text.has(before) && text.read(tree, "") === text.read(before, "")) copyValue(before, tree, name);
  }
}
