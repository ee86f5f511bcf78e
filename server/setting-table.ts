/** A table of settings, such as job positions, with all revisions of its records. */
import { CConfig } from "../src/core/config.ts";
import { copyValue } from "../src/core/config-values.ts";
import { BIT_MANAGE } from "../src/core/permissions.ts";
import type { FullRecord, ListRow, RecordClass } from "../src/core/record.ts";
import { type Area, type Call, Refusal, requirePermission } from "./area.ts";
import { type RestrictedPart, redactForReader } from "./restricted-parts.ts";
import { values } from "./trees.ts";

interface Revision {
  time: number;
  operator: number;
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
  names?(record: F): string[];
  /** Error id for a missing record, if the table has its own. */
  notFoundError?: string;
  /** Error id for a record whose name is taken, if the table has its own. */
  duplicateError?: string;
  /** Sample records; their ids are 1, 2, 3… */
  seeds: Partial<F>[];
  advOpt?: CConfig;
}

export class PracticeTable<F extends FullRecord> {
  private readonly declaration: TableDeclaration<F>;
  private readonly histories = new Map<number, Revision[]>();
  private advOpt: CConfig;
  private lastTime = 0;

  constructor(declaration: TableDeclaration<F>) {
    this.declaration = declaration;
    this.advOpt = declaration.advOpt ?? new CConfig();
    declaration.seeds.forEach((seed, index) => {
      this.store(Object.assign(new declaration.record(index + 1), seed), 4);
    });
  }

  /** Returns the current revision of a record. */
  get(id: number): F | undefined {
    const tree = this.histories.get(id)?.at(-1)?.tree;
    return tree && new this.declaration.record(id, tree);
  }

  /** Writes the rows of the table as they were at the time `point`, in microseconds. */
  list(point = Number.POSITIVE_INFINITY, tree = new CConfig()): CConfig {
    for (const id of this.histories.keys()) {
      const revision = this.revisionAt(id, point);
      if (revision) new this.declaration.row(id, revision.tree).write(tree.GainSubkey(`Content\\${id}`), true);
    }
    return tree;
  }

  writeTo(tree: CConfig): void {
    tree.Insert("AdvOpt", this.advOpt);
    this.list(undefined, tree);
  }

  get area(): Area {
    const { path, right, restrictedParts } = this.declaration;
    const point = (body: CConfig) => Number(body.ReadQWord("", "To Point")) || Number.POSITIVE_INFINITY;
    const redacted = (call: Call, tree: CConfig) => redactForReader(call, right, restrictedParts, tree);
    const get = (call: Call) => redacted(call, this.find(call.body, point(call.body)).tree);
    return {
      [`GET ${path}/RetriveList`]: () => this.list(),
      [`POST ${path}/Get`]: get,
      [`POST ${path}/Add`]: (call) => {
        this.requireManagePermission(call);
        const id = Math.max(0, ...this.histories.keys()) + 1;
        this.store(new this.declaration.record(id, call.body), call.user.id);
        return values({ ID: id });
      },
      [`POST ${path}/Reset`]: (call) => {
        this.requireManagePermission(call);
        const { tree } = this.find(call.body);
        // keep the computed values, whose names begin with "_": clients don't send them
        tree.EnumValue((_, name) => {
          if (name.startsWith("_")) copyValue(tree, call.body, name);
        });
        this.store(new this.declaration.record(call.body.ReadDWord("", "ID"), call.body), call.user.id);
      },
      [`DELETE ${path}/Remove`]: (call) => {
        this.requireManagePermission(call);
        this.find(call.body);
        this.histories.delete(call.body.ReadDWord("", "ID"));
      },
      [`PUT ${path}/RecalcAllSearchingPhrases`]: () => undefined,
      [`GET ${path}/GetAdvOpt`]: () => this.advOpt,
      [`PUT ${path}/SetAdvOpt`]: (call) => {
        this.requireManagePermission(call);
        this.advOpt = call.body;
      },
      [`POST ${path}/RetriveListRev`]: ({ body }) => this.list(point(body)),
      [`POST ${path}/GetRev`]: get,
      [`POST ${path}/GetMinInfoRev`]: get,
      [`POST ${path}/GetRevLst`]: ({ body }) => this.revisions(body),
      [`POST ${path}/GetDiffBrief`]: (call) => this.difference(call.body, (tree) => redacted(call, tree)),
    };
  }

