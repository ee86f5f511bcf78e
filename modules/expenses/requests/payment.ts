/** How an employee is paid: to a bank card or in cash. */
import { models } from "#client";
import {
  alwaysSaved,
  type Choice,
  choice,
  type Field,
  type Form,
  type FormContext,
  makeChoicesFromTexts,
  type Person,
} from "#forms";

const [paidByCard, methodCount] = [0, 2];

/** Returns the value that the applicant or the latest approver before this step has chosen. */
const readValueOfEarlierStep = ({ trees }: FormContext, name: string) => {
  const earlierForm = trees.slice(0, -1).findLast((form) => form.IsValueExist("Subtotal", "Pay Type"));
  return earlierForm?.ReadRawValue("Subtotal", name);
};

export const paymentFields = {
  "Pay Type": choice("dword", "fin_exp.wf.Payment Method:", {
    required: true,
    start: (context) => Number(readValueOfEarlierStep(context, "Pay Type") ?? paidByCard),
    choices: () => makeChoicesFromTexts("fin_exp.wf.subtotal.paymtd_list", methodCount),
  }),
  "Card Info": alwaysSaved(
    choice("text", "fin_exp.wf.Card Info:", {
      required: true,
      start: (context) => String(readValueOfEarlierStep(context, "Card Info") ?? ""),
      // the card's saved text, for approvers who may not read the employee's cards
      show: (card, context) =>
        String(
          (readValueOfEarlierStep(context, "Card Info") === card && readValueOfEarlierStep(context, "!Card Info")) ||
            card,
        ),
      with: "Pay Type",
      name: "Card Info",
      savedText: ["!Card Info", "Subtotal_Card InfoSaveRawValue"],
    }),
  ),
};

interface PaymentSection {
  readonly "Pay Type": Field<number | null>;
  readonly "Card Info": Field<string>;
}

/** Returns no cards if the module that stores them isn't installed. */
function listCardChoices(person: Person): Choice<string>[] {
  const cards = models().mdlHRCMNMgr?.getUserHrDataMgr().readExtension(person).iBankAcct.ggstCards ?? [];
  return cards.map(([key, bank, number = "", code, place]) => ({
    value: number,
    text: `${key} : ${bank}(${place}) ${number}${code ? `(${code})` : ""}`,
  }));
}

export function setCardChoices({ "Card Info": card }: PaymentSection, person: Person): void {
  card.choices = listCardChoices(person);
}

/**
 * Offers the employee's cards if the payment is by card. In a new request, `fillApplicantFields` loads the employee's
 * record with the cards; here it is loaded for stored requests, and for schemes without an employee, which use the
 * applicant's cards.
 */
export function bindCardFieldToPaymentMethod(
  form: object,
  fields: PaymentSection,
  employee: Field<number | null>,
): void {
  const { isNew, level, models: formModels, on, task } = form as Form;
  const { "Pay Type": method, "Card Info": card } = fields;
  const updateCardField = () => {
    const isByCard = method.value === paidByCard;
    card.readOnly = !isByCard;
    card.required = isByCard;
    if (!isByCard) card.value = "";
  };
  const loadBankCards = task(async (ask) => {
    const isPaidToApplicant = !employee.present && level === 0;
    const cardOwnerId = isPaidToApplicant ? formModels.getLoggedInUserMgr().GetLoginUserId() : employee.value;
    if (!cardOwnerId) return;
    const person = await ask(formModels.GetUserMgr().loadUser(cardOwnerId), "err.basic.user.loadcfg");
    setCardChoices(fields, person);
  });
  on([method], () => {
    updateCardField();
    // load the cards again if that has failed before
    if (method.value === paidByCard && card.choices.length === 0) return loadBankCards();
  });
  updateCardField();
  if (method.present && !(isNew && employee.present)) void loadBankCards();
}
