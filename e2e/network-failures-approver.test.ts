/** Tests actions of the approver. It is a separate file so that it runs in parallel. */
import { testWithFailures } from "./network-failures.ts";
import { withPhones } from "./phones.ts";

testWithFailures(withPhones(), ["approve", "reject", "comment", "upload"]);
