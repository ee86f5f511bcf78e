import type { CConfig } from "../core/config.ts";
import type { Id, RecordClass, Row } from "../core/record.ts";
import type { Operation } from "./service.ts";

/**
 * The record that is being shown or edited. Responses fill the same object, so screens that hold it show the new values,
 * and saving sends what they have changed. A late response never overwrites a record that was opened later.
 */
export class CurrentRecord<F extends Row> {
  private record: F | undefined;
  private readonly make: () => RecordClass<F>;
  private asked = 0;
  private taken = 0;
  private fillings = 0;

  constructor(make: () => RecordClass<F>) {
    this.make = make;
  }

  /** @param bNew starts a new record */
  readonly get = (bNew = false): F | undefined => (bNew ? this.replace(new (this.make())()) : this.record);

  /** Sets another record; responses to earlier requests no longer change it. */
  replace(record: F): F {
    this.record = record;
    this.taken = this.asked + 1;
    return record;
  }

  /**
   * Wraps a request that loads the record: `take` imports the response. The caller gets the current record, or a separate
   * one if another record was opened in the meantime.
   */
  loadWith<A extends unknown[], V>(
    request: (take: (id: Id, answer: CConfig) => F) => Operation<A, V>,
  ): Operation<A, V> {
    return (...args) => {
      this.record ??= new (this.make())();
      this.asked += 1;
      const turn = this.asked;
      const take = (id: Id, answer: CConfig): F => {
        const isNewest = turn >= this.taken;
        const record = isNewest ? this.record! : new (this.make())();
        if (isNewest) {
          this.taken = turn;
          this.fillings += 1;
        }
        record.Import(id, answer);
        return record;
      };
      return request(take)(...args);
    };
  }

  /**
   * Wraps a request whose response changes some members of the record, such as its new id. The change is dropped if the
   * record has been loaded again in the meantime. `about` returns the record to change; by default, the current or a new one.
   */
  updateWith<A extends unknown[], V>(
    request: (update: (change: (record: F) => void) => void) => Operation<A, V>,
    about = (): F | undefined => this.record ?? this.get(true),
  ): Operation<A, V> {
    return (...args) => {
      const record = about();
      const { fillings } = this;
      const update = (change: (record: F) => void): void => {
        if (record && (record !== this.record || fillings === this.fillings)) change(record);
      };
      return request(update)(...args);
    };
  }
}
