/** Tables whose rows have a path as name: the names of the folders, then the row's own name. */
import { type Operation, SettingTable } from "#client";
import { colourText, type FullRecord, type ListRow, pathSegments, treeFromPaths } from "#records";
import type { NamedByPath } from "./named-by-path.ts";

interface PathTreeNode {
  text: string;
  stNormalText: string;
  expanded: false;
  children: PathTreeNode[];
  sorttext: string;
  stId?: number;
  leaf?: true;
  stSp?: string;
  hidden?: boolean;
}

type RowNamedByPath = ListRow & { stName: string; _stSeq: string };

export const lastSegmentOf = ({ stName }: { stName: string }): string => pathSegments(stName).at(-1) ?? "";

export abstract class PathTable<
  R extends RowNamedByPath,
  F extends FullRecord & NamedByPath & { stName: string },
> extends SettingTable<R, F> {
  override name(row: R | F): string {
    return `${lastSegmentOf(row)} [${row.nId}]`;
  }

  /** @param recordFlagName name of the member that is true for records and false for folders */
  protected makePathTree(recordFlagName: string, bIncDeprecated = false, bPastTime = false): PathTreeNode[] {
    const segmentsOf = ({ stName }: R) => pathSegments(stName);
    return treeFromPaths<R, PathTreeNode>(this.listAllRows(bPastTime), segmentsOf, (segments, row) => {
      const lastSegment = segments.at(-1) ?? "";
      const node: PathTreeNode = {
        text: lastSegment,
        stNormalText: lastSegment,
        expanded: false,
        children: [],
        sorttext: lastSegment,
      };
      if (!row) return Object.assign(node, { [recordFlagName]: false });
      const { nId: stId, _stSeq, _stSp: stSp } = row;
      if (row.bIsDeprecated) Object.assign(node, { text: colourText(lastSegment), hidden: !bIncDeprecated });
      return Object.assign(node, { [recordFlagName]: true, leaf: true, stId, stSp, sorttext: _stSeq + lastSegment });
    });
  }

  /** Changes the path of the current record. Callers also pass the moved tree node, which isn't needed. */
  ResetByTreeNode = (_node: unknown, segments: readonly string[], ...rest: Parameters<Operation<[]>>) => {
    this.getCurrent().SetFullPathName(segments);
    return this.save(...rest);
  };
}
