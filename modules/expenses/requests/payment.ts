/** How people get their money: on one of their bank cards, or in cash. */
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

/** Who decides on the payment begins with the newest decision before theirs; the first is the applicant's. */
const decided = ({ trees }: FormContext, name: string) => {
  const before = trees.slice(0, -1).findLast((form) => form.IsValueExist("Subtotal", "Pay Type"));
  return before?.ReadRawValue("Subtotal", name);
};

export const payment = {
  "Pay Type": choice("dword", "fin_exp.wf.Payment Method:", {
    required: true,
    start: (at) => Number(decided(at, "Pay Type") ?? byCard),
    choices: () => languageChoices("fin_exp.wf.subtotal.paymtd_list", methods),
  }),
  "Card Info": alwaysSaved(
    choice("text", "fin_exp.wf.Card Info:", {
      required: true,
      start: (at) => String(decided(at, "Card Info") ?? ""),
      // not everybody may see somebody's cards
      show: (card, at) => String((decided(at, "Card Info") === card && decided(at, "!Card Info")) || card),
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

/** Without the module that keeps them there are none. */
function cardsOf(person: Person): Choice<string>[] {
  const cards = models().mdlHRCMNMgr?.GetExtUserMgr().CreateTempUseExtUser(person).iBankAcct.ggstCards ?? [];
  return cards.map(([key, bank, number = "", code, place]) => ({
    value: number,
    text: `${key} : ${bank}(${place}) ${number}${code ? `(${code})` : ""}`,
  }));
}

export function offerCards({ "Card Info": card }: Payment, person: Person): void {
  card.choices = cardsOf(person);
}

/**
 * A stored request asks for the cards of its employee; on a new one they come with the head. Where the scheme has no
 * column for the employee, the applicant gets their own.
 */
export function followPayment(form: object, fields: Payment, employee: Field<number | null>): void {
  const { isNew, level, models: managers, on, task } = form as Form;
  const { "Pay Type": method, "Card Info": card } = fields;
  const follow = () => {
    const isByCard = method.value === byCard;
    card.readOnly = !isByCard;
    card.required = isByCard;
    if (!isByCard) card.value = "";
  };
  const load = task(async (ask) => {
    const isReader = !employee.present && level === 0;
    const owner = isReader ? managers.GetAppMgr().GetLoginUserId() : employee.value;
    if (!owner) return;
    const person = await ask(managers.GetUserMgr().GetUserById(owner), "err.basic.user.loadcfg");
    offerCards(fields, person);
  });
  on([method], () => {
    follow();
    // they could not be asked for before
    if (method.value === byCard && card.choices.length === 0) return load();
  });
  follow();
  if (method.present && !(isNew && employee.present)) void load();
}
