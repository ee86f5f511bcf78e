/** What the form models of all types can do, and the names by which other code reads them. */
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import type { CConfig } from "../../core/config.ts";
import { table } from "../../core/config-node.ts";
import { WriteValueByType } from "../../core/config-values.ts";
import { FormatBigId } from "../../core/numbers.ts";
import type { Field, Rows } from "./field.ts";
import { asFormField, type FormField } from "./form-field.ts";
import { isRows, memberName, type Part, shortName } from "./getters.ts";
import { isNone } from "./paged-lists.ts";

export const additionalSection = "Additional Fields";

/**
 * Controls of fields whose values are numbers: what is called a text ("stArbiter", "stScore") is what people see. So are
 * the choices that are saved for readers: "stStatus" is "On duty".
 */
const numbers = ["user", "site", "place", "costCenter", "jobPosition", "number"];

/**
 * "nArbiter" is the id, "stArbiter" or "stArbiterSRV" the name that is shown for it. A text that is saved alone is its own
 * value; of one that holds several, such as "!Duration", "nDurationDayLen" is a part.
 */
function partOf(key: string, field: Field, type: string, ending: string): Part {
  const { partNames } = asFormField(field);
  if (partNames.length > 0) return type === "n" ? (partNames.find((part) => part === ending) ?? "value") : "stored";
  if (key.startsWith("!") && field.control === "text") return "value";
  const isNumber = numbers.includes(field.control) || (key.startsWith("!") && field.control === "choice");
  return ending !== "" || (type === "st" && isNumber) ? "text" : "value";
}

interface AdditionalValue {
  name: string;
  value: unknown;
  type: number;
}

interface Found {
  field: Field;
  part: Part;
}

/** A text that is saved under a name of its own is known by that: "Employer Path" as "stEmployerPath". */
function findText(fields: [string, Field | Rows][], name: string): Found | undefined {
  const isMeant = ({ options: declared }: Partial<FormField<unknown>>) => {
    const [own] = [declared?.savedText].flat();
    return typeof own === "string" && shortName(own).toLowerCase() === name.toLowerCase();
  };
  const [, field] = fields.find(([, one]) => isMeant(one as Partial<FormField<unknown>>)) ?? [];
  return field && { field: field as Field, part: "text" };
}

const idText = (id: string): string => (isNone(id) ? lpk("<None>") : FormatBigId(id));

/** The forms of the open request, or the columns of the scheme under which a new one will be filed. */
function openForms(): CConfig[] {
  const request = models().GetWorkFlowMgr().GetCurWf();
  if (request.stId !== "") {
    return [request.GetRequestFormInfo(), ...request.GetSelWorkFlowApproveWfsTypeCol().map((step) => step[6])];
  }
  const scheme = models().GetWFSMgr().GetCurWfs();
  return scheme ? [scheme.GetColFields()] : [];
}

/** What every type's form model can do. Those of others derive from it too, and keep their records (`iLeaveInfo`) themselves. */
export class CBaseWft {
  cfgAdditionalFieldsCust: CConfig | null = null;
  private additional: AdditionalValue[] | null = null;
  // companies name sections: "constructor" is one like any other
  readonly fields: Record<string, Record<string, Field | Rows>> = table();
  /** The trees from which the newest fields were read. */
  readonly trees: Record<string, CConfig> = table();
  private precursorOwner = "";
  /** Sections that other code has filled in: all their values are there, whatever columns a form has. */
  protected readonly filledIn = new Set<string>();

  /** The record ("iAppeal") whose precursor counts; needed by models of others, and where several have one. */
  SetPrecursorOwnerObjName(record: string): void {
    this.precursorOwner = record;
  }

  GetPrecursor(): string {
    if (this.precursorOwner) return this._ReadProperty(this.precursorOwner, "stPrecursor", "") ?? "";
    return (
      Object.keys(this.fields)
        .map((section) => this.citedIn(section))
        .find(Boolean) ?? ""
    );
  }
  IsExistPrecursor(): boolean {
    return !isNone(this.GetPrecursor());
  }
  GetPrecursorTxt(): string {
    return idText(this.GetPrecursor());
  }

