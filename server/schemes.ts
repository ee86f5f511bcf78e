/** Schemes: the fields of a kind of request, its approval steps, and its effects. */
import { CConfig } from "../src/core/config.ts";
import { CSV, type CsvCell } from "../src/core/csv.ts";
import type { Person } from "./company.ts";
import { RequestState, type StoredRequest } from "./request.ts";
import type { Push } from "./routes.ts";
import { type ColumnTree, makeColumnTree, makeTree, type ValueTree } from "./trees.ts";

export interface NewDecision {
  /** 0: approved, 1: rejected. */
  result: number;
  /** Index of the step that the approver saw. The decision is refused if the request has reached another step since. */
  step?: number;
  comments: string;
  form: CConfig;
}

interface CommonSchemeProperties {
  name: string;
  /** Further search words, such as the name in another language. */
  searchWords?: string;
  /** Id of the request type in the client, which has its form and rules. */
  type: number;
  extension?: boolean;
  mayApply?(person: Person): boolean;
  /** Returns the id of the person whom the request is about; by default the applicant. */
  targetIdOf?(form: CConfig): number;
  /** Returns the values from which the client makes a summary for lists. */
  makeSummaryValues?(request: StoredRequest): string | readonly CsvCell[];
  /** Returns the approver's id for steps with the code "S,". */
  approverIdOf?(request: StoredRequest, step: number): number;
  makeSupplements?(request: StoredRequest): CConfig;
  /** Throws a `Refusal` if the request may not be submitted. */
  checkRequest?(request: StoredRequest): void;
  /** Throws a `Refusal` if the decision isn't acceptable. */
  checkDecision?(request: StoredRequest, decision: NewDecision): void;
  /** Called when a request was submitted. Returns the response to the client. */
  onSubmitted?(request: StoredRequest, push: Push): CConfig | undefined;
  /** Applies an approved request to the company's data, for example to a leave balance. */
  onApproved?(request: StoredRequest, push: Push): void;
  onRejected?(request: StoredRequest, push: Push): void;
}

interface GenericApprovalStep<Columns, Values> {
  /** Code of the approver, such as "M,1"; see approval-path.ts. "S," calls the scheme's `approverIdOf`. */
  approverCode: string;
  args?: Values;
  /** Fields of the step's form; each subkey is a section. */
  fields?: Columns;
  comments?: string;
}
export type ApprovalStep = GenericApprovalStep<CConfig, CConfig>;

export interface Scheme extends CommonSchemeProperties {
  id: number;
  /** Fields of the request form; each subkey is a section. */
  columns: CConfig;
  steps: ApprovalStep[];
  /** Settings of the request type. The client gets them in the subkey "CUST". */
  options: CConfig;
}

export interface SchemeDeclaration extends CommonSchemeProperties {
  columns: ColumnTree | CConfig;
  steps: GenericApprovalStep<ColumnTree | CConfig, ValueTree | CConfig>[];
  options?: ValueTree | CConfig;
}

export const makeScheme = (id: number, declaration: SchemeDeclaration): Scheme => ({
  ...declaration,
  id,
  columns: makeColumnTree(declaration.columns),
  options: makeTree(declaration.options ?? {}),
  steps: declaration.steps.map(({ args, fields, ...step }) => ({
    ...step,
    args: args && makeTree(args),
    fields: fields && makeColumnTree(fields),
  })),
});

/** Returns the summary for lists. A draft has none: it may lack the values for it. */
export function summaryOf(request: StoredRequest): string {
  const summary = request.state === RequestState.preparing ? "" : (request.scheme.makeSummaryValues?.(request) ?? "");
  return typeof summary === "string" ? summary : CSV.Export([summary]);
}

/**
 * Returns the form of a new request, with the given values. It has all columns, because clients build a form from
 * them.
 */
export function fillForm(columns: CConfig, values: CConfig): CConfig {
  const form = columns.copySubtree();
  const additionalFields = form.getSubkeyOrEmpty("Additional Fields");
  // the scheme stores choices or a formula in these columns: in a new form they are empty
  additionalFields.forEachValue((_, name) => {
    const type = additionalFields.GetValueType("", name);
    if (type === CConfig.TYPE_STRING_SET || type === CConfig.TYPE_STRING_EXP)
      additionalFields.WriteString("", name, "");
  });
  for (const sectionName of values.listSubkeyNames(false)) {
    const [section, newValues] = [form.GainSubkey(sectionName), values.ObtainSubkey(sectionName)];
    for (const listName of newValues.listSubkeyNames(false)) {
      if (newValues.ObtainSubkey(listName).IsEmpty()) newValues.RemoveSubkey(listName);
      else section.RemoveSubkey(listName);
    }
    section.Import("", newValues);
  }
  return form;
}

/** Returns the parts of a scheme that the client needs for a request. They are the request's subkey "Scheme Info". */
export function writeSchemeInfo({ options, steps, columns }: Scheme): CConfig {
  const tree = new CConfig();
  tree.Replace("CUST", options);
  tree.Replace("Additional Fields", columns.getSubkeyOrEmpty("Additional Fields"));
  steps.forEach(({ approverCode, args, fields, comments }, index) => {
    const stepKey = String(index).padStart(2, "0");
    tree.WriteString(`Approver Path\\${stepKey}`, "Def.", approverCode);
    tree.Replace(`Approver Path\\${stepKey}\\Args`, args ?? new CConfig());
    if (fields) tree.Replace(`Step Fields\\${stepKey}`, fields);
    if (comments) tree.WriteString("Default Comments", stepKey, comments);
  });
  return tree;
}
