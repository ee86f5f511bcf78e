import { defineView } from "#forms";
import { customWorkflow } from "./custom-form.ts";
import module from "./module.json";

defineView(module.name, { requests: [customWorkflow] });