  private revisionAt(id: number, point: number): Revision | undefined {
    return this.histories.get(id)?.findLast(({ time }) => time <= point);
  }

  private find(body: CConfig, point = Number.POSITIVE_INFINITY): Revision {
    const revision = this.revisionAt(body.ReadDWord("", "ID"), point);
    if (!revision) throw new Refusal(this.declaration.notFoundError ?? "err.websvo.no_record", "", 404);
    return revision;
  }

  private requireManagePermission(call: Call): void {
    requirePermission(call, this.declaration.right, BIT_MANAGE);
  }

  private store(record: F, operator: number): void {
    const namesOf = this.declaration.names ?? (({ stName }: F & { stName?: string }) => [stName!]);
    const names = namesOf(record);
    for (const [id, history] of this.histories) {
      const [taken] = namesOf(new this.declaration.record(id, history.at(-1)!.tree));
      if (id !== record.nId && taken === names[0]) {
        throw new Refusal(this.declaration.duplicateError ?? "err.websvo.duplicated", taken);
      }
    }
    const history = this.histories.get(record.nId) ?? [];
    const time = Math.max(this.lastTime + 1, Date.now() * 1000);
    this.lastTime = time;
    record.stTimestamp = String(time);
    record.stCreated = String(history[0]?.time ?? time);
    record._stSp = names.join(" ").toLowerCase();
    const tree = record.write(new CConfig(), true);
    this.histories.set(record.nId, [...history, { time, operator, tree }]);
  }

  private revisions(body: CConfig): CConfig {
    const tree = new CConfig();
    const offset = body.ReadDWord("", "Offset");
    const before = Number(body.ReadQWord("", "Before")) || Number.POSITIVE_INFINITY;
    const history = this.histories.get(body.ReadDWord("", "ID")) ?? [];
    const found = history.filter(({ time }) => time < before).reverse();
    found.slice(offset, offset + body.ReadDWord("", "Limit", 30)).forEach(({ time, operator }, index) => {
      const name = String(offset + index);
      tree.Replace(name, values({ Timestamp: BigInt(time), Operator: operator, WfID: 0n }));
    });
    return tree;
  }

  /** Lists the values that a revision has changed. */
  private difference(body: CConfig, redacted: (tree: CConfig) => CConfig): CConfig {
    const history = this.histories.get(body.ReadDWord("", "ID")) ?? [];
    const index = history.findIndex(({ time }) => time === Number(body.ReadQWord("", "Revision")));
    const [now, past] = [index, index - 1].map((place) => redacted(history[place]?.tree ?? new CConfig())) as [
      CConfig,
      CConfig,
    ];
    const changes = now.GetAllValues().flatMap(({ stKey, stValue }) => {
      const [from, to] = [past, now].map((tree) => String(tree.ReadRawValue(stKey, stValue) ?? ""));
      return from === to || /^(Timestamp|_SP)$/.test(stValue) ? [] : [`${stKey}${stValue}: ${from} → ${to}`];
    });
    return values({ Brief: changes.join("\n") });
  }
}

/** Returns the routes of several tables, and one that returns all tables, each under its name. */
export function tableCalls(path: string, tables: Record<string, Pick<PracticeTable<never>, "area" | "writeTo">>): Area {
  const calls: Area = {
    [`GET ${path}/BatchRetriveList`]: () => {
      const tree = new CConfig();
      for (const [name, table] of Object.entries(tables)) table.writeTo(tree.GainSubkey(name));
      return tree;
    },
  };
  return Object.assign(calls, ...Object.values(tables).map(({ area }) => area));
}
