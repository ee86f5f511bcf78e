/** A table of settings, such as job positions, with all revisions of its records. */
import { CConfig } from "../src/core/config.ts";
import { copyValue } from "../src/core/config-values.ts";
import { BIT_MANAGE } from "../src/core/permissions.ts";
import type { FullRecord, ListRow, RecordClass } from "../src/core/record.ts";
import { type RestrictedPart, redactForReader } from "./restricted-parts.ts";
import { type ApiCall, Refusal, type Routes, requirePermission } from "./routes.ts";
import { makeTree } from "./trees.ts";

/**
 * A complete copy of the record's values at one time, not a difference from the revision before.
 */
interface Revision {
  timeMicros: number;
  operatorId: number;
  tree: CConfig;
}

export interface TableDeclaration<F extends FullRecord> {
  /** Beginning of the routes' paths, for example "/KVB/DAPI/HR/JobPos". */
  path: string;
  /** Key of the permissions, for example "#hr.jobpos.". Changing the table needs the permission to manage it. */
  right: string;
  restrictedParts: RestrictedPart[];
  row: RecordClass<ListRow>;
  record: RecordClass<F>;
  /** Returns the texts to search by; by default the name. The first one must be unique. */
  searchTexts?(record: F): string[];
  /** Error id for a missing record, if the table has its own. */
  notFoundError?: string;
  /** Error id for a record whose name is taken, if the table has its own. */
  duplicateError?: string;
  /** Sample records; their ids are 1, 2, 3… */
  sampleRecords: Partial<F>[];
  advancedOptions?: CConfig;
}

/**
 * Keeps a history for each record and answers the client's calls from it. Adding and resetting
 * both end in `storeRevision`, which appends; reading picks the latest revision, or the one valid
 * at a given time.
 */
export class PracticeTable<F extends FullRecord> {
  private readonly declaration: TableDeclaration<F>;
  /**
   * Each history is sorted from oldest to newest and has at least one revision, since an id is
   * entered together with its first. `storeRevision` relies on this when it reads the last
   * element.
   */
  private readonly revisionsById = new Map<number, Revision[]>();
  private advancedOptions: CConfig;
  /**
   * Shared by all records of the table, so that no two revisions have the same time.
   */
  private lastRevisionTimeMicros = 0;

  constructor(declaration: TableDeclaration<F>) {
    this.declaration = declaration;
    this.advancedOptions = declaration.advancedOptions ?? new CConfig();
    declaration.sampleRecords.forEach((sampleRecord, index) => {
      // `Object.assign` keeps the class's defaults for fields that a sample lacks. Samples pass
      // the same check for unique names as later changes, so a duplicate makes the constructor
      // throw.
      this.storeRevision(Object.assign(new declaration.record(index + 1), sampleRecord), 4);
    });
  }

  /** Returns the current revision of a record. */
  get(id: number): F | undefined {
    const tree = this.revisionsById.get(id)?.at(-1)?.tree;
    return tree && new this.declaration.record(id, tree);
  }

  /** Writes the rows of the table as they were at the time `asOfMicros`. */
  writeRows(asOfMicros = Number.POSITIVE_INFINITY, tree = new CConfig()): CConfig {
    for (const id of this.revisionsById.keys()) {
      // A record that was created after `asOfMicros` has no revision yet at that time, and is left
      // out.
      const revision = this.revisionAt(id, asOfMicros);
      if (revision) new this.declaration.row(id, revision.tree).write(tree.GainSubkey(`Content\\${id}`), true);
    }
    return tree;
  }

  writeTo(tree: CConfig): void {
    tree.insertWithoutCopying("AdvOpt", this.advancedOptions);
    this.writeRows(undefined, tree);
  }

