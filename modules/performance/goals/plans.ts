/** What goals are made of, wherever they stand: plans, how they are scored, and who scores them. */
import {
  mapColumn,
  CConfig,
  type Column,
  type Columns,
  day,
  double,
  dword,
  exists,
  type Fields,
  sentIfGiven,
  nested,
  withDefault,
  readColumns,
  SortTable,
  text,
  values,
  writeColumns,
} from "#records";

// ---- reviewers and co-workers ----

/** Records have the entry's name before it. The argument is what the kind refers to, such as a department. */
export type Identity = readonly [...name: string[], kind: string, argument: string | number, weight: string | number];

function readIdentity(name: string, stored: string): Identity {
  const [kind = "", argument = "", weight = ""] = stored.split(",");
  // a kind that refers to nothing keeps its comma, and goes back as it came
  return [name, kind === "D" && argument === "" ? "D," : kind, argument, weight];
}

function identityText(entry: Identity): string {
  const [kind, argument, weight] = entry.slice(-3);
  return kind === "D," && argument === "" ? `D,,${weight}` : [kind, argument, weight].join(",");
}

/** Each entry stands at the place that its name says, and is sent under that of its place. */
export const identities = (path: string): Column<readonly Identity[]> =>
  mapColumn(
    values(path, text, 2),
    (stored) => {
      const entries: Identity[] = [];
      for (const [name, entry] of stored) entries[Number(name)] = readIdentity(name, entry);
      return entries;
    },
    (entries) => entries.filter(Boolean).map((entry): [string, string] => ["", identityText(entry)]),
  );

// ---- scores by quantity ----

/** Three quantities with the score that each stands for, and the one that is worth nothing. */
export const ration = {
  nZeroScoreQuantity: withDefault(double("Zero score quantity"), 0),
  nThresholdQuantity: withDefault(double("Threshold quantity"), 0),
  nThresholdScore: withDefault(dword("Threshold score"), 0),
  nScheduledQuantity: withDefault(double("Scheduled quantity"), 0),
  nScheduledScore: withDefault(dword("Scheduled score"), 0),
  nChallengeQuantity: withDefault(double("Challenge quantity"), 0),
  nChallengeScore: withDefault(dword("Challenge score"), 0),
  stUnit: withDefault(text("Unit"), ""),
};

/** A plan that has them is scored by quantity. */
export const rationed = {
  bExistRation: exists("Ration"),
  iRation: sentIfGiven(nested("Ration", ration)),
};

// ---- entries with keys of their own ----

/** Entries by their key. A new one gets the key after the largest that there ever was, so that none is replaced. */
export class Keyed<T> {
  [key: number]: T | undefined;
  nMaxId = 0;
}

const pairsOf = <T>(entries: Keyed<T>): [key: string, entry: T][] =>
  Object.entries(entries).filter((pair): pair is [string, T] => /^\d+$/.test(pair[0]) && Boolean(pair[1]));
/** Without the places that have been emptied. */
export const entriesOf = <T>(entries?: Keyed<T>): T[] => (entries ? pairsOf(entries).map(([, entry]) => entry) : []);

interface KeyedColumn<T> extends Column<Keyed<T>> {
  /** A new entry in the list; gives its key. */
  add(entries: Keyed<T>, key?: number): number;
}

interface Entry {
  nId: number;
  stName: string;
}

/** What has no name yet isn't sent. */
export function keyed<const C extends Columns>(path: string, columns: C): KeyedColumn<Fields<C> & Entry> {
  type T = Fields<C> & Entry;
  const read = (tree: CConfig, name: string) => ({ ...readColumns(columns, tree), nId: Number(name) }) as T;
  return {
    sent: true,
    has: (tree) => tree.IsSubkeyExist(path),
    read(tree) {
      const below = tree.ObtainSubkeyIfExist(path);
      const entries = new Keyed<T>();
      for (const name of below.GetAllSubkeys(false).filter((one) => /^\d+$/.test(one))) {
        entries[Number(name)] = read(below.ObtainSubkey(name), name);
        entries.nMaxId = Math.max(entries.nMaxId, Number(name));
      }
      return entries;
    },
    write(tree, entries, server) {
      for (const [name, entry] of pairsOf(entries)) {
        if (entry.stName) writeColumns(columns, tree.GainSubkey(`${path}\\${name}`), entry, server);
      }
    },
    add(entries, key = entries.nMaxId + 1) {
      entries.nMaxId = Math.max(entries.nMaxId, key);
      entries[key] = read(new CConfig(), String(key));
      return key;
    },
  };
}

// ---- plans of templates and samples ----

/** The server numbers plans and goals; people send them without. */
export const number: Column<string> = {
  ...text("Number"),
  write: (tree, given, server) => tree.WriteString("", "Number", server ? given : ""),
};

export const projects = (path: string) =>
  keyed(path, {
    stNumber: number,
    stName: text("Name"),
    nWeight: dword("Weight"),
    nFocusedOn: dword("Focused on"),
    stBegin: day("Begin"),
    stSchdEnd: day("SchdEnd"),
    stDesc: text("Desc"),
    stResources: text("Resources"),
    stRisks: text("Risks"),
    ...rationed,
  });

export const routines = (path: string) =>
  keyed(path, {
    stNumber: number,
    stName: text("Name"),
    nWeight: dword("Weight"),
    stDesc: text("Desc"),
    iSchdPrd: nested("", {
      nType: dword("SchdPrdType"),
      nValue: dword("SchdPrdValue"),
      stBeginDay: day("Begin Day"),
    }),
    ...rationed,
  });

/** A plan's number as people read it: 2 comes before 10. */
export const GetPlanSortNumber = (number: string): string =>
  number.replace(/\d+/g, (digits) => digits.replace(/^0+(?=\d)/, "").padStart(20, "0"));

/** `column` holds the key by which numbers are sorted. */
export function byNumber<T extends unknown[]>(rows: T[], column: number): T[] {
  SortTable(rows, [{ col: column }]);
  return rows;
}
