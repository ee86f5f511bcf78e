/** The approver, and who writes to them, while everything fails: files of their own run side by side. */
import { testWithFailures } from "./network-failures.ts";
import { withPhones } from "./phones.ts";

testWithFailures(withPhones(), ["approve", "reject", "comment", "upload"]);
