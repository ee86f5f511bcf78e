import { defineView } from "#forms";
import module from "./module.json";
import { leave } from "./requests/leave.ts";

defineView(module.name, { requests: [leave] });
