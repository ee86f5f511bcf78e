import { defineView } from "#forms";
import module from "./module.json";
import { claim } from "./requests/claim.ts";

defineView(module.name, { requests: [claim] });
