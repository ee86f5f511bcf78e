/** Equipment usage: an employee asks to use the company's equipment. */
import {
  date,
  defineFormModel,
  defineRequestType,
  fieldSet,
  number,
  rowList,
  selectOnlyChoice,
  textArea,
  textBox,
} from "#forms";
import {
  applicantFields,
  fillApplicantFields,
  getterNameByOldName,
  payingDepartmentField,
  precursorField,
  readOnlyTelephoneField,
  requiredFieldOptions,
} from "./applicant.ts";
import { bindSubCategories, categoryField, subCategoryField } from "./categories.ts";

/**
 * The precursor field and the registration of the request type both use this id, so a change here
 * reaches both.
 */
const equipmentUsageTypeId = 131350;
/**
 * The category field and bindSubCategories must get the same name; with two different ones,
 * categories and sub-categories would be looked up under different options.
 */
const categoriesOptionName = "Equipment Categories";
/**
 * Builds a column's label key from the shared grid key and the column's position:
 * labelKeyOfCell(2) gives ["fin_exp.equ.details.grid", 2], the label of Amount. Moving a column
 * therefore doesn't change its label, but a wrong index does.
 */
const labelKeyOfCell = (titleIndex: number) => ["fin_exp.equ.details.grid", titleIndex] as const;

/**
 * The keys of sections and fields are also the names by which the rules below reach them through
 * form.fields, so a key and its uses must be renamed together.
 */
const formSections = {
  "Usage Info": fieldSet("dlg.fin_exp.equ.Summary Info", {
    Precursor: precursorField(equipmentUsageTypeId),
    Category: categoryField("fin_exp.equ.Category:", categoriesOptionName),
    Employee: applicantFields.Employee,
    "!Telephone": readOnlyTelephoneField("Usage Info"),
    "!Branch": applicantFields["!Branch"],
    "!Department": applicantFields["!Department"],
    Date: date("fin_exp.equ.Date:", requiredFieldOptions),
    "Owner Dpt.": payingDepartmentField("fin_exp.equ.Owner Department:"),
    "!Site": applicantFields["!Site"],
    "!Manager": applicantFields["!Manager"],
    "Finish Day": date("fin_exp.equ.Finish Day:", requiredFieldOptions),
    "Cost Center": applicantFields["Cost Center"],
  }),
  Details: fieldSet("fin_exp.equ.Details", {
    Grid: rowList(
      {
        "Sub-Category": subCategoryField(labelKeyOfCell(0)),
        Name: textBox(labelKeyOfCell(1), { required: true }),
        Amount: number("count", labelKeyOfCell(2), { required: true }),
        Purpose: textArea(labelKeyOfCell(3), { required: true }),
      },
      {
        with: "Sub-Category",
        allColumns: true,
        digits: 3,
        summary: { title: "Name", amount: ["Amount"] },
      },
    ),
  }),
};

export class CWftUsage extends defineFormModel(formSections, getterNameByOldName) {}

export const equipmentUsageRequestType = defineRequestType({
  id: equipmentUsageTypeId,
  title: "fin_exp.Equipment Usage WF",
  model: CWftUsage,
  rules: {
    "Usage Info"(form) {
      const applicantSection = form.fields["Usage Info"];
      fillApplicantFields(form, applicantSection);
      selectOnlyChoice(applicantSection.Category);
    },
    // The category is in the first section and the grid in the second, so this rule takes both
    // from the form to link them.
    Details: (form) =>
      bindSubCategories(form, categoriesOptionName, form.fields["Usage Info"].Category, form.fields.Details.Grid),
  },
});
