/** The declaration of a request type, and what its rules can use. */
import type { Models } from "../../app/models.ts";
import type { CConfig } from "../../core/config.ts";
import type { Result } from "../../model/service.ts";
import type { TablesMgr } from "../../model/tables-mgr.ts";
import type { RequestScheme } from "../model/request-scheme.ts";
import type { CWorkFlow } from "../model/workflow.ts";
import type { FormSubmission } from "../model/workflow-mgr.ts";
import type { Field, FieldEvent, FieldsOf, Sections } from "./field.ts";
import type { Rows } from "./list-types.ts";

/** The request, scheme and rights with which a form is built. */
export type FormContext = Readonly<{
  isNew: boolean;
  editable: boolean;
  /** 0 for the request form, 1 for the first approval step… */
  level: number;
  /** The trees of the request's forms up to this one, which is the last. */
  trees: readonly CConfig[];
  /** The scheme's options: its subkey "CUST". */
  options: CConfig;
  /** The request's scheme, or the chosen one while the request is new. */
  scheme: RequestScheme;
  request: CWorkFlow;
  models: Models;
}>;

/**
 * Awaits a response and returns its value. Cancels the running task by an exception if the request failed, a newer run has
 * started, or the form was closed. With `errorKey` the error is shown, and the form counts as incomplete, unless `onFailure`
 * returns exactly true: it has restored the previous values.
 */
export type AwaitResponse = <T>(
  response: Promise<Result<T>>,
  errorKey?: string,
  onFailure?: () => unknown,
) => Promise<T>;

export interface DataLoadTask {
  /** Loads the data. A new call cancels the previous one. */
  (): Promise<void>;
  /** Waits for the last run, and runs again only if that failed. */
  ensureLoaded(): Promise<void>;
}

export interface FormModel<S extends Sections> {
  readonly sections: S | ((form?: FormContext) => S);
  readonly fields: { readonly [N in keyof S]: FieldsOf<S[N]["fields"]> };
  /** Reads the form, and returns the names of its sections. */
  Import(form: CConfig, context?: FormContext): string[];
}

export interface Form<S extends Sections = Sections> extends FormContext {
  readonly fields: FormModel<S>["fields"];
  readonly state: "loading" | "ready" | "failed";
  /** The first invalid field of the last check, which got the focus. */
  focused: Field | undefined;
  on(fields: readonly (Field | Rows)[], run: () => unknown, when?: FieldEvent): void;
  /**
   * Creates a task that loads data. A new run cancels the previous one; saving and submitting wait for it. If it failed with
   * an error key, it runs again before the form is submitted.
   */
  task(run: (ask: AwaitResponse) => unknown): DataLoadTask;
  check(): boolean;
  /** Shows an error at the field until the user changes something. Unlike `valid`, it doesn't prevent the next submit. */
  markInvalid(field: Field): void;
  toTree(): CConfig;
  close(): void;
}

/** The rules of each section, as a function that runs once for each form with that section. */
export type SectionRules<S extends Sections> = { readonly [SectionName in keyof S]?: (form: Form<S>) => unknown };

/**
 * Hooks of a type. The first two run before the form is sent: they may change `cfgFormData`, and stop the action by returning
 * exactly false or a promise of it.
 */
export interface WorkflowEvents<S extends Sections> {
  BeforeSubmit?(form: Form<S>, value: FormSubmission): unknown;
  OnBeforeApprove?(form: Form<S>, value: { cfgFormData: CConfig; bIsApprove: boolean }): unknown;
  OnAfterSubmit?(form: Form<S>): unknown;
  OnAfterApproved?(form: Form<S>, value: { bIsApprove: boolean }): unknown;
  /** Runs after the last step has approved the request, or any step has rejected it. */
  OnFinished?(form: Form<S>, value: { bIsApprove: boolean }): unknown;
}

export interface RequestType<S extends Sections = Sections> {
  id: number;
  title: string;
  category?: string;
  revocable?: boolean;
  model: new (form?: CConfig) => FormModel<S>;
  /** For types whose fields are defined in the scheme's options: adds these fields to a form that the user can edit. */
  addOptionFields?: (form: CConfig, options: CConfig, level: number) => void;
  /** Managers whose tables must be loaded before the form can be shown; undefined for modules that aren't installed. */
  tables?: (form: FormContext) => readonly (Pick<TablesMgr, "ensureLoaded"> | undefined)[];
  /** Loads further data before the form is built. */
  load?: (form: FormContext, ask: AwaitResponse) => unknown;
  /** Rules for sections that the user can edit. A function if the sections depend on the scheme. */
  rules?: SectionRules<S> | ((form: Form<S>) => SectionRules<S>);
  /** Rules that also run if the section is read-only. */
  shownRules?: SectionRules<S> | ((form: Form<S>) => SectionRules<S>);
  /** Fills in the request that "Renew from this" creates from a rejected one. By default only links the two. */
  prepareSuccessor?: false | ((form: Form<S>, from: { nModelWfeId: string; cfgModelForm: CConfig }) => void);
  events?: WorkflowEvents<S>;
}
