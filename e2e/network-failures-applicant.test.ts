/** Actions of the applicant. In a file of its own, so that it runs in parallel. */
import { testWithFailures } from "./network-failures.ts";
import { withPhones } from "./phones.ts";

testWithFailures(withPhones(), ["file a new request", "save", "submit", "remove"]);
