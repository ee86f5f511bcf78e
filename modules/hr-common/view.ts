import { defineView } from "#forms";
import { appeal } from "./appeal.ts";
import module from "./module.json";

defineView(module.name, { requests: [appeal] });
