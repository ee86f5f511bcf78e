/** Methods for records whose `stName` is a path: the names of the folders, then the record's own name. */
import { markFormer } from "#client";
import { colourText, type FullRecord, joinSegments, type RecordClass, text } from "#records";
import { lastSegmentOf } from "./path-table.ts";

export interface NamedByPath {
  GetName(o?: { bAddDeprecatedPrefix?: boolean; bUseGrayColor?: boolean }): string;
  SetFullPathName(segments: readonly string[]): void;
  ReadCustSequence(): string;
}

/**
 * Returns a subclass of the given record class, so that templates and samples share these methods
 * while keeping their own columns.
 */
export function withPathAsName<T extends FullRecord & { stName: string }>(
  base: RecordClass<T>,
): RecordClass<T & NamedByPath> {
  class RecordNamedByPath extends (base as unknown as typeof FullRecord) implements NamedByPath {
    /**
     * Only tells the compiler about the member. A real field here could overwrite the value that
     * the base class has set.
     */
    declare stName: string;

    GetName({ bAddDeprecatedPrefix = true, bUseGrayColor = false } = {}): string {
      const name = lastSegmentOf(this);
      // bAddDeprecatedPrefix decides first: if it is false, a deprecated record gets its plain
      // name even when grey is requested.
      if (!this.bIsDeprecated || !bAddDeprecatedPrefix) return name;
      return bUseGrayColor ? colourText(name) : markFormer(name, true);
    }
    SetFullPathName(segments: readonly string[]): void {
      // An empty path is ignored, so the record keeps its present name.
      if (segments.length > 0) this.stName = joinSegments(segments);
    }
    ReadCustSequence(): string {
      return text.readAt(this.cfgCust, "", "Sequence");
    }
  }
  return RecordNamedByPath as never;
}
