/** Adds the request types from hire to exit to the practice server. They need no calls of their own. */

import type { Company } from "../../server/company.ts";
import type { Routes } from "../../server/routes.ts";
import { addEmploymentSchemes } from "./practice/decisions.ts";
import { addOffboardingScheme } from "./practice/exits.ts";
import { addOnboardingScheme } from "./practice/onboarding.ts";
import { seedContracts } from "./practice/people.ts";

/** Adds only sample data and schemes, because the general routes handle all requests. */
export default function createLifecycleRoutes(company: Company): Routes {
  seedContracts(company);
  addOnboardingScheme(company);
  addEmploymentSchemes(company);
  addOffboardingScheme(company);
  return {};
}
