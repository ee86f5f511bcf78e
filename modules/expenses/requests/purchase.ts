/** Purchase: an employee asks the company to buy goods. */
import { lpk } from "#client";
import {
  codecs,
  date,
  defineFormModel,
  defineRequestType,
  type FieldsOf,
  type Form,
  fieldSet,
  formatNumber,
  number,
  rowList,
  selectOnlyChoice,
  textArea,
  textBox,
  withSetup,
} from "#forms";
import { type CConfig, roundDecimals, ToFixedStr } from "#records";
import { requestTypeIds } from "../request-types.ts";
import { addAmounts, type CurrencyAmount, formatMoney, formatWithUpToTwoDecimals, multiplyAmounts } from "./amounts.ts";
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
import { currencyField } from "./choices.ts";
import { addMissingTotals, bindTotalsToRows, currencyRowOptions } from "./totals.ts";

/**
 * One id both registers the type and limits the `Precursor` field. A payment request differs here:
 * it passes a list of types and states instead.
 */
const purchaseTypeId = requestTypeIds.nPurchaseWftId;
/**
 * The category field and `bindSubCategories` must get the same option name, otherwise the
 * sub-categories would be looked up in another list than the chosen category.
 */
const categoriesOptionName = "Product Categories";
/**
 * A label is a pair of a text key and an index into its column titles. Indexes 0 to 6 follow the
 * order of the titles, so a column inserted in the middle shifts the indexes after it.
 */
const labelKeyOfCell = (titleIndex: number) => ["fin_exp.pur.details.grid", titleIndex] as const;
/**
 * Works like `labelKeyOfCell`, with indexes 0 to 3 for the columns of the totals.
 */
const labelKeyOfTotal = (titleIndex: number) => ["fin_exp.pur.sub.grid.subtotal", titleIndex] as const;

/** Options of required cells that every row has, even if the scheme doesn't define a column for them. */
const requiredCellOptions = { required: true, with: "Sub-Category" };

/** Third-party code reads these amounts as texts. */
function readAmountTexts(total: CConfig) {
  // An amount that isn't stored counts as 0, so readers of an older total without `Disbursements`
  // get the text of a zero and not a missing member.
  const readAmountText = (name: string) => ToFixedStr(codecs.double.read(total, name) ?? 0, { bAuto: true });
  return { Subtotal: readAmountText("Subtotal"), Disbursements: readAmountText("Disbursements") };
}

/**
 * Only null is replaced, so a stored amount such as 500.25 stays. Blank and read-only fields keep
 * null, because `updateRebateOnChange` needs it there to tell "not answered yet" from a paid
 * amount of 0.
 */
const paidAmountField = withSetup(
  number("double", labelKeyOfTotal(2), { show: formatWithUpToTwoDecimals }),
  (field, { isBlank, readOnly }) => {
    // older requests have totals without this amount
    if (!isBlank && !readOnly) field.value ??= 0;
  },
);

/**
 * `Sum` is a normal editable cell although a rule computes it, so a user may overwrite the
 * product. `Rebate` is the opposite: it is read-only and has `saved: false`, so it must be
 * computed again whenever a form opens.
 */
const formSections = {
  "Purchase Info": fieldSet("dlg.fin_exp.pur.Purchase Info", {
    Precursor: precursorField(purchaseTypeId),
    Category: categoryField("fin_exp.pur.Category:", categoriesOptionName),
    Employee: applicantFields.Employee,
    "!Telephone": readOnlyTelephoneField("Purchase Info"),
    "!Branch": applicantFields["!Branch"],
    "!Department": applicantFields["!Department"],
    Date: date("fin_exp.pur.Date:", requiredFieldOptions),
    "Finish Day": date("fin_exp.pur.Finish Day:", requiredFieldOptions),
    "Pay Department": payingDepartmentField(),
    "!Site": applicantFields["!Site"],
    "!Manager": applicantFields["!Manager"],
    "Cost Center": applicantFields["Cost Center"],
  }),
  Details: fieldSet("fin_exp.pur.Details", {
    Grid: rowList(
      {
        "Sub-Category": subCategoryField(labelKeyOfCell(0)),
        Name: textBox(labelKeyOfCell(1), { required: true }),
        Currency: currencyField(labelKeyOfCell(2), requiredCellOptions),
        Price: number("double", labelKeyOfCell(3), { ...requiredCellOptions, show: formatMoney }),
        Amount: number("double", labelKeyOfCell(4), { ...requiredCellOptions, show: (amount) => formatNumber(amount) }),
        Sum: number("double", labelKeyOfCell(5), { ...requiredCellOptions, show: formatMoney }),
        Desc: textArea(labelKeyOfCell(6)),
      },
      {
        with: "Sub-Category",
        digits: 3,
        // a row with only a description is empty
        countsBy: ["Sub-Category", "Name", "Currency", "Price", "Amount", "Sum"],
        summary: { title: "Sub-Category", amount: ["Currency", "Sum"] },
      },
    ),
  }),
  Subtotal: fieldSet("fin_exp.pur.Subtotal", {
    "Invoice Title": textBox("fin_exp.pur.sub.Invoice Title:", { required: true }),
    Grid: rowList(
      {
        Currency: currencyField(labelKeyOfTotal(0), { readOnly: true }),
        Subtotal: number("double", labelKeyOfTotal(1), { readOnly: true, show: formatWithUpToTwoDecimals }),
        Disbursements: paidAmountField,
        Rebate: number("double", labelKeyOfTotal(3), {
          readOnly: true,
          saved: false,
          // Only an exact 0 shows as "<None>". A null never means "no difference" here; it marks a
          // request whose paid amount is still open.
          show: (percent) => (percent === 0 ? lpk("<None>") : `${percent}%`),
        }),
      },
      {
        ...currencyRowOptions,
        sendsWith: "Disbursements",
        exposedAs: { ...currencyRowOptions.exposedAs, readExtraMembers: readAmountTexts },
      },
    ),
  }),
};

