/** Expense claim: expenses of an employee for the company, in several currencies. */
import {
  choice,
  codecs,
  date,
  defineFormModel,
  defineRequestType,
  type FieldsOf,
  type Form,
  fieldSet,
  hiddenSection,
  number,
  requestPicker,
  rowList,
  selectOnlyChoice,
  textArea,
  textBox,
} from "#forms";
import { type CConfig, formatStoredTime, roundDecimals } from "#records";
import { requestTypeIds } from "../request-types.ts";
import { addAmounts, type CurrencyAmount, formatMoney } from "./amounts.ts";
import {
  applicantFields,
  fillApplicantFields,
  getterNameByOldName,
  payingDepartmentField,
  precursorField,
  requiredFieldOptions,
} from "./applicant.ts";
import { bindSubCategories, categoryField, subCategoryField } from "./categories.ts";
import { currencyField } from "./choices.ts";
import { bindCardFieldToPaymentMethod, paymentFields, setCardChoices } from "./payment.ts";
import { addMissingTotals, bindTotalsToRows, currencyRowOptions } from "./totals.ts";

const claimTypeId = requestTypeIds.nExpenseWftId;
/**
 * The index picks a column title. It doesn't follow the order of the fields: Participants uses 7
 * and Desc uses 6.
 */
const labelKeyOfCell = (titleIndex: number) => ["fin_exp.exp.details.grid", titleIndex] as const;
const labelKeyOfTotal = (titleIndex: number) => ["fin_exp.sub.grid.subtotal", titleIndex] as const;
const precursorFields = { Precursor: requestPicker("fin_exp.wf.Precursor", {}) };

/** Removes the marks "[T]", "[O]" and "[P]" (travel, overtime, purchase) from the end of a category's name. */
const titleOfCategory = (name: string): string => name.replace(/\[[TOP]\][\s\S]*/, "").trim();

/**
 * Derives the organization's share from a stored total, because "Organization Part" itself is not
 * saved. Missing amounts count as 0: a Subtotal of 1.55 with a "Personal Part" of 0.05 gives a
 * DptPart of 1.5.
 */
const calculateAmountPaidByOrganization = (total: CConfig) => ({
  DptPart: roundDecimals(
    (codecs.double.read(total, "Subtotal") ?? 0) - (codecs.double.read(total, "Personal Part") ?? 0),
  ),
});

/** Returns the times as the travel request has stored them for display, or else in local time. */
function readDisplayTimes(journey: CConfig) {
  // The departure time decides for both times. A journey stored with disDepartTime but without
  // disArriveTime gets an empty arrival text, and its "Arrive Time" isn't consulted.
  const hasDisplayTimes = journey.IsValueExist("", "disDepartTime");
  const readTimeText = (displayName: string, name: string) =>
    hasDisplayTimes ? codecs.text.read(journey, displayName) : formatStoredTime(codecs.text.read(journey, name));
  return {
    disDepartTime: readTimeText("disDepartTime", "Depart Time"),
    disArriveTime: readTimeText("disArriveTime", "Arrive Time"),
  };
}

/** Journeys of the linked travel request. Only third-party code reads them. */
const journeysField = rowList(
  {
    "Depart Time": choice("qword", "", { member: "Departime" }),
    Orgin: number("count", ""),
    "Arrive Time": choice("qword", ""),
    Destination: number("count", ""),
    "Travel Method": number("count", ""),
    Number: textBox(""),
    "Stay Minutes": number("count", ""),
    Accommodation: textBox(""),
    Remarks: textBox(""),
  },
  { exposedAs: { list: "gitems", id: "ID", readExtraMembers: readDisplayTimes } },
);

/**
 * Section and field names are also the names in the stored request, so renaming one breaks the
 * reading of claims that are already stored. The rules of claimRequestType use the same section
 * names as keys. In the totals grid the user enters just "Personal Part", which starts at 0; the
 * other columns are read-only.
 */
const formSections = {
  "Expense Info": fieldSet("dlg.fin_exp.exp.Expense Info", {
    Precursor: precursorField(claimTypeId),
    Category: categoryField("fin_exp.exp.Category:", "Expense Categories", titleOfCategory),
    Employee: applicantFields.Employee,
    Telephone: applicantFields.Telephone,
    "!Branch": applicantFields["!Branch"],
    "!Department": applicantFields["!Department"],
    "Pay Department": payingDepartmentField(),
    "!Site": applicantFields["!Site"],
    "!Manager": applicantFields["!Manager"],
    "Cost Center": applicantFields["Cost Center"],
  }),
  Details: fieldSet("fin_exp.exp.Details", {
    Grid: rowList(
      {
        "Sub-Category": subCategoryField(labelKeyOfCell(0)),
        Begin: date(labelKeyOfCell(1)),
        End: date(labelKeyOfCell(2)),
        Currency: currencyField(labelKeyOfCell(3), { required: true }),
        Amount: number("double", labelKeyOfCell(4), { required: true, show: formatMoney }),
        Vouchers: number("count", labelKeyOfCell(5), { show: (count) => (count === 0 ? "" : String(count)) }),
        Participants: textBox(labelKeyOfCell(7)),
        Desc: textArea(labelKeyOfCell(6)),
      },
      {
        with: "Sub-Category",
        allColumns: true,
        digits: 3,
        grows: ["Sub-Category", "Currency", "Amount"],
        summary: { title: "Sub-Category", amount: ["Currency", "Amount"] },
      },
    ),
  }),
  Subtotal: fieldSet("fin_exp.exp.Subtotal", {
    "Invoice Title": textBox("fin_exp.sub.Invoice Title:", requiredFieldOptions),
    ...paymentFields,
    Grid: rowList(
      {
        Currency: currencyField(labelKeyOfTotal(0), { readOnly: true }),
        Subtotal: number("double", labelKeyOfTotal(1), { readOnly: true, show: formatMoney }),
        "Personal Part": number("double", labelKeyOfTotal(2), { start: () => 0, show: formatMoney }),
        "Organization Part": number("double", labelKeyOfTotal(3), { readOnly: true, saved: false, show: formatMoney }),
      },
      {
        ...currencyRowOptions,
        sendsWith: "Personal Part",
        exposedAs: { ...currencyRowOptions.exposedAs, readExtraMembers: calculateAmountPaidByOrganization },
      },
    ),
  }),
  "Travel Info": hiddenSection({ ...precursorFields, Journeys: journeysField }),
  "OT Info": hiddenSection(precursorFields),
  "Purchase Info": hiddenSection(precursorFields),
};

