/** What an advanced query asks: trees of conditions that an editor made. */
import type { CConfig } from "../core/config.ts";
import type { Column } from "../core/record.ts";

export interface Condition {
  stQueryKey?: string;
  cfgQueryExprData: CConfig;
  /** Only this part of the answer is asked for by pages. */
  bWithLimit?: boolean;
}
/** A list of them, or the whole request as somebody has it ready. */
export type Conditions = Condition[] | { bWithCConfig: true; cfgQueryCondition: CConfig };

export interface Paging {
  nStart?: number;
  nLimit?: number;
}

const isReady = (asked: Conditions): asked is Exclude<Conditions, Condition[]> =>
  "bWithCConfig" in asked && asked.bWithCConfig;

/** Writes the wanted page into the conditions that are limited to it. */
export function limitTo({ nStart = 0, nLimit = 0 }: Paging, asked: Conditions): void {
  if (isReady(asked)) return;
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
    const below = tree.GainSubkey(path);
    if (isReady(asked)) below.Import("", asked.cfgQueryCondition);
    else for (const { stQueryKey = "", cfgQueryExprData } of asked) below.Import(stQueryKey, cfgQueryExprData);
  },
});
