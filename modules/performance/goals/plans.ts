/** Columns that employees' goals, templates and samples share: plans, their scoring and their reviewers. */
import {
  CConfig,
  type Column,
  type Columns,
  day,
  double,
  dword,
  exists,
  mapColumn,
  nested,
  readColumns,
  SortTable,
  sentIfGiven,
  text,
  type ValuesOf,
  values,
  withDefault,
  writeColumns,
} from "#records";

// ---- reviewers and co-workers ----

/**
 * A group of reviewers or co-workers, and the weight of their scores. The type "D" means the department with this id.
 * The type "D," has no id and means the employee's own department. Groups from the server begin with the name of their
 * stored value.
 */
export type WeightedPeopleGroup = readonly [
  ...name: string[],
  type: string,
  id: string | number,
  weight: string | number,
];

function parsePeopleGroup(name: string, stored: string): WeightedPeopleGroup {
  const [type = "", id = "", weight = ""] = stored.split(",");
  return [name, type === "D" && id === "" ? "D," : type, id, weight];
}

function formatPeopleGroup(entry: WeightedPeopleGroup): string {
  const [type, id, weight] = entry.slice(-3);
  return type === "D," && id === "" ? `D,,${weight}` : [type, id, weight].join(",");
}

/** Column with groups of people. A stored group's name is its index in the array. Gaps in the array aren't sent. */
export const makePeopleGroupsColumn = (path: string): Column<readonly WeightedPeopleGroup[]> =>
  mapColumn(
    values(path, text, 2),
    (stored) => {
      const groups: WeightedPeopleGroup[] = [];
      for (const [name, entry] of stored) groups[Number(name)] = parsePeopleGroup(name, entry);
      return groups;
    },
    (entries) => entries.filter(Boolean).map((entry): [string, string] => ["", formatPeopleGroup(entry)]),
  );

// ---- scores by quantity ----

/** Scores for three quantities, and the quantity that scores 0. */
export const quantityScoreColumns = {
  nZeroScoreQuantity: withDefault(double("Zero score quantity"), 0),
  nThresholdQuantity: withDefault(double("Threshold quantity"), 0),
  nThresholdScore: withDefault(dword("Threshold score"), 0),
  nScheduledQuantity: withDefault(double("Scheduled quantity"), 0),
  nScheduledScore: withDefault(dword("Scheduled score"), 0),
  nChallengeQuantity: withDefault(double("Challenge quantity"), 0),
  nChallengeScore: withDefault(dword("Challenge score"), 0),
  stUnit: withDefault(text("Unit"), ""),
};

/** Plans that have these values are scored by quantity. */
export const optionalQuantityScoreColumns = {
  bExistRation: exists("Ration"),
  iRation: sentIfGiven(nested("Ration", quantityScoreColumns)),
};

// ---- numbered entries ----

/** Entries by numeric key. A new entry gets the next number, also if the last entry has been removed. */
export class NumberedEntries<T> {
  [key: number]: T | undefined;
  nMaxId = 0;
}

const listEntriesWithKeys = <T>(entries: NumberedEntries<T>): [key: string, entry: T][] =>
  Object.entries(entries).filter((pair): pair is [string, T] => /^\d+$/.test(pair[0]) && Boolean(pair[1]));
/** Returns the entries without their keys. */
export const listEntries = <T>(entries?: NumberedEntries<T>): T[] =>
  entries ? listEntriesWithKeys(entries).map(([, entry]) => entry) : [];

interface NumberedEntriesColumn<T> extends Column<NumberedEntries<T>> {
  /** Adds an empty entry and returns its key. */
  addEmptyEntry(entries: NumberedEntries<T>, key?: number): number;
}

interface NamedEntry {
  nId: number;
  stName: string;
}

/** Column with numbered entries. Entries without a name aren't sent. */
export function makeNumberedEntriesColumn<const C extends Columns>(
  path: string,
  columns: C,
): NumberedEntriesColumn<ValuesOf<C> & NamedEntry> {
  type NumberedEntry = ValuesOf<C> & NamedEntry;
  const readEntry = (tree: CConfig, name: string) =>
    ({ ...readColumns(columns, tree), nId: Number(name) }) as NumberedEntry;
  return {
    sent: true,
    has: (tree) => tree.IsSubkeyExist(path),
    read(tree) {
      const entriesTree = tree.getSubkeyOrEmpty(path);
      const entries = new NumberedEntries<NumberedEntry>();
      for (const entryId of entriesTree.listSubkeyNames(false).filter((one) => /^\d+$/.test(one))) {
        entries[Number(entryId)] = readEntry(entriesTree.ObtainSubkey(entryId), entryId);
        entries.nMaxId = Math.max(entries.nMaxId, Number(entryId));
      }
      return entries;
    },
    write(tree, entries, server) {
      for (const [name, entry] of listEntriesWithKeys(entries)) {
        if (entry.stName) writeColumns(columns, tree.GainSubkey(`${path}\\${name}`), entry, server);
      }
    },
    addEmptyEntry(entries, key = entries.nMaxId + 1) {
      entries.nMaxId = Math.max(entries.nMaxId, key);
      entries[key] = readEntry(new CConfig(), String(key));
      return key;
    },
  };
}

// ---- plans of templates and samples ----

/** The number of a plan or goal. The server assigns it, so the client sends "". */
export const planNumberColumn: Column<string> = {
  ...text("Number"),
  write: (tree, given, server) => tree.WriteString("", "Number", server ? given : ""),
};

export const makeProjectsColumn = (path: string) =>
  makeNumberedEntriesColumn(path, {
    stNumber: planNumberColumn,
    stName: text("Name"),
    nWeight: dword("Weight"),
    nFocusedOn: dword("Focused on"),
    stBegin: day("Begin"),
    stSchdEnd: day("SchdEnd"),
    stDesc: text("Desc"),
    stResources: text("Resources"),
    stRisks: text("Risks"),
    ...optionalQuantityScoreColumns,
  });

export const makeRoutineTasksColumn = (path: string) =>
  makeNumberedEntriesColumn(path, {
    stNumber: planNumberColumn,
    stName: text("Name"),
    nWeight: dword("Weight"),
    stDesc: text("Desc"),
    iSchdPrd: nested("", {
      nType: dword("SchdPrdType"),
      nValue: dword("SchdPrdValue"),
      stBeginDay: day("Begin Day"),
    }),
    ...optionalQuantityScoreColumns,
  });

/** Pads all digits with zeros, so that "1.9" comes before "1.10". */
export const planSortKeyOf = (planNumber: string): string =>
  planNumber.replace(/\d+/g, (digits) => digits.replace(/^0+(?=\d)/, "").padStart(20, "0"));

/** @param column index of the cell with the result of `planSortKeyOf` */
export function sortRowsByColumn<T extends unknown[]>(rows: T[], column: number): T[] {
  SortTable(rows, [{ col: column }]);
  return rows;
}
