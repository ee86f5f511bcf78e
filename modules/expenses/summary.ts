import { models } from "#client";
import { CSV, ToFixedStr } from "#records";
import { requestTypeIds } from "./request-types.ts";

const requestTypesWithAmount: readonly number[] = Object.values(requestTypeIds);

/** Returns a request's total in the company's own currency, such as "EUR 12.50". */
export function formatRequestTotal(type: number, info: string): string {
  if (!info || !requestTypesWithAmount.includes(type)) return "";
  const [[amount = ""] = []] = CSV.Import(info);
  return `${models().mdlFinMgr?.GetCurrencyMgr().GetLocalCurrency()?.stAbbreviative ?? ""} ${ToFixedStr(amount)}`;
}
