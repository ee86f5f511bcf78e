import type { RecordClass, Row } from "../core/record.ts";

/**
 * The record that screens work on. It is filled in place: whoever holds it sees the new values, and what they change is
 * what a save sends. An answer that comes late never lands on a record that was begun meanwhile.
 */
export class CurrentRecord<F extends Row> {
  record: F | undefined;
  private asked = 0;
  private taken = 0;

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
      if (isNewest) this.taken = turn;
      const record = isNewest ? this.record! : new make();
      fill(record);
      return record;
    };
  }
}
