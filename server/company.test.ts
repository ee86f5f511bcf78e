/*
 * Checks how a practice company grants permissions and finds managers. Each test makes its own
 * company, because both change its people or accounts.
 */
import { expect, it } from "vitest";
import { grantPermissions, makeCompany } from "./company.ts";
import { permissionBitsOf } from "./routes.ts";

it("allow() adds rows of the main list and permissions to accounts, and removes none", () => {
  const company = makeCompany("test");
  grantPermissions(company, ["employee", "admin"], { mainListKeys: ["#hr.pr.review."], rights: { "#hr.pr.": 1 } });
  // Relies on the order in which people were added; the gap skips the third person.
  const [employee, manager, , admin] = [...company.people.values()];
  expect(employee!.account!.mainListKeys).toContain("#hr.pr.review.");
  expect(manager!.account!.mainListKeys).not.toContain("#hr.pr.review.");
  // The right "#hr.pr." covers the longer key "#hr.pr.payroll.". The admin keeps 7 though only 1
  // is granted.
  expect([employee, manager, admin].map((user) => permissionBitsOf({ user: user! }, "#hr.pr.payroll."))).toEqual([
    1, 0, 7,
  ]);
});

it("finds direct and indirect managers of an added person", () => {
  const company = makeCompany("test");
  const added = company.addPerson({ name: "新人", departmentId: "141", login: "New", password: "a" });
  // The login "New" is stored in lower case.
  expect([added.employeeNumber, added.account?.login]).toEqual([String(10000 + added.id), "new"]);
  const above = [...company.people.values()].filter((user) => company.isManagerOf(user, added));
  expect(above.map(({ id }) => id)).toEqual([4, 14, 15]);
  // a circle: 12 and 14 are each other's managers
  company.people.get(14)!.departmentId = "12";
  company.people.get(12)!.departmentId = "14";
  // This must also come to an end: following managers upwards would otherwise go round the circle
  // forever.
  expect(company.isManagerOf(company.people.get(1)!, added)).toBe(false);
});
