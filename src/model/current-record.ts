import type { CConfig } from "../core/config.ts";
import type { Id, RecordClass, Row } from "../core/record.ts";
import type { Operation } from "./service.ts";

/**
 * The record that is being shown or edited. All responses are read into the same object. So screens that hold it show
 * the new values, and saving sends their changes. A late response never overwrites a record that was opened later.
 */
export class CurrentRecord<F extends Row> {
  private record: F | undefined;
  private readonly getRecordClass: () => RecordClass<F>;
  private lastLoadNumber = 0;
  /** Responses to earlier requests are outdated: they don't change the record. */
  private firstValidLoadNumber = 0;
  private finishedLoadCount = 0;

  constructor(make: () => RecordClass<F>) {
    this.getRecordClass = make;
  }

  /** @param bNew starts a new record */
  readonly get = (bNew = false): F | undefined => (bNew ? this.replace(new (this.getRecordClass())()) : this.record);

  /** Sets another record. Responses to earlier requests don't change it. */
  replace(record: F): F {
    this.record = record;
    this.firstValidLoadNumber = this.lastLoadNumber + 1;
    return record;
  }

  /**
   * Wraps a request that loads the current record. `readResponse` returns the current record, or a separate one if
   * another record was opened in the meantime.
   */
  loadWith<A extends unknown[], V>(
    request: (readResponse: (id: Id, response: CConfig) => F) => Operation<A, V>,
  ): Operation<A, V> {
    return (...args) => {
      this.record ??= new (this.getRecordClass())();
      this.lastLoadNumber += 1;
      const numberOfThisLoad = this.lastLoadNumber;
      const readResponse = (id: Id, response: CConfig): F => {
        const isLoadStillValid = numberOfThisLoad >= this.firstValidLoadNumber;
        const record = isLoadStillValid ? this.record! : new (this.getRecordClass())();
        if (isLoadStillValid) {
          this.firstValidLoadNumber = numberOfThisLoad;
          this.finishedLoadCount += 1;
        }
        record.Import(id, response);
        return record;
      };
      return request(readResponse)(...args);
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
      const { finishedLoadCount: previousLoadCount } = this;
      const changeRecordIfCurrent = (change: (record: F) => void): void => {
        if (record && (record !== this.record || previousLoadCount === this.finishedLoadCount)) change(record);
      };
      return request(changeRecordIfCurrent)(...args);
    };
  }
}