type ClaimForm = Form<typeof formSections>;
type DetailRow = FieldsOf<(typeof formSections)["Details"]["fields"]>["Grid"]["rows"][number];
/**
 * An empty amount counts as 0, so a row without an amount can still be added up. Live totals and
 * those added in read-only forms both use this function, which keeps the two in agreement.
 */
const currencyAndAmountOf = ({ Currency, Amount }: DetailRow): CurrencyAmount => [Currency.value, Amount.value ?? 0];

/**
 * Four sections of a claim have a Precursor field, so the model is told which one stands for the
 * whole request. GetPrecursor then returns the value in "Expense Info", while
 * GetTravelInfoPrecursor returns the one in "Travel Info".
 */
export class CWftExpense extends defineFormModel(formSections, getterNameByOldName) {
  constructor(form?: CConfig) {
    super(form);
    this.setPrecursorSectionName("iExpenseInfo");
  }
}

/** The dates follow the scheme's columns, sub-categories the category, and totals the rows. */
function addDetailRowRules(form: ClaimForm): void {
  const { "Expense Info": applicantSection, Details, Subtotal } = form.fields;
  // Asks the last tree in form.trees, so the form needs at least one tree by the time the rules
  // run.
  const hasColumn = (name: string) => form.trees.at(-1)!.IsValueExist("Details", name);
  bindSubCategories(form, "Expense Categories", applicantSection.Category, Details.Grid);
  Details.Grid.each((row) => {
    // The two dates are looked up separately: a scheme with a Begin column but no End column
    // requires Begin and leaves End optional.
    row.Begin.required = hasColumn("Begin");
    row.End.required = hasColumn("End");
  });
  bindTotalsToRows(form, Details.Grid, Subtotal.Grid, currencyAndAmountOf);
}

/**
 * Keeps "Organization Part" at Subtotal minus "Personal Part" in the shown form: 0.05 out of 1.55
 * leaves 1.5. Readers of a stored claim get the same figure from
 * calculateAmountPaidByOrganization.
 */
function updateAmountPaidByOrganizationOnChange({ fields: { Details, Subtotal }, editable, on }: ClaimForm): void {
  Subtotal.Grid.each((row) => {
    const updateAmountPaidByOrganization = () => {
      const personalPart = row["Personal Part"].value;
      // A read-only form leaves the result empty when no personal part is stored, instead of
      // showing that the organization pays everything. In an editable form an empty personal part
      // counts as 0.
      const isUnanswered = !editable && personalPart === null;
      row["Organization Part"].value = isUnanswered ? null : addAmounts(row.Subtotal.value ?? 0, -(personalPart ?? 0));
    };
    // The listener watches "Personal Part" alone, so the direct call after it is needed to fill in
    // the value before anyone types.
    on([row["Personal Part"]], updateAmountPaidByOrganization);
    updateAmountPaidByOrganization();
  });
  // Works out totals that a stored claim lacks from its detail rows.
  if (!editable) addMissingTotals(Details.Grid, Subtotal.Grid, currencyAndAmountOf, "Personal Part");
}

export const claimRequestType = defineRequestType({
  id: claimTypeId,
  title: "fin_exp.Expense WF",
  model: CWftExpense,
  tables: ({ models }) => [models.mdlFinMgr],
  rules: {
    "Expense Info"(form) {
      const { "Expense Info": applicantSection, Subtotal } = form.fields;
      // The callback hands the employee on to the payment section, so that the cards on offer are
      // those of the employee, not of whoever fills in the form.
      fillApplicantFields(form, applicantSection, applicantSection["Pay Department"], (person) =>
        setCardChoices(Subtotal, person),
      );
      selectOnlyChoice(applicantSection.Category);
    },
    Details: addDetailRowRules,
    Subtotal: (form) => bindCardFieldToPaymentMethod(form, form.fields.Subtotal, form.fields["Expense Info"].Employee),
  },
  shownRules: {
    Subtotal: updateAmountPaidByOrganizationOnChange,
  },
});
