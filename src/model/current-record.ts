/** The record that screens work on. An answer that comes late never replaces a newer choice. */
export class CurrentRecord<F> {
  record: F | undefined;
  private asked = 0;
  private taken = 0;

  choose(record: F): F {
    this.record = record;
    this.taken = this.asked + 1;
    return record;
  }

  /** For a record that is being asked for: what to do with it when it comes. */
  await(): (record: F) => F {
    this.asked += 1;
    const turn = this.asked;
    return (record) => {
      if (turn >= this.taken) {
        this.taken = turn;
        this.record = record;
      }
      return record;
    };
  }
}
