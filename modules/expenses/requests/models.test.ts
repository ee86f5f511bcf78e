/** Form models as desktop pages and third-party modules use them. */
import { beforeAll, expect, it } from "vitest";
import { CConfig } from "#records";
import { describeFields } from "../../../src/workflow/forms/field-descriptions.ts";
import { lines, type Practice, startPractice, tree, tryForms } from "../for-tests/start-practice.ts";
import { CWftExpense } from "./claim.ts";
import { CWftLoan, loanRequestType } from "./loan.ts";
import { CWftPayment } from "./payment-request.ts";
import { CWftPurchase, purchaseRequestType } from "./purchase.ts";
import { CWftRepayment } from "./repayment.ts";
import { CWftUsage } from "./usage.ts";

/**
 * One practice serves all tests here, so a test that changed the server would affect those after
 * it.
 */
let practice: Practice;
beforeAll(async () => {
  practice = await startPractice();
});

/**
 * The getters are looked up by name in these tests, so the model is typed as a plain record of
 * functions.
 */
type Model = Record<string, (given?: unknown) => unknown>;
/**
 * Midnight UTC of 2024-03-01 in microseconds, as text, the way a day is stored.
 */
const friday = "1709251200000000";
const amounts = "Currency:DWORD=3\nAmount:FLOAT=1.5";
const totals = "[Subtotal\\Currency\\3]\nSubtotal:FLOAT=1.55";

/**
 * The precursor is the largest signed 64-bit integer. A JavaScript number can't hold it exactly,
 * so the getters have to return it as text.
 */
const head = (section: string, more: string) => `[${section}]
  Precursor:QWORD=9223372036854775807
  Employee:DWORD=1
  !Employee:STRING=Then
  !Branch:STRING=B
  !Department:STRING=D
  !Manager:STRING=M
  !Site:STRING=S
  Cost Center:DWORD=2
  !Cost Center:STRING=C
  ${more}`;
/**
 * The texts must be the stored ones: GetEmployeeTxt gives "Then", not the current name of employee
 * 1.
 */
const headGetters = {
  GetPrecursor: "9223372036854775807",
  GetEmployee: 1,
  GetEmployeeTxt: "Then",
  GetBranchTxt: "B",
  GetDepartmentTxt: "D",
  GetManageTxt: "M",
  GetSiteTxt: "S",
  GetCostCenter: 2,
  GetCostCenterTxt: "C",
};
const payer = "Pay Department:STRING=11\n!Pay Department:STRING=P";
const payerGetters = { GetPayDepartment: "11", GetPayDepartmentTxt: "P" };
/**
 * The negative finish day counts as no day: its text is empty.
 */
const days = `Date:QWORD=${friday}\nFinish Day:QWORD=-62135596800000000\n!Telephone:STRING=5`;
const dayGetters = { GetDate: friday, GetDateTxt: "2024-03-01", GetFinishDayTxt: "", GetTelephone: "5" };

