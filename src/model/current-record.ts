import type { RecordClass, Row } from "../core/record.ts";

/**
 * The record that screens work on. It is filled in place: whoever holds it sees the new values, and what they change is
 * what a save sends. An answer that comes late never lands on a record that was begun meanwhile.
 */
export class CurrentRecord<F extends Row> {
  record: F | undefined;
  private asked = 0;
  private taken = 0;
  private fillings = 0;

  /** From now on answers to older questions are of no use. */
  choose(record: F): F {
    this.record = record;
    this.taken = this.asked + 1;
    return record;
  }

  /**
   * For a record that is being asked for: to be called with what fills it when it has come. Whoever asked gets the
   * current record, or one of its own when another was chosen meanwhile.
   */
  await(make: RecordClass<F>): (fill: (record: F) => void) => F {
    this.record ??= new make();
    this.asked += 1;
    const turn = this.asked;
    return (fill) => {
      const isNewest = turn >= this.taken;
      const record = isNewest ? this.record! : new make();
      if (isNewest) {
        this.taken = turn;
        this.fillings += 1;
      }
      fill(record);
      return record;
    };
  }

  /** For what an answer tells about the record as it is now: nothing, when it has been filled with another one by then. */
  sent(): (tell: (record: F) => void) => void {
    const { record, fillings } = this;
    return (tell) => {
      if (record && (record !== this.record || fillings === this.fillings)) tell(record);
    };
  }
}
