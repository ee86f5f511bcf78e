/** What the module's table holds. The practice server uses it too. */
import { as, double, fullRecord, listRow, ToFixed, text } from "#records";

const currency = { stName: text("Name"), stAbbreviative: text("Abbreviative"), stSequence: text("Sequence") };
const rate = double("Exchange Rate");

export class CPartCurrency extends listRow({
  ...currency,
  nExchangeRate: as(
    rate,
    (value) => ToFixed(value),
    (value) => value,
  ),
}) {}
export class CCurrency extends fullRecord({ ...currency, nExchangeRate: rate, stRemarks: text("Remarks") }) {}
