import { CurrentRecord, type Operation } from "#client";
import type { CConfig, Id, RecordClass, Row } from "#records";

/** The goal, project or routine that screens work on, with requests whose arguments say which one it is. */
export class Current<T extends Row> {
  private readonly own = new CurrentRecord<T>();
  private readonly make: RecordClass<T>;

  constructor(make: RecordClass<T>) {
    this.make = make;
  }

  readonly get = (bNew = false): T | undefined => (bNew ? this.own.choose(new this.make()) : this.own.record);

  /** `request` gets what a good answer changes. */
  loads<A>(
    request: (take: (answer: CConfig, asked: A) => void) => Operation<[A]>,
    idOf: (asked: A) => Id,
  ): Operation<[A]> {
    return (asked, ...rest) => {
      const take = this.own.await(this.make);
      return request((answer) => void take((record) => record.Import(idOf(asked), answer)))(asked, ...rest);
    };
  }

  /** What a good answer tells goes to the record that was current when somebody asked. */
  creates<A>(
    request: (take: (answer: CConfig) => void) => Operation<[A]>,
    tell: (record: T, answer: CConfig) => void,
  ): Operation<[A]> {
    return (asked, ...rest) => {
      const sent = this.own.sent();
      return request((answer) => sent((record) => tell(record, answer)))(asked, ...rest);
    };
  }
}
