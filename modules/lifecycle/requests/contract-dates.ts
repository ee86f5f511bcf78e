/** A contract ends after some months, on a day that somebody chose, or never; a probation likewise. */
import { lpk } from "#client";
import { date, type Field, type FieldType, type Form, number, withSetup } from "#forms";
import { AddUTCMonth, day, ToFixedStr } from "#records";
import { CONTRACT_INVALID_PERIOD } from "../records.ts";

type Months = Field<number | null>;
const mostMonths = 1200;

export const months = (label: string): FieldType<Months> =>
  withSetup(number("double", label), (field) => {
    // 0 says that there is no number of months
    if (field.value === 0) field.value = null;
    field.valid = () => field.value === null || (field.value >= 0 && field.value <= mostMonths);
  });

const onlyWhenSet = (kind: FieldType<Field<string>>): FieldType<Field<string>> => ({
  ...kind,
  write(field, section, place) {
    if (field.value !== "") kind.write(field, section, place);
  },
});

export const probationEnd = onlyWhenSet(
  date("hr_em.user.cntr.Prob. End:", { with: "Probation", name: "~Contract_ProbEnd", member: "ProbEndDate" }),
);

const [otherName, oldName] = ["!End date", "~Contract_EndDate"];
const end = date("hr_em.user.cntr.End Date:", { with: "Begin date", name: oldName, legacyNames: [otherName, oldName] });
export const contractEnd = onlyWhenSet(
  withSetup(end, (field, { tree, isBlank }) => {
    // some requests have it beside an empty one
    if (field.value === "" && tree && !isBlank) field.value = day(otherName).read(tree, "");
  }),
);

/** The day before the one on which so many months are over; half a month has 15 days. */
function lastDay(begin: string, length: number): string {
  const whole = Math.trunc(length);
  return AddUTCMonth(begin, whole, "-", Math.round((length - whole) * 30) - 1);
}

export function followMonths(form: Pick<Form, "on">, begin: Field<string>, length: Months, end: Field<string>): void {
  const count = (isNewLength: boolean) => {
    if (begin.value === "") return;
    const { value } = length;
    if (value !== null && value > 0 && value <= mostMonths) end.value = lastDay(begin.value, value);
    else if (isNewLength) end.value = "";
  };
  // an end that was set by hand outlives another begin
  form.on([begin], () => count(false));
  form.on([length], () => count(true));
  form.on([end], () => {
    length.value = null;
  });
}

/** For those who only read: "12 Months", "-" beside an end, or a word for no end. */
export function describeMonths(length: Months, end: Field<string>, endless: string): void {
  if (length.value !== null) length.text = `${ToFixedStr(length.value, { bAuto: true })} ${lpk("Months")}`;
  else length.text = end.value === "" ? lpk(endless) : CONTRACT_INVALID_PERIOD;
}

export const monthsOf = ({ value }: Months): string =>
  value === null ? CONTRACT_INVALID_PERIOD : ToFixedStr(value, { bAuto: true });
