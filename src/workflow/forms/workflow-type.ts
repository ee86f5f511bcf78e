/** What a request type declares, and what its rules have at hand. */
import type { Models } from "../../app/models.ts";
import type { CConfig } from "../../core/config.ts";
import type { Answer } from "../../model/service.ts";
import type { CWorkFlow } from "../model/workflow.ts";
import type { Field, FieldEvent, Live, Sections } from "./field.ts";
import type { Rows } from "./list-types.ts";

export type Setting = Readonly<{
  isNew: boolean;
  editable: boolean;
  /** 0 request form, 1… approval steps. */
  level: number;
  /** This request's forms so far, this one last. */
  trees: readonly CConfig[];
  /** "CUST" of the scheme. */
  options: CConfig;
  request: CWorkFlow;
  models: Models;
}>;

/** The value of a good answer. Ends the run when it failed or is late, or the form is gone. */
export type Ask = <T>(answer: Promise<Answer<T>>, errorKey?: string, onFailure?: () => void) => Promise<T>;

export interface FormModel<S extends Sections> {
  readonly sections: S | ((at?: Setting) => S);
  readonly fields: { readonly [N in keyof S]: Live<S[N]["fields"]> };
  /** The sections that it has. */
  Import(form: CConfig, at?: Setting): string[];
}

export interface Form<S extends Sections = Sections> extends Setting {
  readonly fields: FormModel<S>["fields"];
  readonly state: "loading" | "ready" | "failed";
  /** The view follows it. */
  focused: Field | undefined;
  on(fields: readonly (Field | Rows)[], run: () => unknown, when?: FieldEvent): void;
  /** A new run ends the one before. */
  task(run: (ask: Ask) => unknown): () => Promise<void>;
  check(): boolean;
  export(): CConfig;
  close(): void;
}

export interface Workflow<S extends Sections = Sections> {
  id: number;
  title: string;
  category?: string;
  revocable?: boolean;
  model: new (form?: CConfig) => FormModel<S>;
  /** Before the form is built. */
  load?: (at: Setting, ask: Ask) => unknown;
  /** Once a form; on a read-only one no task starts. */
  rules?: (form: Form<S>) => void;
  /** Default: cites it. */
  renew?: false | ((form: Form<S>, from: { nModelWfeId: string; cfgModelForm: CConfig }) => void);
  /** Exactly false stops. */
  events?: {
    [E in "BeforeSubmit" | "OnAfterSubmit" | "OnBeforeApprove" | "OnAfterApproved" | "OnFinished"]?: (
      form: Form<S>,
      approve: boolean,
    ) => unknown;
  };
}
