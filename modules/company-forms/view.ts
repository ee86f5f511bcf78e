/*
 * Registers the custom workflow for requests and publishes its class under QXMS.MODEL.
 */
import { defineView } from "#forms";
import { CWftCustom, customWorkflow } from "./custom-form.ts";
import module from "./module.json";

defineView(module.name, { requests: [customWorkflow], globals: { "QXMS.MODEL": { CWftCustom } } });
