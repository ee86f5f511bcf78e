/** Expense claim: what somebody has paid for the company, line by line and in several currencies. */
import {
  choice,
  date,
  defineWorkflow,
  type Form,
  fieldSet,
  formModel,
  kept,
  lines,
  number,
  request,
  textArea,
  textBox,
} from "#forms";
import type { CConfig } from "#records";
import { applicant, followApplicant, precursor } from "./applicant.ts";
import { categories, categoryText, subCategories } from "./categories.ts";
import { currency, offeredOnly } from "./offered.ts";
import { followPayment, offerCards, payment } from "./payment.ts";
import { followLines, money, sum } from "./totals.ts";

const claimType = 131345;
const listed = ({ options }: Pick<Form, "options">) => options.ObtainSubkeyIfExist("Expense Categories");
const cell = (title: number) => ["fin_exp.exp.details.grid", title] as const;
const total = (title: number) => ["fin_exp.sub.grid.subtotal", title] as const;
const cited = { Precursor: request("fin_exp.wf.Precursor", {}) };

const sections = {
  "Expense Info": fieldSet("dlg.fin_exp.exp.Expense Info", {
    Precursor: precursor(claimType),
    Category: offeredOnly(
      choice("text", "fin_exp.exp.Category:", {
        required: true,
        choices: (at) => categories(listed(at)),
        show: categoryText,
      }),
    ),
    Employee: applicant.Employee,
    Telephone: applicant.Telephone,
    "!Branch": applicant["!Branch"],
    "!Department": applicant["!Department"],
    "Pay Department": applicant["Pay Department"],
    "!Site": applicant["!Site"],
    "!Manager": applicant["!Manager"],
    "Cost Center": applicant["Cost Center"],
  }),
  Details: fieldSet("fin_exp.exp.Details", {
    Grid: lines(
      {
        "Sub-Category": offeredOnly(choice("text", cell(0), { required: true })),
        Begin: date(cell(1)),
        End: date(cell(2)),
        Currency: currency(cell(3), { required: true }),
        Amount: number("double", cell(4), { required: true, show: money }),
        Vouchers: number("dword", cell(5), { show: (count) => (count === 0 ? "" : String(count)) }),
        Participants: textBox(cell(7)),
        Desc: textArea(cell(6)),
      },
      {
        with: "Sub-Category",
        allColumns: true,
        digits: 3,
        grows: ["Sub-Category", "Currency", "Amount"],
        brief: { title: "Sub-Category", amount: ["Currency", "Amount"] },
      },
    ),
  }),
  Subtotal: fieldSet("fin_exp.exp.Subtotal", {
    "Invoice Title": textBox("fin_exp.sub.Invoice Title:", { required: true, optionalColumn: true }),
    ...payment,
    Grid: lines(
      {
        Currency: currency(total(0), { readOnly: true }),
        Subtotal: number("double", total(1), { readOnly: true, show: money }),
        "Personal Part": number("double", total(2), { start: () => 0, show: money }),
        "Organization Part": number("double", total(3), { readOnly: true, saved: false, show: money }),
      },
      {
        with: "Currency",
        at: "Currency",
        key: "Currency",
        allColumns: true,
        grows: false,
        brief: { title: "Currency", amount: ["Subtotal"] },
      },
    ),
  }),
  "Travel Info": kept(cited),
  "OT Info": kept(cited),
  "Purchase Info": kept(cited),
};
type ClaimForm = Form<typeof sections>;

export class CWftExpense extends formModel(sections) {
  constructor(form?: CConfig) {
    super(form);
    this.SetPrecursorOwnerObjName("iExpenseInfo");
  }
  private get head() {
    return this.fields["Expense Info"];
  }
  private get totals() {
    return this.fields.Subtotal;
  }
  GetExpenseInfoPrecursor = () => this.head.Precursor.value;
  GetTravelInfoPrecursor = () => this.fields["Travel Info"].Precursor.value;
  GetOTInfoPrecursor = () => this.fields["OT Info"].Precursor.value;
  GetPurchaseInfoPrecursor = () => this.fields["Purchase Info"].Precursor.value;
  GetEmployee = () => this.head.Employee.value ?? 0;
  GetEmployeeTxt = () => this.head.Employee.text;
  GetBranchTxt = () => this.head["!Branch"].value;
  GetDepartmentTxt = () => this.head["!Department"].value;
  GetManageTxt = () => this.head["!Manager"].value;
  GetSiteTxt = () => this.head["!Site"].value;
  GetPayDepartment = () => this.head["Pay Department"].value;
  GetPayDepartmentTxt = () => this.head["Pay Department"].text;
  GetCostCenter = () => this.head["Cost Center"].value ?? 0;
  GetCostCenterTxt = () => this.head["Cost Center"].text;
  GetCategory = () => this.head.Category.value;
  GetTelephone = () => this.head.Telephone.value;
  GetSubtotalInvoiceTitle = () => this.totals["Invoice Title"].value;
  GetSubtotalPayType = () => this.totals["Pay Type"].value ?? 0;
  GetSubtotalCardInfo = () => this.totals["Card Info"].value;
  GetSubtotalCardInfoTxt = () => this.totals["Card Info"].text;
}

const rules = {
  "Expense Info"(form: ClaimForm) {
    const { "Expense Info": head, Subtotal } = form.fields;
    followApplicant(form as Form, head, head["Pay Department"], (person) => offerCards(Subtotal, person));
    const [only, ...others] = head.Category.choices;
    if (head.Category.value === "" && only && others.length === 0) head.Category.value = only.value as string;
  },
  Details(form: ClaimForm) {
    const { "Expense Info": head, Details, Subtotal } = form.fields;
    const isAsked = (name: string) => form.trees.at(-1)!.IsValueExist("Details", name);
    Details.Grid.each((line) => {
      line["Sub-Category"].choices = () => subCategories(listed(form), head.Category.value);
      line.Begin.required = isAsked("Begin");
      line.End.required = isAsked("End");
    });
    const amounts = () =>
      Details.Grid.items.map(({ Currency, Amount }): [number | null, number | null] => [Currency.value, Amount.value]);
    form.on([Details.Grid], followLines(Subtotal.Grid, "Personal Part", amounts));
  },
  Subtotal(form: ClaimForm) {
    followPayment(form as Form, form.fields.Subtotal, form.fields["Expense Info"].Employee);
  },
};

export const claim = defineWorkflow({
  id: claimType,
  title: "fin_exp.Expense WF",
  model: CWftExpense,
  rules,
  shownRules: {
    Subtotal({ fields: { Subtotal }, on }) {
      Subtotal.Grid.each((row) => {
        const rest = () => {
          row["Organization Part"].value = sum(row.Subtotal.value ?? 0, -(row["Personal Part"].value ?? 0));
        };
        on([row["Personal Part"]], rest);
        rest();
      });
    },
  },
});
