import { defineModule, models } from "#client";
import { CSV, ToFixedStr } from "#records";
import { CFINModelMgr } from "./model-mgr.ts";
import module from "./module.json";

/** What a request comes to, in the company's own currency. */
function amountOf(info: string): string {
  const [[amount = ""] = []] = CSV.Import(info);
  return `${models().mdlFinMgr?.GetCurrencyMgr().GetLocalCurrency()?.stAbbreviative ?? ""} ${ToFixedStr(amount)}`;
}

defineModule({
  ...module,
  models: () => ({ mdlFinMgr: new CFINModelMgr() }),
  startUp: [() => models().mdlFinMgr?.RefreshAll()],
  summary: { text: (_, info) => amountOf(info), isAmount: true },
});
