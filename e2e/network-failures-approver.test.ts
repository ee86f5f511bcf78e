/** Actions of the approver. In a file of its own, so that it runs in parallel. */
import { testWithFailures } from "./network-failures.ts";
import { withPhones } from "./phones.ts";

testWithFailures(withPhones(), ["approve", "reject", "comment", "upload"]);