  /**
   * Builds the handlers anew at each access. They are arrow functions, so `this` stays the table
   * when the server calls them, and they read its state at the time of the call.
   */
  get routes(): Routes {
    const { path, right, restrictedParts } = this.declaration;
    // A time of 0, or one that isn't a number, selects the latest revision, because `||` replaces
    // both 0 and NaN.
    const readRevisionTimeMicros = (body: CConfig) =>
      Number(body.ReadQWord("", "To Point")) || Number.POSITIVE_INFINITY;
    const redactRecord = (call: ApiCall, tree: CConfig) => redactForReader(call, right, restrictedParts, tree);
    const getRedactedRecord = (call: ApiCall) =>
      redactRecord(call, this.findRevision(call.body, readRevisionTimeMicros(call.body)).tree);
    return {
      [`GET ${path}/RetriveList`]: () => this.writeRows(),
      [`POST ${path}/Get`]: getRedactedRecord,
      [`POST ${path}/Add`]: (call) => {
        this.requireManagePermission(call);
        // One more than the highest id: after 1, 2 and 5 comes 6. The 0 makes the first id 1 in an
        // empty table.
        const id = Math.max(0, ...this.revisionsById.keys()) + 1;
        this.storeRevision(new this.declaration.record(id, call.body), call.user.id);
        return makeTree({ ID: id });
      },
      [`POST ${path}/Reset`]: (call) => {
        this.requireManagePermission(call);
        // Must come before storing: it refuses an unknown id, for which `storeRevision` would
        // otherwise start a new history.
        const { tree } = this.findRevision(call.body);
        // keep the computed values, whose names begin with "_": clients don't send them
        tree.forEachValue((_, name) => {
          if (name.startsWith("_")) copyValue(tree, call.body, name);
        });
        this.storeRevision(new this.declaration.record(call.body.ReadDWord("", "ID"), call.body), call.user.id);
      },
      [`DELETE ${path}/Remove`]: (call) => {
        this.requireManagePermission(call);
        // Called just for its refusal if the record doesn't exist.
        this.findRevision(call.body);
        // The whole history goes, so the record also disappears from lists of earlier times.
        this.revisionsById.delete(call.body.ReadDWord("", "ID"));
      },
      // Nothing to do: `storeRevision` computes the search text whenever it stores a record.
      [`PUT ${path}/RecalcAllSearchingPhrases`]: () => undefined,
      [`GET ${path}/GetAdvOpt`]: () => this.advancedOptions,
      [`PUT ${path}/SetAdvOpt`]: (call) => {
        this.requireManagePermission(call);
        // Replaces the options as a whole. Unlike records, they have no revisions.
        this.advancedOptions = call.body;
      },
      [`POST ${path}/RetriveListRev`]: ({ body }) => this.writeRows(readRevisionTimeMicros(body)),
      [`POST ${path}/GetRev`]: getRedactedRecord,
      [`POST ${path}/GetMinInfoRev`]: getRedactedRecord,
      [`POST ${path}/GetRevLst`]: ({ body }) => this.listRevisions(body),
      [`POST ${path}/GetDiffBrief`]: (call) => this.describeChanges(call.body, (tree) => redactRecord(call, tree)),
    };
  }

  /**
   * The limit is inclusive. With revisions at 100 and 200, the time 150 gives the first, 200 the
   * second, and 50 none.
   */
  private revisionAt(id: number, asOfMicros: number): Revision | undefined {
    return this.revisionsById.get(id)?.findLast(({ timeMicros }) => timeMicros <= asOfMicros);
  }

  /**
   * Refuses with 404 both an unknown id and a record that didn't exist yet at the given time.
   */
  private findRevision(body: CConfig, asOfMicros = Number.POSITIVE_INFINITY): Revision {
    const revision = this.revisionAt(body.ReadDWord("", "ID"), asOfMicros);
    if (!revision) throw new Refusal(this.declaration.notFoundError ?? "err.websvo.no_record", "", 404);
    return revision;
  }

  private requireManagePermission(call: ApiCall): void {
    requirePermission(call, this.declaration.right, BIT_MANAGE);
  }

