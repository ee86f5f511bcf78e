/** What a request of each kind asks, who decides on it, and what comes of it. */
import { CConfig } from "../src/core/config.ts";
import { CSV, type CsvCell } from "../src/core/csv.ts";
import type { Push } from "./area.ts";
import type { Person } from "./company.ts";
import { type Request, State } from "./request.ts";
import { type ColumnTree, columns, type ValueTree, values } from "./trees.ts";

export interface GivenDecision {
  /** 0 approves, 1 rejects. */
  result: number;
  /** The step that the approver saw. */
  step?: number;
  comments: string;
  form: CConfig;
}

interface Rules {
  name: string;
  /** What people may also search for, such as its name in another language. */
  phrase?: string;
  /** The type whose form and rules the client has. */
  type: number;
  extension?: boolean;
  mayApply?(person: Person): boolean;
  /** Whom the request is about; the applicant when not given. */
  target?(form: CConfig): number;
  /** What lists tell about a request: the cells that the module's page turns into one line. */
  extInfo?(request: Request): string | readonly CsvCell[];
  /** Who decides on a step with the path "S,". */
  approver?(request: Request, step: number): number;
  supplements?(request: Request): CConfig;
  /** Throws a `Refusal` when the request cannot be submitted like this. */
  check?(request: Request): void;
  /** The same for a decision. */
  checkDecision?(request: Request, decision: GivenDecision): void;
  /** What the page learns after a submit. */
  submitted?(request: Request, push: Push): CConfig | undefined;
  /** What an approved request changes in the company: a balance, a person's record, a new posting. */
  approved?(request: Request, push: Push): void;
  rejected?(request: Request, push: Push): void;
}

interface StepOf<Columns, Values> {
  /** Who decides: "M,1", "D,12"; with "S," the scheme's `approver` says it. */
  path: string;
  args?: Values;
  /** What the step's form asks, one subkey a section. */
  fields?: Columns;
  comments?: string;
}
export type Step = StepOf<CConfig, CConfig>;

export interface Scheme extends Rules {
  id: number;
  /** What the request form asks, one subkey a section. */
  columns: CConfig;
  steps: Step[];
  /** "CUST". */
  options: CConfig;
}

export interface SchemeDeclaration extends Rules {
  columns: ColumnTree | CConfig;
  steps: StepOf<ColumnTree | CConfig, ValueTree | CConfig>[];
  options?: ValueTree | CConfig;
}

export const makeScheme = (id: number, declared: SchemeDeclaration): Scheme => ({
  ...declared,
  id,
  columns: columns(declared.columns),
  options: values(declared.options ?? {}),
  steps: declared.steps.map(({ args, fields, ...step }) => ({
    ...step,
    args: args && values(args),
    fields: fields && columns(fields),
  })),
});

/** A draft may lack what a scheme tells of its requests, or may still be empty. */
export function extInfoOf(request: Request): string {
  const info = request.state === State.preparing ? "" : (request.scheme.extInfo?.(request) ?? "");
  return typeof info === "string" ? info : CSV.Export([info]);
}

/** A form as a new request has it, with some values. Pages always send all columns: they say what a form asks. */
export function fillForm(columns: CConfig, sent: CConfig): CConfig {
  const form = columns.Export();
  const extra = form.ObtainSubkeyIfExist("Additional Fields");
  // choices and formulas are no values
  extra.EnumValue((_, name) => {
    const type = extra.GetValueType("", name);
    if (type === CConfig.TYPE_STRING_SET || type === CConfig.TYPE_STRING_EXP) extra.WriteString("", name, "");
  });
  for (const section of sent.GetAllSubkeys(false)) {
    const [own, given] = [form.GainSubkey(section), sent.ObtainSubkey(section)];
    for (const rows of given.GetAllSubkeys(false)) {
      if (given.ObtainSubkey(rows).IsEmpty()) given.RemoveSubkey(rows);
      else own.RemoveSubkey(rows);
    }
    own.Import("", given);
  }
  return form;
}

/** "Scheme Info" of a request. */
export function schemeInfo({ options, steps, columns }: Scheme): CConfig {
  const tree = new CConfig();
  tree.Replace("CUST", options);
  tree.Replace("Additional Fields", columns.ObtainSubkeyIfExist("Additional Fields"));
  steps.forEach(({ path, args, fields, comments }, index) => {
    const name = String(index).padStart(2, "0");
    tree.WriteString(`Approver Path\\${name}`, "Def.", path);
    tree.Replace(`Approver Path\\${name}\\Args`, args ?? new CConfig());
    if (fields) tree.Replace(`Step Fields\\${name}`, fields);
    if (comments) tree.WriteString("Default Comments", name, comments);
  });
  return tree;
}
