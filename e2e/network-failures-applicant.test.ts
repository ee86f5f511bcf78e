/** The applicant, while everything fails: files of their own run side by side. */
import { testWithFailures } from "./network-failures.ts";
import { withPhones } from "./phones.ts";

testWithFailures(withPhones(), ["file a new request", "save", "submit", "remove"]);
