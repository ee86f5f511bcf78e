/*
 * Registers a start-up task that throws and then throws itself, so both kinds of failure come from
 * one module.
 */
import { defineModule } from "#client";
import module from "./module.json";

defineModule({
  ...module,
  startUp: [
    () => {
      throw new Error("This start-up task always fails");
    },
  ],
});
throw new Error("This module always fails");
