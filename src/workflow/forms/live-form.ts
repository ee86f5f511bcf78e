/** One form of a request while it is open: reads, shows, checks and exports what its type declares. */
import { shallowReactive } from "vue";
import { showException, showFailure } from "../../app/boxes.ts";
import { lpk } from "../../app/lpk.ts";
import { CConfig } from "../../core/config.ts";
import { rethrowLater } from "../../core/rethrow.ts";
import { type RequestScheme, schemeOf } from "../model/request-scheme.ts";
import { type AdditionalFields, makeAdditionalFields } from "./additional-fields.ts";
import type { Ask, Field, FieldEvent, Form, Rows, Rules, Sections, Setting, Workflow } from "./field.ts";
import { labelText } from "./form-field.ts";
import { additionalSection, asFormField, isRows, type OpenModel } from "./form-model.ts";
import type { ShownForm } from "./form-panel.ts";
import type { RequestPicker } from "./request-picker.ts";

/** Ends a run quietly: its answer failed, came late, or nobody waits for it any more. */
class Ended extends Error {}

export interface FieldGroup {
  title: string;
  fields: (Field | Rows)[];
}

export type AnyModel = OpenModel<Sections>;
type AnyRules = Workflow["rules"];

export class LiveForm implements Form, ShownForm {
  readonly isNew: boolean;
  readonly editable: boolean;
  readonly level: number;
  readonly trees: readonly CConfig[];
  readonly options: CConfig;
  readonly request: Setting["request"];
  readonly models: Setting["models"];
  readonly title: string;
  readonly type: Workflow;
  isTouched = false;
  /** Its own sections, and those of the forms before it. */
  fields: Form["fields"];
  private readonly model: AnyModel;
  private ownScheme: RequestScheme | undefined;
  private sections: string[] = [];
  private additional: AdditionalFields | null = null;
  /** A row that is gone takes its listeners along. */
  private readonly listeners = new WeakMap<object, { when: FieldEvent; run: () => unknown }[]>();
  private readonly running = new Set<Promise<void>>();
  private isClosed = false;
  private closed = () => {};
  private readonly end = new Promise<void>((resolve) => {
    this.closed = resolve;
  });
  private built: Promise<void> = Promise.resolve();
  private computing: Promise<void> = Promise.resolve();
  private readonly shown = shallowReactive({
    state: "loading" as Form["state"],
    focused: undefined as Field | undefined,
    groups: [] as FieldGroup[],
  });

  constructor(type: Workflow, model: AnyModel, setting: Omit<Setting, "scheme">, title: string) {
    this.type = type;
    this.model = model;
    this.title = title;
    this.fields = model.fields;
    this.isNew = setting.isNew;
    this.editable = setting.editable;
    this.level = setting.level;
    this.trees = setting.trees;
    this.options = setting.options;
    this.request = setting.request;
    this.models = setting.models;
  }

  get scheme(): RequestScheme {
    this.ownScheme ??= schemeOf(this);
    return this.ownScheme;
  }
  get state(): Form["state"] {
    return this.shown.state;
  }
  get focused(): Field | undefined {
    return this.shown.focused;
  }
  set focused(field: Field | undefined) {
    this.shown.focused = field;
  }
  get groups(): readonly FieldGroup[] {
    return this.shown.groups;
  }
  get tree(): CConfig {
    return this.trees[this.trees.length - 1]!;
  }

  /** Loads what the type needs while the forms before it are built, then makes the fields and starts the rules. */
  build(isBlank: boolean, before?: LiveForm): Promise<void> {
    this.built = this.make(isBlank, before);
    return this.built;
  }

  private async make(isBlank: boolean, before: LiveForm | undefined): Promise<void> {
    try {
      if (this.type.load) {
        const ask = this.askFor(() => !this.isClosed);
        await this.type.load(this, ask);
      }
      if (before?.state === "loading") await before.built;
      if (this.isClosed) return;
      this.makeFields(isBlank);
      if (this.editable) this.startRules(this.type.rules);
      this.startRules(this.type.shownRules);
      this.shown.state = "ready";
    } catch (error) {
      this.shown.state = "failed";
      if (!(error instanceof Ended)) rethrowLater(error);
    }
  }

  private startRules(declared: AnyRules): void {
    const rules: Rules<Sections> = typeof declared === "function" ? declared(this) : (declared ?? {});
    for (const section of this.sections) this.watch(rules[section]?.(this));
  }

