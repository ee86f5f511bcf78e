/** Requests from hire to exit on the practice server. The module needs no calls besides those of all requests. */
import type { Area } from "../../server/area.ts";
import type { Company } from "../../server/company.ts";
import { addCheckInScheme } from "./practice/check-in.ts";
import { addDecisions } from "./practice/decisions.ts";
import { addCheckOutScheme } from "./practice/exits.ts";
import { seedContracts } from "./practice/people.ts";

export default function lifecycleArea(company: Company): Area {
  seedContracts(company);
  addCheckInScheme(company);
  addDecisions(company);
  addCheckOutScheme(company);
  return {};
}
