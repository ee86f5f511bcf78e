/*
 * Registers the expenses module with the client: its globals, its currency model, the start-up
 * load of the currencies, and the text that lists show for a request's total.
 */
import { defineModule, findRequestTypeIds, models } from "#client";
import { CCurrencyMgr } from "./currencies.ts";
import { CFINModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import * as records from "./records.ts";
import { requestTypeIds } from "./request-types.ts";
import { formatRequestTotal } from "./summary.ts";

defineModule({
  ...module,
  globals: {
    "QXMS.MODEL.FIN": { ...records, CCurrencyMgr, CFINModelMgr },
    "app.IMPL.BMOD.FIN": { ...findRequestTypeIds("FIN", requestTypeIds), TranslateExtInfo: formatRequestTotal },
  },
  // The start-up task reaches this manager through models() under the same key, so both names must
  // change together.
  models: () => ({ mdlFinMgr: new CFINModelMgr() }),
  startUp: [() => models().mdlFinMgr?.RefreshAll()],
  summary: { types: Object.values(requestTypeIds), text: formatRequestTotal, isAmount: true },
});