  private makeFields(isBlank: boolean): void {
    const notify = (field: Field | Rows, event: FieldEvent) => this.hear(field, event);
    this.sections = this.model.Import(this.tree, this, { isBlank, notify });
    this.fields = { ...this.model.fields };
    const all = this.model.sectionsAt(this);
    const groups: FieldGroup[] = [];
    for (const name of this.sections) {
      const section = all[name]!;
      const fields = this.model.fieldsIn(name).filter((field) => field.present);
      const titles = new Map<string, (Field | Rows)[]>();
      for (const field of fields) {
        const title = labelText(asFormField(field).group ?? section.title);
        titles.set(title, [...(titles.get(title) ?? []), field]);
      }
      for (const [title, members] of titles) groups.push({ title, fields: members });
    }
    this.additional = makeAdditionalFields(this, this.model, this.tree, notify);
    if (this.additional) groups.push({ title: lpk(additionalSection), fields: this.additional.fields });
    this.shown.groups = groups;
  }

  private hear(field: Field | Rows, event: FieldEvent): void {
    if (event === "input") this.isTouched = true;
    if (event === "input" && this.additional) {
      this.computing = this.additional.compute(field);
      // who saves the form hears of it
      this.computing.catch(() => {});
    }
    for (const { when, run } of this.listeners.get(field) ?? []) if (when === event) this.watch(run());
  }

  /** What rules have begun ends before the form is sent. */
  private watch(result: unknown): void {
    if (!(result instanceof Promise)) return;
    const ended: Promise<void> = result.catch(rethrowLater).then(() => void this.running.delete(ended));
    this.running.add(ended);
  }

  // rules take these two out of the form, so they keep it

  on = (fields: readonly (Field | Rows)[], run: () => unknown, when: FieldEvent = "input"): void => {
    for (const field of fields) this.listeners.set(field, [...(this.listeners.get(field) ?? []), { when, run }]);
  };

  task = (run: (ask: Ask) => unknown): (() => Promise<void>) => {
    let newest = 0;
    return () => {
      newest += 1;
      const own = newest;
      const done = this.attempt(
        run,
        this.askFor(() => own === newest && !this.isClosed),
      );
      this.watch(done);
      return done;
    };
  };

  private async attempt(run: (ask: Ask) => unknown, ask: Ask): Promise<void> {
    if (this.isClosed) return;
    try {
      await run(ask);
    } catch (error) {
      if (!(error instanceof Ended)) rethrowLater(error);
    }
  }

  private askFor(isWanted: () => boolean): Ask {
    return async (answer, errorKey, onFailure) => {
      const result = await answer;
      if (!isWanted()) throw new Ended();
      if (result.bOk) return result.value;
      onFailure?.();
      if (errorKey) showFailure(errorKey, result);
      throw new Ended();
    };
  }

  private get allFields(): (Field | Rows)[] {
    return this.shown.groups.flatMap((group) => group.fields);
  }

  find(name: string): Field | Rows | undefined {
    return this.allFields.find((field) => field.name === name);
  }

  /** Built, rules have ended, and computed fields have their values. Nobody waits once the form has closed. */
  async settled(): Promise<boolean> {
    await Promise.race([this.built, this.end]);
    // one rule may begin the next
    while (this.running.size > 0 && !this.isClosed) await Promise.race([Promise.all(this.running), this.end]);
    if (this.state !== "ready") return false;
    try {
      await this.computing.catch(() => this.additional?.compute());
      return true;
    } catch (error) {
      showException("Unable to accomplish the specified operation", error);
      return false;
    }
  }

  check(): boolean {
    const cells = this.allFields.flatMap((field) => {
      if (!isRows(field)) return [field];
      // the empty row at the end of a growing list is none of the user's
      const touched = field.items.filter((row) => Object.values(row).some((cell) => !asFormField(cell).isAsRead));
      return [...new Set([...field.complete, ...touched])].flatMap((row) => Object.values(row) as Field[]);
    });
    const wrong = cells.find((field) => {
      if (!field.present || field.hidden) return false;
      return asFormField(field).isWrong || field.valid() === false;
    });
    this.focused = undefined;
    if (wrong) this.goTo(wrong);
    return !wrong;
  }

  goTo(field: Field): void {
    this.focused = field;
    asFormField(field).calls += 1;
  }

  get gaps(): Field[] {
    const isGap = (cell: Field) => cell.present && asFormField(cell).isMissing;
    return this.allFields
      .filter(isRows)
      .flatMap((rows) => rows.withGaps.map((row) => (Object.values(row) as Field[]).find(isGap)!));
  }

  export(): CConfig {
    const tree = new CConfig();
    if (!this.editable || this.state !== "ready") return tree;
    this.additional?.write(tree);
    for (const name of this.sections) this.model.exportSection(name, tree);
    return tree;
  }

  /** The requests that this form cites; the precursor is linked last. */
  get pickers(): RequestPicker[] {
    const pickers = this.allFields.filter((field) => field.control === "request") as unknown as RequestPicker[];
    const isPrecursor = (picker: RequestPicker) => Number(picker.name.endsWith("_Precursor"));
    return pickers.sort((a, b) => isPrecursor(a) - isPrecursor(b));
  }

  close(): void {
    this.isClosed = true;
    this.closed();
  }
}
