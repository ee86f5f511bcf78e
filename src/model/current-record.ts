import type { CConfig } from "../core/config.ts";
import type { Id, RecordClass, Row } from "../core/record.ts";
import type { Operation } from "./service.ts";

/**
 * The record that is being shown or edited. All responses are read into the same object. So screens that hold it show
 * the new values, and saving sends their changes. A late response never overwrites a record that was opened later.
 */
export class CurrentRecord<F extends Row> {
  private record: F | undefined;
  private readonly make: () => RecordClass<F>;
  private lastRequest = 0;
  /** Responses to earlier requests are outdated: they don't change the record. */
  private firstValidRequest = 0;
  private loadCount = 0;

  constructor(make: () => RecordClass<F>) {
    this.make = make;
  }

  /** @param bNew starts a new record */
  readonly get = (bNew = false): F | undefined => (bNew ? this.replace(new (this.make())()) : this.record);

  /** Sets another record. Responses to earlier requests don't change it. */
  replace(record: F): F {
    this.record = record;
    this.firstValidRequest = this.lastRequest + 1;
    return record;
  }

  /**
   * Wraps a request that loads the record. `take` reads the response. It returns the current record, or a separate one
   * if another record was opened in the meantime.
   */
  loadWith<A extends unknown[], V>(
    request: (take: (id: Id, response: CConfig) => F) => Operation<A, V>,
  ): Operation<A, V> {
    return (...args) => {
      this.record ??= new (this.make())();
      this.lastRequest += 1;
      const ownNumber = this.lastRequest;
      const take = (id: Id, response: CConfig): F => {
        const isValid = ownNumber >= this.firstValidRequest;
        const record = isValid ? this.record! : new (this.make())();
        if (isValid) {
          this.firstValidRequest = ownNumber;
          this.loadCount += 1;
        }
        record.Import(id, response);
        return record;
      };
      return request(take)(...args);
    };
  }

  /**
   * Wraps a request whose response changes some members of the record, such as its new id. The change is dropped if the
   * record has been loaded again in the meantime. `getTarget` returns the record to change. By default, this is the
   * current record.
   */
  updateWith<A extends unknown[], V>(
    request: (update: (change: (record: F) => void) => void) => Operation<A, V>,
    getTarget = (): F | undefined => this.record ?? this.get(true),
  ): Operation<A, V> {
    return (...args) => {
      const record = getTarget();
      const { loadCount: countBefore } = this;
      const update = (change: (record: F) => void): void => {
        if (record && (record !== this.record || countBefore === this.loadCount)) change(record);
      };
      return request(update)(...args);
    };
  }
}
