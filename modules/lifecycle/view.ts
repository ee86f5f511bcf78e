/*
 * Registers this module's view with its request types and page globals.
 */
import { defineView } from "#forms";
import { pageGlobals } from "./globals.ts";
import module from "./module.json";
import { requestTypes } from "./requests/all.ts";

defineView(module.name, { requests: requestTypes, globals: pageGlobals });
