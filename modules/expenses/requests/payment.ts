/** How an employee is paid: to a bank card or in cash. */
import { models } from "#client";
import {
  alwaysSaved,
  type Choice,
  choice,
  type Field,
  type Form,
  type FormContext,
  languageChoices,
  type Person,
} from "#forms";

const [byCard, methods] = [0, 2];

/** Returns the value that the applicant or the latest approver before this step has chosen. */
const latestDecision = ({ trees }: FormContext, name: string) => {
  const before = trees.slice(0, -1).findLast((form) => form.IsValueExist("Subtotal", "Pay Type"));
  return before?.ReadRawValue("Subtotal", name);
};

export const payment = {
  "Pay Type": choice("dword", "fin_exp.wf.Payment Method:", {
    required: true,
    start: (context) => Number(latestDecision(context, "Pay Type") ?? byCard),
    choices: () => languageChoices("fin_exp.wf.subtotal.paymtd_list", methods),
  }),
  "Card Info": alwaysSaved(
    choice("text", "fin_exp.wf.Card Info:", {
      required: true,
      start: (context) => String(latestDecision(context, "Card Info") ?? ""),
      // the card's saved text, for approvers who may not read the employee's cards
      show: (card, context) =>
        String((latestDecision(context, "Card Info") === card && latestDecision(context, "!Card Info")) || card),
      with: "Pay Type",
      name: "Card Info",
      savedText: ["!Card Info", "Subtotal_Card InfoSaveRawValue"],
    }),
  ),
};

interface Payment {
  readonly "Pay Type": Field<number | null>;
  readonly "Card Info": Field<string>;
}

/** Returns no cards if the module that stores them isn't installed. */
function cardsOf(person: Person): Choice<string>[] {
  const cards = models().mdlHRCMNMgr?.GetExtUserMgr().CreateTempUseExtUser(person).iBankAcct.ggstCards ?? [];
  return cards.map(([key, bank, number = "", code, place]) => ({
    value: number,
    text: `${key} : ${bank}(${place}) ${number}${code ? `(${code})` : ""}`,
  }));
}

export function setCardChoices({ "Card Info": card }: Payment, person: Person): void {
  card.choices = cardsOf(person);
}

/**
 * Offers the employee's cards if the payment is by card. In a new request, `bindApplicant` loads the employee's record with
 * the cards; here it is loaded for stored requests, and for schemes without an employee, which use the applicant's cards.
 */
export function bindPayment(form: object, fields: Payment, employee: Field<number | null>): void {
  const { isNew, level, models: managers, on, task } = form as Form;
  const { "Pay Type": method, "Card Info": card } = fields;
  const updateCard = () => {
    const isByCard = method.value === byCard;
    card.readOnly = !isByCard;
    card.required = isByCard;
    if (!isByCard) card.value = "";
  };
  const load = task(async (ask) => {
    const usesApplicant = !employee.present && level === 0;
    const owner = usesApplicant ? managers.GetAppMgr().GetLoginUserId() : employee.value;
    if (!owner) return;
    const person = await ask(managers.GetUserMgr().GetUserById(owner), "err.basic.user.loadcfg");
    setCardChoices(fields, person);
  });
  on([method], () => {
    updateCard();
    // load the cards again if that has failed before
    if (method.value === byCard && card.choices.length === 0) return load();
  });
  updateCard();
  if (method.present && !(isNew && employee.present)) void load();
}
