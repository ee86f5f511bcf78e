import { defineView } from "#forms";
import { pageGlobals } from "./globals.ts";
import module from "./module.json";
import { requests } from "./requests/all.ts";

defineView(module.name, { requests, globals: pageGlobals });
