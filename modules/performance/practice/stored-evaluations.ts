/**
 * Code for all types of evaluations on the practice server. Evaluations are stored as config trees, in the format in
 * which they are sent.
 */
import { BIT_EDIT, BIT_MANAGE, BIT_VIEW, type CConfig, type Column, type Columns, defineRecord } from "#records";
import type { Company, Person } from "../../../server/company.ts";
import { type ListDeclaration, PracticeList } from "../../../server/practice-list.ts";
import type { QueryFields } from "../../../server/query.ts";
import { type ApiCall, permissionBitsOf, Refusal } from "../../../server/routes.ts";
import { evaluationFilters } from "../evaluations/records.ts";

/** Column with the whole tree. Reading copies the tree, so that a change that throws doesn't modify the stored one. */
const wholeTreeColumn: Column<CConfig> = {
  sent: true,
  has: () => true,
  read: (tree) => tree.copySubtree(),
  write: (tree, value) => tree.Replace("", value),
};

export class StoredEvaluation extends defineRecord({ tree: wholeTreeColumn }) {
  get state(): number {
    return this.tree.ReadDWord("", "State");
  }
  get period(): number {
    return this.tree.ReadDWord("", "Period");
  }
}

type EvaluationListOptions = Pick<
  ListDeclaration<StoredEvaluation, Columns>,
  "path" | "row" | "right" | "mayRead" | "query"
>;

export const makeEvaluationList = (company: Company, options: EvaluationListOptions): PracticeList<StoredEvaluation> =>
  new PracticeList(company, {
    ...options,
    record: StoredEvaluation,
    filters: evaluationFilters,
    matchesFilters: ({ state, period }, filters: { nPeriod?: number; nProcState?: number }) =>
      (!filters.nPeriod || filters.nPeriod === period) && (!filters.nProcState || filters.nProcState === state),
  });

/** Declares the fields of an advanced query. `names` has the path or name of each field's value, by the field's id. */
export const makeQueryFields = (names: Record<number, string>): QueryFields<StoredEvaluation> =>
  Object.fromEntries(
    Object.entries(names).map(([id, name]) => {
      const [value = "", path = ""] = name.split("\\").reverse();
      return [id, ({ tree }: StoredEvaluation) => String(tree.ReadRawValue(path, value) ?? 0)];
    }),
  );

const columnNamesByRole = {
  employee: ["Employee"],
  manager: ["1rd Manager", "1rd Trustee"],
  second: ["2rd Manager", "2rd Trustee"],
  head: ["Manager", "Trustee"],
  creator: ["Creator"],
};
/** A clerk has the right to manage all evaluations of the type. */
export type EvaluationRole = keyof typeof columnNamesByRole | "clerk";

export const hasManageRight = (call: Pick<ApiCall, "user">, right: string): boolean =>
  call.user.account !== undefined && (permissionBitsOf(call, right) & BIT_MANAGE) !== 0;

export const hasRole = (tree: CConfig, user: Person, role: EvaluationRole, right: string): boolean =>
  role === "clerk"
    ? hasManageRight({ user }, right)
    : columnNamesByRole[role].some((name) => tree.ReadDWord("", name) === user.id);

export function requireRole(tree: CConfig, call: ApiCall, roles: readonly EvaluationRole[], right: string): void {
  if (!roles.some((role) => hasRole(tree, call.user, role, right))) {
    throw new Refusal("err.websvo.no_right", "", 403);
  }
}

export function requireState(tree: CConfig, states: readonly number[]): void {
  const state = tree.ReadDWord("", "State");
  if (!states.includes(state)) throw new Refusal("err.pe.out_of_turn", String(state));
}

/** People in charge may edit, clerks may do everything, all others may only view. */
export function addRightsToResponse(
  call: ApiCall,
  response: CConfig,
  isInCharge: boolean,
  right: string,
  parts: readonly string[],
): void {
  if (!call.body.ReadBool("", "WithPermInfo")) return;
  const basicRightBits = isInCharge ? BIT_VIEW | BIT_EDIT : BIT_VIEW;
  const rightBits = hasManageRight(call, right) ? basicRightBits | BIT_EDIT | BIT_MANAGE : basicRightBits;
  for (const rightSuffix of ["", ...parts]) response.WriteDWord("_PermInfo", `${right}${rightSuffix}`, rightBits);
}

export const getTimestamp = (): string => String(Date.now() * 1000);

/** Next free number among the subkeys of `path`. */
export function findNextKey(tree: CConfig, path: string): number {
  const subkeyNames = tree.getSubkeyOrEmpty(path).listSubkeyNames(false);
  return Math.max(0, ...subkeyNames.map(Number)) + 1;
}
