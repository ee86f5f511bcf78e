/** The base class of all form models, and the names by which third-party code reads their values. */

import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { addAliases } from "../../core/aliases.ts";
import type { CConfig } from "../../core/config.ts";
import { makeDictionary } from "../../core/config-node.ts";
import { WriteValueByType } from "../../core/config-values.ts";
import { FormatBigId } from "../../core/numbers.ts";
import type { Field, Rows } from "./field.ts";
import { asFormField, type FormField } from "./form-field.ts";
import { isRows, nameForThirdPartyCode, toIdentifier, type ValuePart } from "./getters.ts";
import { isNoneId } from "./paged-lists.ts";

export const additionalSectionName = "Additional Fields";

/**
 * Controls whose values are numbers. For these, a property that begins with "st" is the shown text: "nArbiter" is the id of a
 * person, and "stArbiter" the name. The same is true for choices with a key such as "!Status".
 */
const controlsWithNumberValue = ["user", "site", "place", "costCenter", "jobPosition", "number"];

/**
 * Returns the part of a field that a property name means: the value, the shown text, or one of several parts, such as
 * "nDurationDayLen" for "!Duration". `typePrefix` is "n" or "st", and `nameEnding` an ending such as "SRV", which means the
 * shown text.
 */
function findValuePartByPropertyName(key: string, field: Field, typePrefix: string, nameEnding: string): ValuePart {
  const { partNames } = asFormField(field);
  if (partNames.length > 0)
    return typePrefix === "n" ? (partNames.find((part) => part === nameEnding) ?? "value") : "stored";
  if (key.startsWith("!") && field.control === "text") return "value";
  const hasNumberValue =
    controlsWithNumberValue.includes(field.control) || (key.startsWith("!") && field.control === "choice");
  return nameEnding !== "" || (typePrefix === "st" && hasNumberValue) ? "text" : "value";
}

interface AdditionalFieldValue {
  name: string;
  value: unknown;
  type: number;
}

interface FieldAndValuePart {
  field: Field;
  part: ValuePart; // the value or its shown text, for example
}

/** Finds a field by the name of its saved text: "stEmployerPath" if `savedText` is "Employer Path". */
function findFieldByNameOfSavedText(fields: [string, Field | Rows][], name: string): FieldAndValuePart | undefined {
  const savesTextUnderName = ({ options }: Partial<FormField<unknown>>) => {
    const [textName] = [options?.savedText].flat();
    return typeof textName === "string" && toIdentifier(textName).toLowerCase() === name.toLowerCase();
  };
  const [, field] = fields.find(([, one]) => savesTextUnderName(one as Partial<FormField<unknown>>)) ?? [];
  return field && { field: field as Field, part: "text" };
}

const formatIdOrNone = (id: string): string => (isNoneId(id) ? lpk("<None>") : FormatBigId(id));

/** The forms of the current request, or the columns of its scheme if it is new. */
function getCurrentForms(): CConfig[] {
  const request = models().GetWorkFlowMgr().GetCurWf();
  if (request.stId !== "") {
    return [request.getRequestForm(), ...request.listPendingStepRows().map((step) => step[6])];
  }
  const scheme = models().GetWFSMgr().getCurrentScheme();
  return scheme ? [scheme.getFormColumns()] : [];
}

/** Third-party form models also extend this class. Their records, such as `iLeaveInfo`, are ordinary members. */
export class CBaseWft {
  cfgAdditionalFieldsCust: CConfig | null = null;
  private additionalFieldValues: AdditionalFieldValue[] | null = null;
  // a dictionary has no inherited members: companies choose the names of sections, and one may be "constructor"
  readonly fields: Record<string, Record<string, Field | Rows>> = makeDictionary();
  /** The trees from which the sections were read last. */
  readonly sectionTrees: Record<string, CConfig> = makeDictionary();
  private precursorSectionName = ""; // as third-party code names it: "iAppeal"
  /** These sections have all fields, also those without a column in the form. */
  protected readonly sectionsFilledByThirdParty = new Set<string>();

  /** Says which section has the precursor, by its name for third-party code ("iAppeal"), if several sections have one. */
  setPrecursorSectionName(sectionName: string): void {
    this.precursorSectionName = sectionName;
  }

  GetPrecursor(): string {
    if (this.precursorSectionName) return this._ReadProperty(this.precursorSectionName, "stPrecursor", "") ?? "";
    return (
      Object.keys(this.fields)
        .map((section) => this.idOfEarlierRequestIn(section))
        .find(Boolean) ?? ""
    );
  }
  IsExistPrecursor(): boolean {
    return !isNoneId(this.GetPrecursor());
  }
  GetPrecursorTxt(): string {
    return formatIdOrNone(this.GetPrecursor());
  }

