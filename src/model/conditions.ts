/** Conditions of advanced queries: config trees that third-party query editors create. */
import type { CConfig } from "../core/config.ts";
import type { Column } from "../core/record.ts";

export interface Condition {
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

const isCompleteBody = (asked: Conditions): asked is Exclude<Conditions, Condition[]> =>
  "bWithCConfig" in asked && asked.bWithCConfig;

/** Writes offset and limit into the conditions that have `bWithLimit`. */
export function limitTo({ nStart = 0, nLimit = 0 }: Paging, asked: Conditions): void {
  if (isCompleteBody(asked)) return;
  for (const { cfgQueryExprData, bWithLimit } of asked) {
    if (!bWithLimit) continue;
    cfgQueryExprData.WriteDWord("", "Offset", nStart);
    cfgQueryExprData.WriteDWord("", "Limit", nLimit);
  }
}

export const conditions = (path: string): Column<Conditions> => ({
  sent: true,
  has: () => true,
  read: () => [],
  write(tree, asked) {
    const subkey = tree.GainSubkey(path);
    if (isCompleteBody(asked)) subkey.Import("", asked.cfgQueryCondition);
    else for (const { stQueryKey = "", cfgQueryExprData } of asked) subkey.Import(stQueryKey, cfgQueryExprData);
  },
});
