/*
 * Passes module.json to defineModule as soon as it is imported.
 */
import { defineModule } from "#client";
import module from "./module.json";

defineModule(module);
