/** Fields of the advanced query for payslips. */
import { models } from "#client";
import {
  choiceEditor,
  dateEditor,
  dateTimeEditor,
  defineQueryFields,
  departmentChoiceEditor,
  numberEditor,
  siteChoiceEditor,
  userChoiceEditor,
} from "#forms";
import { payrollModel } from "./managers.ts";

/**
 * Each `id` must match a key of the `query` map in the practice server's `Payroll`, which decides
 * what value is compared. `title` is numbered separately and doesn't follow `id`: field 14 has
 * title 12, while field 6 has title 5. The choices of periods, formula sets, rules, states and
 * cost centers are passed as functions that ask the managers, so this table holds no copy of them.
 * The states are compared by order, so their list is requested without the entry for "any".
 */
export const payslipQueryFields = defineQueryFields("hr_pr.qpr.fields", [
  { id: 0, title: 0, operators: "equality" },
  { id: 2, title: 1, operators: "comparison", editor: dateTimeEditor },
  {
    id: 3,
    title: 2,
    operators: "equality",
    editor: choiceEditor(() => payrollModel().getPeriodMgr().listPayrollPeriodChoices()),
  },
  { id: 4, title: 3, editor: dateEditor },
  {
    id: 5,
    title: 4,
    operators: "equality",
    editor: choiceEditor(() => payrollModel().getSalaryFormulaMgr().listFormulaSetChoices()),
  },
  {
    id: 14,
    title: 12,
    operators: "equality",
    editor: choiceEditor(() => payrollModel().getSocialSecurityMgr().listSocialSecurityRuleChoices()),
  },
  {
    id: 6,
    title: 5,
    operators: "comparison",
    editor: choiceEditor(() => payrollModel().getPayslipMgr().listStateChoices({ bNotAddAny: true })),
  },
  { id: 7, title: 6, operators: "equality", editor: userChoiceEditor },
  { id: 8, title: 7, operators: "equality", editor: userChoiceEditor },
  { id: 9, title: 8, operators: "comparison", editor: dateTimeEditor },
  { id: 10, title: 9, operators: "comparison", editor: numberEditor() },
  { id: 11, title: 10, operators: "comparison", editor: numberEditor() },
  { id: 12, title: 11, operators: "equality", editor: userChoiceEditor },
  { id: 15, title: 13, operators: "membership", editor: departmentChoiceEditor },
  { id: 16, title: 14, operators: "membership", editor: departmentChoiceEditor },
  { id: 17, title: 15, operators: "membership", editor: siteChoiceEditor },
  {
    id: 18,
    title: 16,
    operators: "equality",
    editor: choiceEditor(() => models().GetCostCenterMgr().listCostCenterChoices()),
  },
]);