// Each case gives a name, a model class, a stored form and the getters that go beyond the shared
// head. For the claim, 1.55 less a personal part of 0.05 leaves a DptPart of 1.5, and its second
// journey has no times at all. A purchase returns its totals as text, a claim as numbers. A
// section that the form lacks gives "" instead of a list. The loan id in the repayment is beyond
// the exact range of a number, like the precursor.
it.each<[string, new (form?: CConfig) => object, form: string, getters: Record<string, unknown>]>([
  [
    "expense claim",
    CWftExpense,
    `${head("Expense Info", payer)}\nCategory:STRING=a [T]\nTelephone:STRING=5
    [Details\\000]\nSub-Category:STRING=x\nBegin:QWORD=${friday}\nEnd:QWORD=-62135596800000000\n${amounts}
    ${totals}\nPersonal Part:FLOAT=0.05\n[Subtotal]\nInvoice Title:STRING=I\nPay Type:DWORD=1\nCard Info:STRING=6
    Subtotal_Card InfoSaveRawValue:STRING=Card\n[Travel Info]\nPrecursor:QWORD=7\n[Travel Info\\000]\nNumber:STRING=G1
    disDepartTime:STRING=dawn\nStay Minutes:DWORD=90\n[Travel Info\\001]\nNumber:STRING=G2`,
    {
      ...payerGetters,
      GetExpenseInfoPrecursor: "9223372036854775807",
      GetTravelInfoPrecursor: "7",
      GetCategory: "a [T]",
      GetTelephone: "5",
      GetDetailsItems: [
        {
          ID: "000",
          SubCategory: "x",
          Begin: "2024-03-01",
          End: "",
          Currency: 3,
          Amount: 1.5,
          Vouchers: 0,
          Desc: "",
          Participants: "",
        },
      ],
      GetSubtotalInvoiceTitle: "I",
      GetSubtotalPayType: 1,
      GetSubtotalCardInfo: "6",
      GetSubtotalCardInfoTxt: "Card",
      GetSubtotalCurrency: [{ CurrencyId: "3", Subtotal: 1.55, PersonalPart: 0.05, DptPart: 1.5 }],
      GetTravelInfoItems: [
        expect.objectContaining({ ID: "000", Number: "G1", StayMinutes: 90, disDepartTime: "dawn", disArriveTime: "" }),
        expect.objectContaining({ ID: "001", Number: "G2", disDepartTime: "", disArriveTime: "" }),
      ],
    },
  ],
  [
    "loan",
    CWftLoan,
    `${head("Loan Info", payer)}\nType:STRING=t\n[Details\\000]\n${amounts}\nPurpose:STRING=p\n${totals}`,
    {
      ...payerGetters,
      GetLoanInfoPrecursor: "9223372036854775807",
      GetType: "t",
      GetDetailsItems: [{ ID: "000", Currency: 3, Amount: 1.5, Purpose: "p" }],
      GetSubtotalPayType: 0,
      GetSubtotalCurrency: [{ CurrencyId: "3", Subtotal: 1.55 }],
    },
  ],
  [
    "repayment",
    CWftRepayment,
    `${head("Repayment Info", "Receive Dpt.:STRING=11\n!Receive Dpt.:STRING=P")}\n[Details\\000]\n${amounts}\nLoan Proc:QWORD=9007199254740993`,
    {
      GetReceiveDpt: "11",
      GetReceiveDptTxt: "P",
      GetDetailsItems: [{ ID: "000", LoanProc: "9007199254740993", ExpProc: "0", Currency: 3, Amount: 1.5, Desc: "" }],
      GetSubtotalCurrency: "",
    },
  ],
  [
    "payment request",
    CWftPayment,
    `${head("Payment Info", payer)}\nType:STRING=t\n${totals}\n[Subtotal]\nPayee:STRING=y\nAccount Info:STRING=a`,
    {
      ...payerGetters,
      GetPaymentInfoPrecursor: "9223372036854775807",
      GetType: "t",
      GetDetailsItems: "",
      GetSubtotalPayee: "y",
      GetSubtotalAccountInfo: "a",
    },
  ],
  [
    "purchase",
    CWftPurchase,
    `${head("Purchase Info", payer)}\n${days}\nCategory:STRING=c\n${totals}\nDisbursements:FLOAT=12.1`,
    {
      ...payerGetters,
      ...dayGetters,
      GetPurchaseInfoPrecursor: "9223372036854775807",
      GetCategory: "c",
      GetSubtotalInvoiceTitle: "",
      GetSubtotalCurrency: [{ CurrencyId: "3", Subtotal: "1.55", Disbursements: "12.1" }],
    },
  ],
  [
    "equipment usage",
    CWftUsage,
    `${head("Usage Info", "Owner Dpt.:STRING=11\n!Owner Dpt.:STRING=P")}\n${days}\n[Details\\000]\nName:STRING=n\nAmount:DWORD=0`,
    {
      ...dayGetters,
      GetUsageInfoPrecursor: "9223372036854775807",
      GetOwnerDpt: "11",
      GetOwnerDptTxt: "P",
      GetCategory: "",
      GetDetailsItems: [{ ID: "000", SubCategory: "", Name: "n", Amount: 0, Purpose: "" }],
    },
  ],
])("the values of a stored %s", (_, Model, form, own) => {
  // The model is built straight from a stored tree, without opening a form, as other code would do
  // it.
  const model = new Model(tree(form)) as Model;
  const getters = { ...headGetters, ...own };
  // Collecting the results under their names shows all differences at once, and a missing getter
  // fails the test.
  expect(Object.fromEntries(Object.keys(getters).map((name) => [name, model[name]!()]))).toEqual(getters);
});

it("third-party code reads the telephone number of a purchase under its older name", async () => {
  const form = await tryForms(practice, purchaseRequestType, CWftPurchase).open("[Purchase Info]\nEmployee:DWORD=1");
  // The request stores the number as "!Telephone", but the real name has no exclamation mark, like
  // the names of types with a plain Telephone field.
  expect(describeFields(form)).toContainEqual({
    stName: "!TelephoneSaveRawValue",
    nType: 1,
    stRealName: "Purchase Info_Telephone",
    stSubKey: "Purchase Info",
  });
});