  /** Some form had the section, or other code has filled it in. */
  protected isKnown(section: string): boolean {
    return section in this.trees || this.filledIn.has(section);
  }
  private citedIn(section: string): string {
    const precursor = this.fields[section]?.Precursor as Field<string> | undefined;
    return precursor && (precursor.present || this.filledIn.has(section)) ? precursor.value : "";
  }
  /** What an expense refers to, by its kind; only those requests have these sections. */
  GetTravelInfoPrecursorTxt = () => idText(this.citedIn("Travel Info"));
  GetOTInfoPrecursorTxt = () => idText(this.citedIn("OT Info"));
  GetPurchaseInfoPrecursorTxt = () => idText(this.citedIn("Purchase Info"));
  IsTravelInfoExistPrecursor = () => !isNone(this.citedIn("Travel Info"));
  IsOTInfoExistPrecursor = () => !isNone(this.citedIn("OT Info"));
  IsPurchaseInfoExistPrecursor = () => !isNone(this.citedIn("Purchase Info"));

  /** The section as this model has read it, else as the open request has it. */
  protected columnsOf(section: string): CConfig | null {
    const form = section in this.trees ? undefined : openForms().find((one) => one.IsSubkeyExist(section));
    return this.trees[section] ?? form?.ObtainSubkey(section) ?? null;
  }

  /** "_" and a blank in a value's name are equal. */
  IsNeedCol(section: string, name: string): boolean {
    const plain = (text: string) => text.replaceAll("_", " ").toLowerCase();
    return (
      this.columnsOf(section)
        ?.GetAllValues(false)
        .some(({ stValue }) => plain(stValue) === plain(name)) ?? false
    );
  }

  WriteLpkIndexOrString(tree: CConfig, name: string, value: unknown): void {
    if (typeof value === "number") tree.WriteDWord("", name, value);
    else tree.WriteString("", name, value);
  }

  GetAdditionalFieldValue(name: string): unknown {
    if (this.additional) return this.additional.find((one) => one.name === name)?.value ?? "";
    return this.cfgAdditionalFieldsCust?.ReadRawValue("", name) ?? "";
  }
  ResetAdditionalField(values: AdditionalValue[]): void {
    this.additional = values;
  }
  /** A chosen or computed value is stored as the text that was shown. */
  ExportAdditionalField(form: CConfig): void {
    const stored = this.cfgAdditionalFieldsCust;
    const values =
      this.additional ??
      (stored?.GetAllValues(false) ?? []).map(({ stValue: name }) => ({
        name,
        value: stored!.ReadRawValue("", name),
        type: stored!.GetValueType("", name),
      }));
    for (const { name, value, type } of values) WriteValueByType(form, name, type, value, additionalSection);
  }

  /** The value or the shown text of a field by the name that other code knows: "nEmployee", "stEmployeeSRV", "PayType". */
  _ReadProperty<T = unknown>(record: string, property: string, otherwise?: T): T | undefined {
    const section = Object.keys(this.fields).find((name) => `i${shortName(name)}` === record);
    if (section === undefined) {
      const own = (this as unknown as Record<string, Record<string, T> | undefined>)[record];
      return own && property in own ? own[property] : otherwise;
    }
    if (!this.isKnown(section)) return otherwise;
    const list = Object.values(this.fields[section]!).find((one) => isRows(one) && one.exposedAs.list === property);
    if (list) return this.trees[section] ? ((list as Rows).read(this.trees[section]) as T) : otherwise;
    const found = this.find(section, property);
    return found ? (asFormField(found.field).exposedValue(found.part) as T) : otherwise;
  }

  protected find(section: string, property: string): Found | undefined {
    const [, type = "", rest = ""] = /^([a-z]*)(.*)$/.exec(property) ?? [];
    const [, key = "", ending = "", shown] = /^(.*?)(SaveRawValue|SRV|SaveValue|SV|DayLen)?(Txt)?$/.exec(rest) ?? [];
    const isMeant = ([name, field]: [string, Field | Rows]) =>
      memberName(name, field).toLowerCase() === key.toLowerCase();
    const own = Object.entries(this.fields[section] ?? {});
    const [name, field] = own.find(isMeant) ?? [];
    if (!name || !field) return findText(own, rest);
    if (isRows(field)) return undefined;
    return { field: field as Field, part: shown ? "text" : partOf(name, field as Field, type, ending) };
  }
}
