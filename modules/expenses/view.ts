import { defineView } from "#forms";
import { pageGlobals } from "./globals.ts";
import module from "./module.json";
import { addPrintButton } from "./print.ts";
import { expenseRequestTypes } from "./requests/all.ts";
import { purchase } from "./requests/purchase.ts";
import { usage } from "./requests/usage.ts";

defineView(module.name, { requests: expenseRequestTypes, globals: pageGlobals });
addPrintButton(purchase.id, "PrintPurchase");
addPrintButton(usage.id, "PrintUsage");
