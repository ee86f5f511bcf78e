/** Records of the table of currencies. The practice server uses them, too. */
import {
  defineFullRecord,
  defineListRow,
  double,
  type ListRow,
  mapColumn,
  roundDecimals,
  text,
  withRights,
} from "#records";

const currencyColumns = { stName: text("Name"), stAbbreviative: text("Abbreviative") };
const exchangeRateColumn = double("Exchange Rate");

/** Exchange rate to the company's own currency, rounded to two decimals for lists. */
const roundedRateColumn = mapColumn(
  exchangeRateColumn,
  (value) => roundDecimals(value),
  (value) => value,
);

export class CPartCurrency extends defineListRow({
  ...currencyColumns,
  nExchangeRate: roundedRateColumn,
  stSequence: text("Sequence"),
}) {
  override AssignFrom(full: ListRow): void {
    super.AssignFrom(full);
    this.nExchangeRate = roundDecimals(this.nExchangeRate);
  }
}

/** Has the exact exchange rate, because it is sent back when the record is saved. */
export class CCurrency extends withRights(
  defineFullRecord({
    ...currencyColumns,
    nExchangeRate: exchangeRateColumn,
    stSequence: text("Sequence"),
    stRemarks: text("Remarks"),
  }),
  { Basic: "#fin.exp.currency.basic.", Cust: "#fin.exp.currency.cust." },
) {}
