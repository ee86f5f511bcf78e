/** The module has no calls of its own: its requests lie with all others. */
import type { Area } from "../../server/area.ts";
import type { Company } from "../../server/company.ts";
import { requestsOf, State } from "../../server/requests.ts";
import { columns } from "../../server/trees.ts";
import { eventOptions } from "./practice/scheme.ts";

export default function companyFormsArea(company: Company): Area {
  const book = requestsOf(company);
  const scheme = book.addScheme({
    name: "活动申请",
    phrase: "company event activity",
    type: 769,
    columns: { "Basic Info": { Precursor: "qword", Day: "qword" } },
    options: eventOptions,
    steps: [{ path: "M,1" }, { path: "R,2" }],
  });
  const form = columns({
    "Basic Info": { Day: ["qword", "1709596800000000"] },
    Fields: {
      活动: {
        Type: "dword",
        Vars: {
          主题: ["text", "春季团建"],
          类型: ["text", "团建"],
          日期: ["text", "2024-03-20"],
          负责人: ["dword", 5],
          人数: ["dword", 30],
          人均: ["double", 200],
          预算: ["double", 6000],
          合计: ["double", 105],
        },
      },
      采购: {
        Type: ["dword", 1],
        "0000": {
          Vars: { 物品: ["text", "饮料"], 数量: ["dword", 30], 单价: ["double", 3.5], 金额: ["double", 105] },
        },
      },
    },
  });
  book.seed({ scheme, applicant: 1, state: State.rejected, days: 30, form });
  return {};
}
