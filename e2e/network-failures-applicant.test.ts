/** Tests actions of the applicant. It is a separate file so that it runs in parallel. */
import { testWithFailures } from "./network-failures.ts";
import { withPhones } from "./phones.ts";

testWithFailures(withPhones(), ["file a new request", "save", "submit", "remove"]);
