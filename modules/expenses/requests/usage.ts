/** Equipment usage: an employee asks to use the company's equipment. */
import {
  date,
  defineWorkflow,
  fieldSet,
  formModel,
  number,
  rowList,
  selectOnlyChoice,
  textArea,
  textBox,
} from "#forms";
import {
  applicant,
  bindApplicant,
  extraGetters,
  payer,
  precursor,
  requiredIfPresent,
  savedTelephone,
} from "./applicant.ts";
import { bindCategory, category, subCategory } from "./categories.ts";

const usageTypeId = 131350;
const categoriesOption = "Equipment Categories";
const labelOfCell = (title: number) => ["fin_exp.equ.details.grid", title] as const;

const sections = {
  "Usage Info": fieldSet("dlg.fin_exp.equ.Summary Info", {
    Precursor: precursor(usageTypeId),
    Category: category("fin_exp.equ.Category:", categoriesOption),
    Employee: applicant.Employee,
    "!Telephone": savedTelephone("Usage Info"),
    "!Branch": applicant["!Branch"],
    "!Department": applicant["!Department"],
    Date: date("fin_exp.equ.Date:", requiredIfPresent),
    "Owner Dpt.": payer("fin_exp.equ.Owner Department:"),
    "!Site": applicant["!Site"],
    "!Manager": applicant["!Manager"],
    "Finish Day": date("fin_exp.equ.Finish Day:", requiredIfPresent),
    "Cost Center": applicant["Cost Center"],
  }),
  Details: fieldSet("fin_exp.equ.Details", {
    Grid: rowList(
      {
        "Sub-Category": subCategory(labelOfCell(0)),
        Name: textBox(labelOfCell(1), { required: true }),
        Amount: number("count", labelOfCell(2), { required: true }),
        Purpose: textArea(labelOfCell(3), { required: true }),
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

export class CWftUsage extends formModel(sections, extraGetters) {}

export const usage = defineWorkflow({
  id: usageTypeId,
  title: "fin_exp.Equipment Usage WF",
  model: CWftUsage,
  rules: {
    "Usage Info"(form) {
      const head = form.fields["Usage Info"];
      bindApplicant(form, head);
      selectOnlyChoice(head.Category);
    },
    Details(form) {
      const { "Usage Info": head, Details } = form.fields;
      bindCategory(form, categoriesOption, head.Category, Details.Grid);
    },
  },
});