it("third-party code iterates a form's fields by their names in the request", async () => {
  // The form deliberately lacks some columns. Branch, department, manager and site are listed all
  // the same, while Telephone and "Cost Center" are not.
  const form = await tryForms(practice, loanRequestType, CWftLoan).open(`[Loan Info]
    Employee:DWORD=1
    !Employee:STRING=Then
    Type:STRING=t
    [Details]
    Currency:DWORD=0
    [Subtotal]
    Pay Type:DWORD=0
    Card Info:STRING=6`);
  // Joins each description into one string of section, name, type and real name, so that the order
  // of the fields is compared as well.
  const entries = describeFields(form).map((one) => [one.stSubKey, one.stName, one.nType, one.stRealName].join());
  expect(entries).toEqual([
    // texts about the employee follow the employee
    "Loan Info,Employee,4,Loan Info_Employee",
    ...["Loan Info,!UserBranchSaveRawValue,1,_UserBranch", "Loan Info,!UserDptSaveRawValue,1,_UserDpt"],
    ...["Loan Info,!ManagerSaveRawValue,1,_Manager", "Loan Info,!SiteSaveRawValue,1,_Site"],
    "Loan Info,Type,1,Loan Info_Type",
    ...["Details,Currency,4,Details_Currency", "Details,Details_Grid,101,Details_Grid"],
    ...["Subtotal,Pay Type,4,Subtotal_Pay Type", "Subtotal,Card Info,1,Card Info"],
  ]);
});

it("a section that third-party code fills in is sent unchanged, with its rows", () => {
  // Built without a tree, so the values can come only from the Reset call.
  const model = new CWftPurchase();
  const sent = new CConfig();
  model.ResetPurchaseInfo({ nEmployee: 3, stEmployeeSRV: "E", stCategory: "c", stDate: "2024-03-01" });
  // The day is given as 2024-03-01 and held in microseconds, the form in which it travels.
  expect(model.iPurchaseInfo.stDate).toBe(friday);
  model.ExportPurchaseInfo(sent);
  // optional columns need a scheme that has them
  expect(lines(sent)).toEqual([
    "[Purchase Info]",
    ...["Category:STRING=c", "Employee:DWORD=3", "!Employee:STRING=E", "!Telephone:STRING=", "!Branch:STRING="],
    ...["!Department:STRING=", "!Site:STRING=", "!Manager:STRING="],
  ]);

  // Starts with a precursor and a telephone number, to show below what a Reset does to values that
  // it isn't given.
  const given = new CWftLoan(tree("[Loan Info]\nPrecursor:QWORD=5\nTelephone:STRING=1"));
  // a missing column is empty, not invalid
  const { stPrecursor, nCostCenter, stPayDepartment, nNoSuchThing } = given.iLoanInfo;
  // The default follows the kind of property: "" for a text, 0 for a number. A name that belongs
  // to no field gives undefined.
  expect([stPrecursor, nCostCenter, stPayDepartment, nNoSuchThing]).toEqual(["5", 0, "", undefined]);
  // the second row is incomplete, but is sent, too
  const details = `Currency:DWORD=0\n[000]\n${amounts}\nPurpose:STRING=p\n[001]\nPurpose:STRING=open`;
  // Reset replaces the section and doesn't merge into it: the precursor of 5 is exported as "0"
  // afterwards.
  given.ResetLoanInfo({ stType: "t" });
  given.ResetDetails({ cfgDetail: tree(details) });
  given.ResetSubtotal({
    PayType: 1,
    CardInfo: "6",
    stCardInfoSRV: "Card",
    cfgCurrency: tree("Currency:DWORD=0\n[Currency\\3]\nSubtotal:FLOAT=1.5"),
  });
  const form = new CConfig();
  // The three sections are exported into the same tree, each under its own name.
  given.ExportLoanInfo(form);
  given.ExportDetails(form);
  given.ExportSubtotal(form);
  expect([form.ReadQWord("Loan Info", "Precursor"), form.ReadString("Loan Info", "Type")]).toEqual(["0", "t"]);
  // Comparing the lines shows that the given rows keep their keys, order and values, with nothing
  // added.
  expect(lines(form.ObtainSubkey("Details"))).toEqual(lines(tree(details)));
  // Blank lines between subkeys are dropped, as just the values and their order matter.
  expect(lines(form.ObtainSubkey("Subtotal")).filter(Boolean)).toEqual([
    ...["Pay Type:DWORD=1", "Card Info:STRING=6", "!Card Info:STRING=Card"],
    ...["Currency:DWORD=0", "[Currency]", "[Currency\\3]", "Subtotal:FLOAT=1.5"],
  ]);
});