  /** True if a form had the section, or third-party code has filled it in. */
  protected hasSection(section: string): boolean {
    return section in this.sectionTrees || this.sectionsFilledByThirdParty.has(section);
  }
  private idOfEarlierRequestIn(section: string): string {
    const precursorField = this.fields[section]?.Precursor as Field<string> | undefined;
    return precursorField && (precursorField.present || this.sectionsFilledByThirdParty.has(section))
      ? precursorField.value
      : "";
  }
  /** For expense requests, which refer to a request of another type. */
  GetTravelInfoPrecursorTxt = () => formatIdOrNone(this.idOfEarlierRequestIn("Travel Info"));
  GetOTInfoPrecursorTxt = () => formatIdOrNone(this.idOfEarlierRequestIn("OT Info"));
  GetPurchaseInfoPrecursorTxt = () => formatIdOrNone(this.idOfEarlierRequestIn("Purchase Info"));
  IsTravelInfoExistPrecursor = () => !isNoneId(this.idOfEarlierRequestIn("Travel Info"));
  IsOTInfoExistPrecursor = () => !isNoneId(this.idOfEarlierRequestIn("OT Info"));
  IsPurchaseInfoExistPrecursor = () => !isNoneId(this.idOfEarlierRequestIn("Purchase Info"));

  /** The section as this model has read it, or else as the current request has it. */
  findSectionTree(section: string): CConfig | null {
    const formWithSection =
      section in this.sectionTrees ? undefined : getCurrentForms().find((one) => one.IsSubkeyExist(section));
    return this.sectionTrees[section] ?? formWithSection?.ObtainSubkey(section) ?? null;
  }

  /** True if the scheme has this column. */
  IsNeedCol(section: string, name: string): boolean {
    // "_" and a space in the name are the same
    const normalizeName = (text: string) => text.replaceAll("_", " ").toLowerCase();
    return (
      this.findSectionTree(section)
        ?.listValueNames(false)
        .some(({ stValue }) => normalizeName(stValue) === normalizeName(name)) ?? false
    );
  }

  /** Saves a number as a number, and everything else as text. */
  WriteLpkIndexOrString(tree: CConfig, name: string, value: unknown): void {
    if (typeof value === "number") tree.WriteDWord("", name, value);
    else tree.WriteString("", name, value);
  }

  GetAdditionalFieldValue(name: string): unknown {
    if (this.additionalFieldValues) return this.additionalFieldValues.find((one) => one.name === name)?.value ?? "";
    return this.cfgAdditionalFieldsCust?.ReadRawValue("", name) ?? "";
  }
  replaceAdditionalValues(values: AdditionalFieldValue[]): void {
    this.additionalFieldValues = values;
  }
  /** Writes the additional fields into the form. Chosen and computed values are saved as text. */
  ExportAdditionalField(form: CConfig): void {
    const storedFields = this.cfgAdditionalFieldsCust;
    const valuesToWrite =
      this.additionalFieldValues ??
      (storedFields?.listValueNames(false) ?? []).map(({ stValue: name }) => ({
        name,
        value: storedFields!.ReadRawValue("", name),
        type: storedFields!.GetValueType("", name),
      }));
    for (const { name, value, type } of valuesToWrite) WriteValueByType(form, name, type, value, additionalSectionName);
  }

  /** Returns a value or its shown text. `property` is its name in third-party code, such as "stEmployeeSRV". */
  _ReadProperty<T = unknown>(record: string, property: string, otherwise?: T): T | undefined {
    const sectionName = Object.keys(this.fields).find((name) => `i${toIdentifier(name)}` === record);
    if (sectionName === undefined) {
      const propertiesSetByThirdParty = Reflect.get(this, record) as Record<string, T> | undefined;
      return propertiesSetByThirdParty && property in propertiesSetByThirdParty
        ? propertiesSetByThirdParty[property]
        : otherwise;
    }
    if (!this.hasSection(sectionName)) return otherwise;
    const listWithProperty = Object.values(this.fields[sectionName]!).find(
      (one) => isRows(one) && one.namesForThirdParty.list === property,
    );
    if (listWithProperty)
      return this.sectionTrees[sectionName]
        ? ((listWithProperty as Rows).readRowsForThirdParty(this.sectionTrees[sectionName]) as T)
        : otherwise;
    const fieldAndValuePart = this.findFieldPart(sectionName, property);
    return fieldAndValuePart
      ? (asFormField(fieldAndValuePart.field).readValueForThirdParty(fieldAndValuePart.part) as T)
      : otherwise;
  }

  protected findFieldPart(section: string, property: string): FieldAndValuePart | undefined {
    const [, type = "", rest = ""] = /^([a-z]*)(.*)$/.exec(property) ?? [];
    const [, key = "", ending = "", shown] = /^(.*?)(SaveRawValue|SRV|SaveValue|SV|DayLen)?(Txt)?$/.exec(rest) ?? [];
    const isNamedLikeProperty = ([name, field]: [string, Field | Rows]) =>
      nameForThirdPartyCode(name, field).toLowerCase() === key.toLowerCase();
    const sectionFields = Object.entries(this.fields[section] ?? {});
    const [name, field] = sectionFields.find(isNamedLikeProperty) ?? [];
    if (!name || !field) return findFieldByNameOfSavedText(sectionFields, rest);
    if (isRows(field)) return undefined;
    return {
      field: field as Field,
      part: shown ? "text" : findValuePartByPropertyName(name, field as Field, type, ending),
    };
  }
}

addAliases(CBaseWft, {
  SetPrecursorOwnerObjName: "setPrecursorSectionName",
  ResetAdditionalField: "replaceAdditionalValues",
});
