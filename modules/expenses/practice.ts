/** The module's calls and sample data on the practice server. */

import type { Company } from "../../server/company.ts";
import { localize } from "../../server/localize.ts";
import type { Routes } from "../../server/routes.ts";
import { PracticeTable } from "../../server/setting-table.ts";
import { addExpenseSchemes } from "./practice/requests.ts";
import { seedRequests } from "./practice/seeds.ts";
import { CCurrency, CPartCurrency } from "./records.ts";

const apiPath = "/KVB/DAPI/FIN/EXP/Currency";

/**
 * Tests rely on the order, which gives the ids 1 to 4. The rate 0.0482 shows that lists round, to
 * 0.05, and the last currency is deprecated, so it keeps its name but isn't offered.
 */
const sampleCurrencies: Partial<CCurrency>[] = [
  { stName: localize("人民币|CNY"), stAbbreviative: "CNY", nExchangeRate: 1, stSequence: "01" },
  { stName: localize("美元|USD"), stAbbreviative: "USD", nExchangeRate: 7.1, stSequence: "02" },
  { stName: localize("日元|JPY"), stAbbreviative: "JPY", nExchangeRate: 0.0482, stSequence: "03" },
  {
    stName: localize("马克|DEM"),
    stAbbreviative: "DEM",
    nExchangeRate: 3.6,
    stSequence: "09",
    stDeprecated: "1009843200000000",
  },
];

/**
 * Creates the currency table before the requests, because the summaries of requests convert their
 * amounts with its rates.
 */
export default function createExpensesRoutes(company: Company): Routes {
  const currencyTable = new PracticeTable({
    path: apiPath,
    right: "#fin.exp.currency.",
    restrictedParts: ["basic", "cust"],
    row: CPartCurrency,
    record: CCurrency,
    sampleRecords: sampleCurrencies,
  });
  // The rate is looked up anew at each call, so a changed currency counts from then on. An unknown
  // currency has the rate 0 and adds nothing to a total.
  seedRequests(
    company,
    addExpenseSchemes(company, (currency) => currencyTable.get(currency)?.nExchangeRate ?? 0),
  );
  const { routes } = currencyTable;
  // Both paths share one handler, so a name is answered the same way with and without the suffix.
  return { ...routes, [`POST ${apiPath}/GetMinInfo`]: routes[`POST ${apiPath}/GetMinInfoRev`]! };
}
