import type { Operation } from "#client";
import type { CConfig, Id, RecordClass, Row } from "#records";

type Take<A> = (answer: CConfig, asked: A) => void;

/** The record that screens work on. It is filled in place: whoever holds it sees the new values. */
export class Current<T extends Row> {
  record: T | undefined;
  private readonly make: RecordClass<T>;
  private turn = 0;

  constructor(make: RecordClass<T>) {
    this.make = make;
  }

  readonly get = (bNew = false): T | undefined => {
    if (bNew) {
      this.record = new this.make();
      this.turn += 1;
    }
    return this.record;
  };

  /** `request` gets what a good answer changes: nothing when another record has been chosen since. */
  loads<A>(request: (take: Take<A>) => Operation<[A]>, idOf: (asked: A) => Id): Operation<[A]> {
    return (asked, ...rest) => {
      this.record ??= new this.make();
      this.turn += 1;
      const { turn } = this;
      const take: Take<A> = (answer) => {
        if (turn === this.turn) this.record!.Import(idOf(asked), answer);
      };
      return request(take)(asked, ...rest);
    };
  }

  /** What a good answer tells goes to the record that was current when somebody asked, unless it holds another by then. */
  creates<A>(
    request: (take: (answer: CConfig) => void) => Operation<[A]>,
    tell: (record: T, answer: CConfig) => void,
  ): Operation<[A]> {
    return (asked, ...rest) => {
      const { record, turn } = this;
      const take = (answer: CConfig) => {
        if (record && (record !== this.record || turn === this.turn)) tell(record, answer);
      };
      return request(take)(asked, ...rest);
    };
  }
}
