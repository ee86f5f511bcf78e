import { defineView } from "#forms";
import module from "./module.json";
import { requests } from "./requests/all.ts";

defineView(module.name, { requests });