type PurchaseForm = Form<typeof formSections>;
/**
 * The row type is derived from the sections, so a column that is renamed or removed above turns
 * its uses in the rules into type errors.
 */
type DetailRow = FieldsOf<(typeof formSections)["Details"]["fields"]>["Grid"]["rows"][number];
/**
 * A row without a sum adds 0 to its currency. Both `bindTotalsToRows` and `addMissingTotals` get
 * this function, so totals made while editing and totals added for reading count the rows alike.
 */
const currencyAndSumOf = ({ Currency, Sum }: DetailRow): CurrencyAmount => [Currency.value, Sum.value ?? 0];

export class CWftPurchase extends defineFormModel(formSections, getterNameByOldName) {}

/** Returns the difference between the paid amount and the total, in percent. */
const calculateDifferencePercent = (total: number, paid: number): number =>
  total === 0 ? 0 : roundDecimals((addAmounts(paid, -total) / total) * 100);

/** Sub-categories follow the category, sums follow price and amount, and totals the rows. */
function addDetailRowRules(form: PurchaseForm): void {
  const { "Purchase Info": applicantSection, Details, Subtotal } = form.fields;
  bindSubCategories(form, categoriesOptionName, applicantSection.Category, Details.Grid);
  Details.Grid.each(({ Price, Amount, Sum }) => {
    // The rule isn't run at the start, so a stored sum that the user has changed survives opening.
    // A row with price 3, amount 2.5 and sum 35.1 keeps 35.1 until price or amount changes; then
    // the sum becomes the product.
    form.on([Price, Amount], () => {
      // With both cells empty the sum is null and not 0, because `Sum` is listed in `countsBy` and
      // a 0 could make an empty row count as filled. If only one is empty, it counts as 0: price 3
      // without an amount gives 0.
      const isEmpty = Price.value === null && Amount.value === null;
      Sum.value = isEmpty ? null : multiplyAmounts(Price.value ?? 0, Amount.value ?? 0);
    });
  });
  bindTotalsToRows(form, Details.Grid, Subtotal.Grid, currencyAndSumOf);
}

function updateRebateOnChange({ fields: { Details, Subtotal }, editable, on }: PurchaseForm): void {
  Subtotal.Grid.each((row) => {
    const updateRebate = () => {
      // In a form that can't be edited, a missing paid amount means there is no answer yet, so no
      // percentage appears. With a total of 400, a paid amount of 500 gives 25 and 300 gives -25.
      // A total of 0 gives 0 whatever was paid, which avoids a division by zero.
      const isUnanswered = !editable && row.Disbursements.value === null;
      row.Rebate.value = isUnanswered
        ? null
        : calculateDifferencePercent(row.Subtotal.value ?? 0, row.Disbursements.value ?? 0);
    };
    on([row.Disbursements], updateRebate);
    // `on` reacts only to changes, and the rebate isn't stored, so the first value has to be set
    // here.
    updateRebate();
  });
  if (!editable) addMissingTotals(Details.Grid, Subtotal.Grid, currencyAndSumOf, "Disbursements");
}

export const purchaseRequestType = defineRequestType({
  id: purchaseTypeId,
  title: "fin_exp.Purchase WF",
  model: CWftPurchase,
  // `currencies` in `offered.ts` gets its names and choices from this same manager.
  tables: ({ models }) => [models.mdlFinMgr],
  rules: {
    "Purchase Info"(form) {
      const applicantSection = form.fields["Purchase Info"];
      fillApplicantFields(form, applicantSection, applicantSection["Pay Department"]);
      selectOnlyChoice(applicantSection.Category);
    },
    Details: addDetailRowRules,
  },
  shownRules: {
    Subtotal: updateRebateOnChange,
  },
});
