/** What the module's table holds. The practice server uses it too. */
import { mapColumn, double, fullRecord, type ListRow, listRow, ToFixed, text, withRights } from "#records";

const currency = { stName: text("Name"), stAbbreviative: text("Abbreviative") };
const rate = double("Exchange Rate");

/** To the company's own currency, with two decimals. */
const shortRate = mapColumn(
  rate,
  (value) => ToFixed(value),
  (value) => value,
);

export class CPartCurrency extends listRow({
  ...currency,
  nExchangeRate: shortRate,
  stSequence: text("Sequence"),
}) {
  override AssignFrom(full: ListRow): void {
    super.AssignFrom(full);
    this.nExchangeRate = ToFixed(this.nExchangeRate);
  }
}

/** Its rate is exact: a save sends it back as it came. */
export class CCurrency extends withRights(
  fullRecord({
    ...currency,
    nExchangeRate: rate,
    stSequence: text("Sequence"),
    stRemarks: text("Remarks"),
  }),
  { Basic: "#fin.exp.currency.basic.", Cust: "#fin.exp.currency.cust." },
) {}
