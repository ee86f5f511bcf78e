/** Fields for the end of a contract or probation: a number of months, an end date, or no end. */
import { lpk } from "#client";
import { date, type Field, type FieldType, type Form, number, withSetup } from "#forms";
import { AddUTCMonth, day, ToFixedStr } from "#records";
import { missingMonthsText } from "../sections.ts";

type MonthsField = Field<number | null>;

export const makeMonthsField = (label: string): FieldType<MonthsField> =>
  withSetup(number("double", label), (field) => {
    // the server stores 0 for "no number of months"
    if (field.value === 0) field.value = null;
    field.valid = () => field.value === null || field.value >= 0;
  });

const saveOnlyIfSet = (type: FieldType<Field<string>>): FieldType<Field<string>> => ({
  ...type,
  write(field, section, context) {
    if (field.value !== "") type.write(field, section, context);
  },
});

export const probationEndField = saveOnlyIfSet(
  date("hr_em.user.cntr.Prob. End:", { with: "Probation", name: "~Contract_ProbEnd", member: "ProbEndDate" }),
);

const endDateLegacyNames = ["!End date", "~Contract_EndDate"] as const;
const endDateField = date("hr_em.user.cntr.End Date:", {
  with: "Begin date",
  name: endDateLegacyNames[1],
  legacyNames: endDateLegacyNames,
});
export const contractEndField = saveOnlyIfSet(
  withSetup(endDateField, (field, { tree, isBlank }) => {
    // some requests have an empty "End Date" and the real one under the legacy name
    if (field.value === "" && tree && !isBlank) field.value = day(endDateLegacyNames[0]).read(tree, "");
  }),
);

/**
 * Last day of a contract that begins on this day. A fraction of a month counts as that part of 30 days. Returns "" after the year
 * 9999: companies enter such numbers for contracts without an end.
 */
function endDateAfter(begin: string, months: number): string {
  const wholeMonths = Math.trunc(months);
  const endDate = AddUTCMonth(begin, wholeMonths, "-", Math.round((months - wholeMonths) * 30) - 1);
  return /^\d{4}-/.test(endDate) ? endDate : "";
}

/** Computes the end date from the number of months. If the user sets the end date, the number is cleared. */
export function linkEndDateAndMonths(
  form: Pick<Form, "on">,
  begin: Field<string>,
  monthsField: MonthsField,
  end: Field<string>,
): void {
  const updateEndDate = (isNewNumber: boolean) => {
    if (begin.value === "") return;
    const { value } = monthsField;
    if (value !== null && value > 0) end.value = endDateAfter(begin.value, value);
    else if (isNewNumber) end.value = "";
  };
  // changing the begin doesn't clear an end date that the user has set
  form.on([begin], () => updateEndDate(false));
  form.on([monthsField], () => updateEndDate(true));
  form.on([end], () => {
    monthsField.value = null;
  });
}

/**
 * Sets the text of a read-only number of months: "12 Months", or "-" if only the end date is set.
 * @param endlessKey language key of the text for "no end"
 */
export function showMonths(monthsField: MonthsField, end: Field<string>, endlessKey: string): void {
  if (monthsField.value !== null)
    monthsField.text = `${ToFixedStr(monthsField.value, { bAuto: true })} ${lpk("Months")}`;
  else monthsField.text = end.value === "" ? lpk(endlessKey) : missingMonthsText;
}

export const formatMonths = ({ value }: MonthsField): string =>
  value === null ? missingMonthsText : ToFixedStr(value, { bAuto: true });
