/** Records that the practice server hands out page by page: postings, lessons, payslips, notices. */
import { CConfig } from "../src/core/config.ts";
import { BIT_MANAGE } from "../src/core/permissions.ts";
import { type Columns, type Fields, type RecordClass, type Row, readColumns } from "../src/core/record.ts";
import { type Area, type Call, Refusal, requirePermission } from "./area.ts";
import type { Company, Person } from "./company.ts";
import { fits, type QueryFields } from "./query.ts";
import { type RestrictedPart, redactForReader } from "./restricted-parts.ts";

const longestPage = 200;

export interface ListDeclaration<F extends Row, C extends Columns> {
  /** "/KVB/DAPI/HR/TRN/SVO/Lesson" */
  path: string;
  row: RecordClass<Row>;
  record: RecordClass<F>;
  /** "#hr.trn.lesson."; whoever manages it may remove records. */
  right?: string;
  restrictedParts?: RestrictedPart[];
  /** The columns of the manager's filters. What a record has under the same member must be equal. */
  filters?: C;
  /** For filters that are more than that. */
  isWanted?(record: F, asked: Partial<Fields<C>>, call: Call): boolean;
  /** Everybody may read a record when this is not given. */
  mayRead?(record: F, user: Person): boolean;
  /** The newest first when this is not given. */
  order?(a: F, b: F): number;
  /** What the advanced query compares, by the fields' ids. */
  query?: QueryFields<F>;
}

export class PracticeList<F extends Row, const C extends Columns = Columns> {
  private readonly company: Company;
  private readonly o: ListDeclaration<F, C>;
  /** As trees: a change that is refused half way has changed nothing. */
  private readonly trees = new Map<string, CConfig>();

  constructor(company: Company, declaration: ListDeclaration<F, C>) {
    this.company = company;
    this.o = declaration;
  }

  /** The new record's id. */
  add(values: Partial<F>, time = Date.now()): string {
    const id = this.company.nextId();
    this.store(id, Object.assign(new this.o.record(id), values), time);
    return id;
  }

  /** With a user, only what they may read. */
  get(id: string, user?: Person): F {
    const tree = this.trees.get(id);
    if (!tree || (user && !this.mayRead(id, user))) {
      throw new Refusal("err.websvo.no_record", id, 404);
    }
    return new this.o.record(id, tree);
  }

  /** Also who may read the record's files. */
  mayRead(id: string, user: Person): boolean {
    const tree = this.trees.get(id);
    return tree !== undefined && (this.o.mayRead?.(new this.o.record(id, tree), user) ?? true);
  }

  /** Nothing changes when `edit` throws. */
  change(id: string, edit: (record: F) => void): F {
    const record = this.get(id);
    edit(record);
    this.store(id, record, Date.now());
    return record;
  }

  remove(id: string): void {
    this.trees.delete(id);
  }

  /** Every record with its id, the first one first. */
  all(): [id: string, record: F][] {
    return [...this.trees].map(([id, tree]) => [id, new this.o.record(id, tree)]);
  }

  get area(): Area {
    const { path, right = "", restrictedParts = [], isWanted } = this.o;
    return {
      [`POST ${path}/RetriveList`]: (call) => {
        const asked = this.asked(call.body);
        const isMeant = (record: F) => this.isEqual(record, asked) && (isWanted?.(record, asked, call) ?? true);
        return this.page(call, call.body, isMeant);
      },
      [`POST ${path}/Query`]: (call) => {
        const queries = call.body.GetAllSubkeys(false).map((key) => call.body.ObtainSubkey(key));
        const limited = queries.find((query) => query.IsValueExist("", "Limit")) ?? new CConfig();
        const isMeant = (record: F) => queries.every((query) => fits(this.o.query ?? {}, query, record));
        return this.page(call, limited, isMeant);
      },
      [`POST ${path}/Get`]: (call) => {
        const id = call.body.ReadQWord("", "ID");
        this.get(id, call.user);
        return redactForReader(call, right, restrictedParts, this.trees.get(id)!);
      },
      [`DELETE ${path}/Remove`]: (call) => {
        const id = call.body.ReadQWord("", "ID");
        this.get(id, call.user);
        requirePermission(call, right, BIT_MANAGE);
        this.remove(id);
      },
    };
  }

  private store(id: string, record: F, time: number): void {
    const tree = record.write(this.trees.get(id)?.Export() ?? new CConfig(), true);
    tree.WriteQWord("", "ID", id);
    tree.WriteQWord("", "Timestamp", String(time * 1000));
    this.trees.set(id, tree);
  }

  /** What was not sent is no filter, not 0. */
  private asked(body: CConfig): Partial<Fields<C>> {
    const sent = Object.entries(this.o.filters ?? {}).filter(([, column]) => column.has(body));
    return readColumns(Object.fromEntries(sent), body) as Partial<Fields<C>>;
  }

  private isEqual(record: F, asked: object): boolean {
    return Object.entries(asked).every(([member, value]) => {
      const own = (record as unknown as Record<string, unknown>)[member];
      return own === undefined || own === value;
    });
  }

  private page(call: Call, asked: CConfig, isMeant: (record: F) => boolean): CConfig {
    const { order, row } = this.o;
    const found = this.all().filter(([id, record]) => this.mayRead(id, call.user) && isMeant(record));
    if (order) found.sort(([, a], [, b]) => order(a, b));
    else found.reverse();
    const offset = asked.ReadDWord("", "Offset");
    const limit = Math.min(asked.ReadDWord("", "Limit", 20), longestPage);
    const answer = new CConfig();
    found.slice(offset, offset + limit).forEach(([id], index) => {
      const tree = answer.GainSubkey(String(index));
      new row(id, this.trees.get(id)).write(tree, true);
      tree.WriteQWord("", "ID", id);
    });
    return answer;
  }
}
