/** What a request type declares, and what its rules have at hand. */
import type { Models } from "../../app/models.ts";
import type { CConfig } from "../../core/config.ts";
import type { Result } from "../../model/service.ts";
import type { TablesMgr } from "../../model/tables-mgr.ts";
import type { RequestScheme } from "../model/request-scheme.ts";
import type { CWorkFlow } from "../model/workflow.ts";
import type { WfeSubmitValue } from "../model/workflow-mgr.ts";
import type { Field, FieldEvent, FieldsOf, Sections } from "./field.ts";
import type { Rows } from "./list-types.ts";

export type FormContext = Readonly<{
  isNew: boolean;
  editable: boolean;
  /** 0 request form, 1… approval steps. */
  level: number;
  /** This request's forms so far, this one last. */
  trees: readonly CConfig[];
  /** "CUST" of the scheme. */
  options: CConfig;
  /** The scheme under which the request is filed, also while the server does not have it yet. */
  scheme: RequestScheme;
  request: CWorkFlow;
  models: Models;
}>;

/**
 * The value of a good answer. Ends the run when it failed or is late, or the form is gone.
 * `onFailure` gives exactly true when the form is again as it was before, and lacks nothing.
 */
export type Ask = <T>(answer: Promise<Result<T>>, errorKey?: string, onFailure?: () => unknown) => Promise<T>;

export interface Task {
  (): Promise<void>;
  /** For whoever needs what it brings: waits for it, and runs again only after a failure. */
  ensureLoaded(): Promise<void>;
}

export interface FormModel<S extends Sections> {
  readonly sections: S | ((at?: FormContext) => S);
  readonly fields: { readonly [N in keyof S]: FieldsOf<S[N]["fields"]> };
  /** The sections that it has. */
  Import(form: CConfig, at?: FormContext): string[];
}

export interface Form<S extends Sections = Sections> extends FormContext {
  readonly fields: FormModel<S>["fields"];
  readonly state: "loading" | "ready" | "failed";
  /** The view follows it. */
  focused: Field | undefined;
  on(fields: readonly (Field | Rows)[], run: () => unknown, when?: FieldEvent): void;
  /**
   * A new run ends the one before. Saving and submitting wait for it. One that fails with an error key runs again
   * before the form is submitted, since the form lacks what it brings.
   */
  task(run: (ask: Ask) => unknown): Task;
  check(): boolean;
  /** Marks what a rule for the whole form doesn't like, until anything changes. It holds nothing: each submit asks the rule. */
  markInvalid(field: Field): void;
  export(): CConfig;
  close(): void;
}

/** By section, each run once for a form that has the section. */
export type Rules<S extends Sections> = { readonly [N in keyof S]?: (form: Form<S>) => unknown };

/**
 * What a type does around the sending. Exactly false, also as a promise, stops what has not been sent yet.
 * What the first two leave in `cfgFormData` is sent.
 */
export interface WorkflowEvents<S extends Sections> {
  BeforeSubmit?(form: Form<S>, value: WfeSubmitValue): unknown;
  OnBeforeApprove?(form: Form<S>, value: { cfgFormData: CConfig; bIsApprove: boolean }): unknown;
  OnAfterSubmit?(form: Form<S>): unknown;
  OnAfterApproved?(form: Form<S>, value: { bIsApprove: boolean }): unknown;
  /** The last step has approved the request, or one has rejected it. */
  OnFinished?(form: Form<S>, value: { bIsApprove: boolean }): unknown;
}

export interface Workflow<S extends Sections = Sections> {
  id: number;
  title: string;
  category?: string;
  revocable?: boolean;
  model: new (form?: CConfig) => FormModel<S>;
  /** Adds to a form that is about to be filled in what stands only in the scheme's options. */
  complete?: (form: CConfig, options: CConfig, level: number) => void;
  /** Modules without whose tables nobody can fill the form in or judge it; one that is not installed is nothing to wait for. */
  tables?: (at: FormContext) => readonly (Pick<TablesMgr, "ensureLoaded"> | undefined)[];
  /** Before the form is built. */
  load?: (at: FormContext, ask: Ask) => unknown;
  /** Run where their section is filled in. A function gives them when the scheme says which sections there are. */
  rules?: Rules<S> | ((form: Form<S>) => Rules<S>);
  /** Run wherever their section shows, also when it is only read. */
  shownRules?: Rules<S> | ((form: Form<S>) => Rules<S>);
  /** Default: cites it. */
  prepareSuccessor?: false | ((form: Form<S>, from: { nModelWfeId: string; cfgModelForm: CConfig }) => void);
  events?: WorkflowEvents<S>;
}
