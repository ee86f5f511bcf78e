/** The approver, and who writes to them, while everything fails: files of their own run side by side. */
import { failAtEachStep } from "./failures.ts";
import { withPhones } from "./phones.ts";

failAtEachStep(withPhones(), ["approve", "reject", "comment", "upload"]);
