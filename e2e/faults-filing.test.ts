/** The applicant, while everything fails: files of their own run side by side. */
import { failAtEachStep } from "./failures.ts";
import { withPhones } from "./phones.ts";

failAtEachStep(withPhones(), ["file a new request", "save", "submit", "remove"]);
