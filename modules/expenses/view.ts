/*
 * Registers the expense request types and the page globals under the module's name, then adds one
 * print button each for purchase and equipment usage requests, matched by type id.
 */
import { defineView } from "#forms";
import { pageGlobals } from "./globals.ts";
import module from "./module.json";
import { addPrintButton } from "./print.ts";
import { expenseRequestTypes } from "./requests/all.ts";
import { purchaseRequestType } from "./requests/purchase.ts";
import { equipmentUsageRequestType } from "./requests/usage.ts";

defineView(module.name, { requests: expenseRequestTypes, globals: pageGlobals });
addPrintButton(purchaseRequestType.id, "PrintPurchase");
addPrintButton(equipmentUsageRequestType.id, "PrintUsage");
