/** Fields for the end of a contract or probation: a number of months, an end date, or no end. */
import { lpk } from "#client";
import { date, type Field, type FieldType, type Form, number, withSetup } from "#forms";
import { AddUTCMonth, day, ToFixedStr } from "#records";
import { CONTRACT_INVALID_PERIOD } from "../sections.ts";

type MonthsField = Field<number | null>;
const maxMonths = 1200;

export const months = (label: string): FieldType<MonthsField> =>
  withSetup(number("double", label), (field) => {
    // the server stores 0 for "no number of months"
    if (field.value === 0) field.value = null;
    field.valid = () => field.value === null || (field.value >= 0 && field.value <= maxMonths);
  });

const savedIfSet = (type: FieldType<Field<string>>): FieldType<Field<string>> => ({
  ...type,
  write(field, section, context) {
    if (field.value !== "") type.write(field, section, context);
  },
});

export const probationEnd = savedIfSet(
  date("hr_em.user.cntr.Prob. End:", { with: "Probation", name: "~Contract_ProbEnd", member: "ProbEndDate" }),
);

const legacyNames = ["!End date", "~Contract_EndDate"] as const;
const end = date("hr_em.user.cntr.End Date:", { with: "Begin date", name: legacyNames[1], legacyNames });
export const contractEnd = savedIfSet(
  withSetup(end, (field, { tree, isBlank }) => {
    // some requests have an empty "End Date" and the real one under the legacy name
    if (field.value === "" && tree && !isBlank) field.value = day(legacyNames[0]).read(tree, "");
  }),
);

/** Last day of a contract that begins on this day. A fraction of a month counts as that part of 30 days. */
function lastDay(begin: string, length: number): string {
  const whole = Math.trunc(length);
  return AddUTCMonth(begin, whole, "-", Math.round((length - whole) * 30) - 1);
}

/** Computes the end date from the number of months. If the user sets the end date, the number is cleared. */
export function bindEndToMonths(
  form: Pick<Form, "on">,
  begin: Field<string>,
  length: MonthsField,
  end: Field<string>,
): void {
  const updateEnd = (isNewLength: boolean) => {
    if (begin.value === "") return;
    const { value } = length;
    if (value !== null && value > 0 && value <= maxMonths) end.value = lastDay(begin.value, value);
    else if (isNewLength) end.value = "";
  };
  // changing the begin doesn't clear an end date that the user has set
  form.on([begin], () => updateEnd(false));
  form.on([length], () => updateEnd(true));
  form.on([end], () => {
    length.value = null;
  });
}

/**
 * Sets the text of a read-only number of months: "12 Months", or "-" if only the end date is set.
 * @param endless language key of the text for "no end"
 */
export function showMonths(length: MonthsField, end: Field<string>, endless: string): void {
  if (length.value !== null) length.text = `${ToFixedStr(length.value, { bAuto: true })} ${lpk("Months")}`;
  else length.text = end.value === "" ? lpk(endless) : CONTRACT_INVALID_PERIOD;
}

export const monthsText = ({ value }: MonthsField): string =>
  value === null ? CONTRACT_INVALID_PERIOD : ToFixedStr(value, { bAuto: true });
