/** Conditions of advanced queries: config trees that third-party query editors create. */
import type { CConfig } from "../core/config.ts";
import type { Column } from "../core/record.ts";

export interface Condition {
  // one condition of an advanced query
  stQueryKey?: string;
  cfgQueryExprData: CConfig;
  /** True if this condition's result is limited to one page. */
  bWithLimit?: boolean;
}
/** A list of conditions, or a complete request body. */
export type Conditions = Condition[] | { bWithCConfig: true; cfgQueryCondition: CConfig };

export interface Paging {
  nStart?: number;
  nLimit?: number;
}

const isCompleteRequestBody = (query: Conditions): query is Exclude<Conditions, Condition[]> =>
  "bWithCConfig" in query && query.bWithCConfig;

/** Writes offset and limit into the conditions that have `bWithLimit`. */
export function addPagingTo({ nStart = 0, nLimit = 0 }: Paging, query: Conditions): void {
  if (isCompleteRequestBody(query)) return;
  for (const { cfgQueryExprData, bWithLimit } of query) {
    if (!bWithLimit) continue;
    cfgQueryExprData.WriteDWord("", "Offset", nStart);
    cfgQueryExprData.WriteDWord("", "Limit", nLimit);
  }
}

export const conditions = (path: string): Column<Conditions> => ({
  // a column that sends the conditions of an advanced query
  sent: true,
  has: () => true,
  read: () => [],
  write(tree, query) {
    const conditionsTree = tree.GainSubkey(path);
    if (isCompleteRequestBody(query)) conditionsTree.Import("", query.cfgQueryCondition);
    else for (const { stQueryKey = "", cfgQueryExprData } of query) conditionsTree.Import(stQueryKey, cfgQueryExprData);
  },
});
