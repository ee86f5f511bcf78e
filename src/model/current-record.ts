import type { CConfig } from "../core/config.ts";
import type { Id, RecordClass, Row } from "../core/record.ts";
import type { Operation } from "./service.ts";

/**
 * The record that screens work on. It is filled in place: whoever holds it sees the new values, and what they change is
 * what a save sends. An answer that comes late never lands on a record that was begun meanwhile.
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

  /** With `bNew` one that has just been begun. */
  readonly get = (bNew = false): F | undefined => (bNew ? this.choose(new (this.make())()) : this.record);

  /** From now on answers to older questions are of no use. */
  choose(record: F): F {
    this.record = record;
    this.taken = this.asked + 1;
    return record;
  }

  /**
   * For requests that ask for the record: `take` fills it when it has come. Whoever asked gets the current record, or one
   * of their own when another was chosen meanwhile.
   */
  loads<A extends unknown[], V>(request: (take: (id: Id, answer: CConfig) => F) => Operation<A, V>): Operation<A, V> {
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
   * For requests whose answer tells something about the record as it is now: nothing, when it has been filled with another
   * one by then. Where there is none, one begins; whoever wants none says so by `about`.
   */
  tells<A extends unknown[], V>(
    request: (tell: (change: (record: F) => void) => void) => Operation<A, V>,
    about = (): F | undefined => this.record ?? this.get(true),
  ): Operation<A, V> {
    return (...args) => {
      const record = about();
      const { fillings } = this;
      const tell = (change: (record: F) => void): void => {
        if (record && (record !== this.record || fillings === this.fillings)) change(record);
      };
      return request(tell)(...args);
    };
  }
}
