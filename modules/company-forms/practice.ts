/** A sample of a company-defined form on the practice server. The module needs no calls besides those of all requests. */

import type { Company } from "../../server/company.ts";
import { localize } from "../../server/localize.ts";
import { RequestState, requestStoreOf } from "../../server/requests.ts";
import type { Routes } from "../../server/routes.ts";
import { eventSchemeOptions, springOutingForm } from "./practice/scheme.ts";

/** Adds a sample form. It needs no routes of its own. */
export default function createCompanyFormsRoutes(company: Company): Routes {
  const requestStore = requestStoreOf(company);
  const scheme = requestStore.addScheme({
    name: localize("活动申请|Company Event"),
    searchWords: "company event activity",
    type: 769,
    columns: { "Basic Info": { Precursor: "qword", Day: "qword" } },
    options: eventSchemeOptions,
    steps: [{ approverCode: "M,1" }, { approverCode: "R,2" }],
  });
  requestStore.addSampleRequest({
    scheme,
    applicantId: 1,
    state: RequestState.rejected,
    daysAgo: 30,
    form: springOutingForm,
  });
  return {};
}