  /**
   * Checks the name before it changes anything in the table, so a refused record leaves no trace
   * there. It sets the time stamps and the search text itself, overwriting what the client sent.
   */
  private storeRevision(record: F, operatorId: number): void {
    const searchTextsOf = this.declaration.searchTexts ?? (({ stName }: F & { stName?: string }) => [stName!]);
    const searchTexts = searchTextsOf(record); // the first one must be unique
    for (const [id, history] of this.revisionsById) {
      // Only current revisions count: a name that a record has given up is free again.
      const [taken] = searchTextsOf(new this.declaration.record(id, history.at(-1)!.tree));
      // The record's own id is exempt, or it couldn't be saved again under an unchanged name.
      if (id !== record.nId && taken === searchTexts[0]) {
        throw new Refusal(this.declaration.duplicateError ?? "err.websvo.duplicated", taken);
      }
    }
    const history = this.revisionsById.get(record.nId) ?? [];
    // The clock has steps of 1000 here, so two changes within a millisecond would get equal times.
    // If the last time was 5,000,000 and the clock still says 5000 ms, the result is 5,000,001.
    // Times also keep rising if the clock is set back.
    const timeMicros = Math.max(this.lastRevisionTimeMicros + 1, Date.now() * 1000);
    this.lastRevisionTimeMicros = timeMicros;
    record.stTimestamp = String(timeMicros);
    // The time of the first revision, which for a new record is this one.
    record.stCreated = String(history[0]?.timeMicros ?? timeMicros);
    record._stSp = searchTexts.join(" ").toLowerCase();
    const tree = record.write(new CConfig(), true);
    this.revisionsById.set(record.nId, [...history, { timeMicros, operatorId, tree }]);
  }

  /**
   * Returns a page of a record's history, the newest first. An unknown id gives an empty tree, not
   * a refusal.
   */
  private listRevisions(body: CConfig): CConfig {
    const tree = new CConfig();
    const offset = body.ReadDWord("", "Offset");
    const upperTimeLimitMicros = Number(body.ReadQWord("", "Before")) || Number.POSITIVE_INFINITY;
    const history = this.revisionsById.get(body.ReadDWord("", "ID")) ?? [];
    // The limit is exclusive: with times 1, 2 and 3, "Before" 3 gives 2 and 1. `filter` makes a
    // new array, so `reverse` doesn't disturb the stored order.
    const earlierRevisions = history.filter(({ timeMicros }) => timeMicros < upperTimeLimitMicros).reverse();
    earlierRevisions
      .slice(offset, offset + body.ReadDWord("", "Limit", 30))
      .forEach(({ timeMicros, operatorId }, index) => {
        // Keys continue across pages: with an offset of 30 the first row is "30".
        const rowKey = String(offset + index);
        tree.Replace(rowKey, makeTree({ Timestamp: BigInt(timeMicros), Operator: operatorId, WfID: 0n }));
      });
    return tree;
  }

  /** Lists the values that a revision has changed. */
  private describeChanges(body: CConfig, redactRecord: (tree: CConfig) => CConfig): CConfig {
    const history = this.revisionsById.get(body.ReadDWord("", "ID")) ?? [];
    const revisionIndex = history.findIndex(({ timeMicros }) => timeMicros === Number(body.ReadQWord("", "Revision")));
    // The first revision has no predecessor, so it is compared with an empty tree and its values
    // appear as new. An unknown revision has the index -1: both trees are empty, and so is the
    // brief. Redacting comes before comparing, so that the brief is made from what this reader may
    // see.
    const [now, past] = [revisionIndex, revisionIndex - 1].map((place) =>
      redactRecord(history[place]?.tree ?? new CConfig()),
    ) as [CConfig, CConfig];
    const changes = now.listValueNames().flatMap(({ stKey, stValue }) => {
      const [from, to] = [past, now].map((tree) => String(tree.ReadRawValue(stKey, stValue) ?? ""));
      // The time stamp differs in each revision and would appear in every brief.
      return from === to || /^(Timestamp|_SP)$/.test(stValue) ? [] : [`${stKey}${stValue}: ${from} → ${to}`];
    });
    return makeTree({ Brief: changes.join("\n") });
  }
}

/** Returns the routes of several tables, and one that returns all tables, each under its name. */
export function createTableRoutes(
  path: string,
  tables: Record<string, Pick<PracticeTable<never>, "routes" | "writeTo">>,
): Routes {
  const batchRoutes: Routes = {
    [`GET ${path}/BatchRetriveList`]: () => {
      const tree = new CConfig();
      for (const [name, table] of Object.entries(tables)) table.writeTo(tree.GainSubkey(name));
      return tree;
    },
  };
  // Merges by path, where a later table replaces equal keys, so each table needs a path of its
  // own.
  return Object.assign(batchRoutes, ...Object.values(tables).map(({ routes }) => routes));
}
