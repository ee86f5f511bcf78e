/** What records do whose names are the folders to them, and last their own name. */
import { markFormer } from "#client";
import { type FullRecord, joinSegments, MarkGridColumnBg, type RecordClass } from "#records";
import { lastStep } from "./path-table.ts";

export interface NamedByPath {
  GetName(o?: { bAddDeprecatedPrefix?: boolean; bUseGrayColor?: boolean }): string;
  SetFullPathName(steps: readonly string[]): void;
  /** By what people sort it. */
  ReadCustSequence(): string;
}

export function namedByPath<T extends FullRecord & { stName: string }>(
  base: RecordClass<T>,
): RecordClass<T & NamedByPath> {
  class Made extends (base as unknown as typeof FullRecord) implements NamedByPath {
    declare stName: string;

    GetName({ bAddDeprecatedPrefix = true, bUseGrayColor = false } = {}): string {
      const name = lastStep(this);
      if (!this.bIsDeprecated || !bAddDeprecatedPrefix) return name;
      return bUseGrayColor ? MarkGridColumnBg(name) : markFormer(name, true);
    }
    SetFullPathName(steps: readonly string[]): void {
      if (steps.length > 0) this.stName = joinSegments(steps);
    }
    ReadCustSequence(): string {
      return this.cfgCust.ReadString("", "Sequence");
    }
  }
  return Made as never;
}
