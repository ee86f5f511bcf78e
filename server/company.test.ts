import { expect, it } from "vitest";
import { bitsOf } from "./area.ts";
import { allow, makeCompany } from "./company.ts";

it("gives rows and rights to the accounts that it names, and takes none away", () => {
  const company = makeCompany("test");
  allow(company, ["employee", "admin"], { windows: ["#hr.pr.review."], rights: { "#hr.pr.": 1 } });
  const [employee, manager, , admin] = [...company.people.values()];
  expect(employee!.account!.windows).toContain("#hr.pr.review.");
  expect(manager!.account!.windows).not.toContain("#hr.pr.review.");
  expect([employee, manager, admin].map((user) => bitsOf({ user: user! }, "#hr.pr.payroll."))).toEqual([1, 0, 7]);
});
