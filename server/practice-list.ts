/** A list that clients load page by page, such as job postings, lessons, payslips or notices. */
import { CConfig } from "../src/core/config.ts";
import { BIT_MANAGE } from "../src/core/permissions.ts";
import { type Columns, type RecordClass, type Row, readColumns, type ValuesOf } from "../src/core/record.ts";
import type { Company, Person } from "./company.ts";
import { matchesQuery, type QueryFields } from "./query.ts";
import { type RestrictedPart, redactForReader } from "./restricted-parts.ts";
import { type ApiCall, Refusal, type Routes, requirePermission } from "./routes.ts";

const maxPageSize = 200;

export interface ListDeclaration<F extends Row, C extends Columns> {
  /** Beginning of the routes' paths, for example "/KVB/DAPI/HR/TRN/SVO/Lesson". */
  path: string;
  row: RecordClass<Row>;
  record: RecordClass<F>;
  /** Key of the permissions, for example "#hr.trn.lesson.". Removing a record needs the permission to manage it. */
  right?: string;
  restrictedParts?: RestrictedPart[];
  /** Columns of the filters. A record matches if its members of the same names have equal values. */
  filters?: C;
  /** Checks the filters that need more than an equal value. */
  matchesFilters?(record: F, filters: Partial<ValuesOf<C>>, call: ApiCall): boolean;
  /** By default, everybody may read every record. */
  mayRead?(record: F, user: Person): boolean;
  /** By default, the newest record comes first. */
  order?(a: F, b: F): number;
  /** Fields of the advanced query, by their ids. */
  query?: QueryFields<F>;
}

export class PracticeList<F extends Row, const C extends Columns = Columns> {
  private readonly company: Company;
  private readonly declaration: ListDeclaration<F, C>;
  /** Records are stored as trees, so that a change that throws half way leaves them as they were. */
  private readonly recordTreeById = new Map<string, CConfig>();

  constructor(company: Company, declaration: ListDeclaration<F, C>) {
    this.company = company;
    this.declaration = declaration;
  }

  /** Returns the new record's id. */
  add(values: Partial<F>, time = Date.now()): string {
    const id = this.company.createId();
    this.storeRecord(id, Object.assign(new this.declaration.record(id), values), time);
    return id;
  }

  /** Throws if there is no such record, or if `user` may not read it. */
  get(id: string, user?: Person): F {
    const tree = this.recordTreeById.get(id);
    if (!tree || (user && !this.mayRead(id, user))) {
      throw new Refusal("err.websvo.no_record", id, 404);
    }
    return new this.declaration.record(id, tree);
  }

  /** True if the user may read the record and its files. */
  mayRead(id: string, user: Person): boolean {
    const tree = this.recordTreeById.get(id);
    return tree !== undefined && (this.declaration.mayRead?.(new this.declaration.record(id, tree), user) ?? true);
  }

  /** If `edit` throws, the record stays as it was. */
  change(id: string, edit: (record: F) => void): F {
    const record = this.get(id);
    edit(record);
    this.storeRecord(id, record, Date.now());
    return record;
  }

  remove(id: string): void {
    this.recordTreeById.delete(id);
  }

  /** Returns all records, the oldest first. */
  entries(): [id: string, record: F][] {
    return [...this.recordTreeById].map(([id, tree]) => [id, new this.declaration.record(id, tree)]);
  }

  get routes(): Routes {
    const { path, right = "", restrictedParts = [], matchesFilters } = this.declaration;
    return {
      [`POST ${path}/RetriveList`]: (call) => {
        const filters = this.readFilters(call.body);
        const isMatch = (record: F) =>
          this.matchesFilterValues(record, filters) && (matchesFilters?.(record, filters, call) ?? true);
        return this.makePage(call, call.body, isMatch);
      },
      [`POST ${path}/Query`]: (call) => {
        const queries = call.body.listSubkeyNames(false).map((key) => call.body.ObtainSubkey(key));
        const pageRange = queries.find((query) => query.IsValueExist("", "Limit")) ?? new CConfig();
        const isMatch = (record: F) =>
          queries.every((query) => matchesQuery(this.declaration.query ?? {}, query, record));
        return this.makePage(call, pageRange, isMatch);
      },
      [`POST ${path}/Get`]: (call) => {
        const id = call.body.ReadQWord("", "ID");
        this.get(id, call.user);
        return redactForReader(call, right, restrictedParts, this.recordTreeById.get(id)!);
      },
      [`DELETE ${path}/Remove`]: (call) => {
        const id = call.body.ReadQWord("", "ID");
        this.get(id, call.user);
        requirePermission(call, right, BIT_MANAGE);
        this.remove(id);
      },
    };
  }

  private storeRecord(id: string, record: F, time: number): void {
    const tree = record.write(this.recordTreeById.get(id)?.copySubtree() ?? new CConfig(), true);
    tree.WriteQWord("", "ID", id);
    tree.WriteQWord("", "Timestamp", String(time * 1000));
    this.recordTreeById.set(id, tree);
  }

  /** Reads only the filters that the client has sent, because the others would be read as 0. */
  private readFilters(body: CConfig): Partial<ValuesOf<C>> {
    const sentFilterColumns = Object.entries(this.declaration.filters ?? {}).filter(([, column]) => column.has(body));
    return readColumns(Object.fromEntries(sentFilterColumns), body) as Partial<ValuesOf<C>>;
  }

  private matchesFilterValues(record: F, filters: object): boolean {
    return Object.entries(filters).every(([member, value]) => {
      const recordValue: unknown = Reflect.get(record, member);
      return recordValue === undefined || recordValue === value;
    });
  }

  private makePage(call: ApiCall, pageRange: CConfig, isMatch: (record: F) => boolean): CConfig {
    const { order, row } = this.declaration;
    const matchingRecords = this.entries().filter(([id, record]) => this.mayRead(id, call.user) && isMatch(record));
    if (order) matchingRecords.sort(([, a], [, b]) => order(a, b));
    else matchingRecords.reverse();
    const offset = pageRange.ReadDWord("", "Offset");
    const limit = Math.min(pageRange.ReadDWord("", "Limit", 20), maxPageSize);
    const response = new CConfig();
    matchingRecords.slice(offset, offset + limit).forEach(([id], index) => {
      const rowTree = response.GainSubkey(String(index));
      new row(id, this.recordTreeById.get(id)).write(rowTree, true);
      rowTree.WriteQWord("", "ID", id);
    });
    return response;
  }
}
