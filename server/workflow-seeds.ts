/** The company's own schemes, and what has been filed under them. */
import { CConfig } from "../src/core/config.ts";
import { openListMarker } from "../src/workflow/model/records.ts";
import { type Requests, State } from "./requests.ts";
import type { Scheme } from "./schemes.ts";
import { quietly } from "./todos.ts";

/** Shown by the form that the client has for every type. */
const plainForm = 4294967295;

function sealUse(book: Requests): Scheme {
  return book.addScheme({
    name: "用印申请",
    phrase: "company seal stamp",
    type: plainForm,
    columns: {
      用印信息: { 文件名称: "text", 份数: ["dword", 1], 用途: "text" },
      "Additional Fields": {
        "*印章": ["texts", ["公章", "合同章", "财务章"]],
        快递公司: ["texts", ["顺丰", "中通", openListMarker]],
        单价: "double",
        件数: "dword",
        运费: ["formula", "iAdValues['单价'] * iAdValues['件数']"],
      },
    },
    steps: [{ path: "M,1" }, { path: "R,2", fields: { 用印登记: { 登记编号: "text" } }, comments: "已核对文件" }],
  });
}

export function fillBook(book: Requests): void {
  const seal = sealUse(book);
  const columns = { 用品: { 名称: "text", 数量: ["dword", 1] } } as const;
  const plain = { type: plainForm, columns, steps: [{ path: "M,1" }] };
  const office = book.addScheme({ ...plain, name: "办公用品申请", phrase: "office supplies" });
  const nobody = book.addScheme({
    ...plain,
    name: "车辆申请",
    phrase: "company car vehicle",
    steps: [{ path: "R,1" }],
  });
  book.trustees.set(12, 2);

  const [employee, colleague, developer] = [1, 5, 6];
  const things = ["笔记本", "签字笔", "文件夹", "打印纸", "白板", "鼠标"];
  const order = (number: number) => ({ 用品: { 名称: things[number % things.length]!, 数量: 1 + (number % 9) } });
  const letter = (name: string) => ({
    用印信息: { 文件名称: name, 用途: "签约" },
    "Additional Fields": { "*印章": "合同章" },
  });
  for (let number = 110; number > 0; number -= 1) {
    const state = number % 10 === 0 ? State.rejected : State.approved;
    book.seed({ scheme: office, applicant: employee, state, days: 10 + number, form: order(number) });
  }
  const { submitted, approved, revoked, preparing } = State;
  book.seed({ scheme: seal, applicant: employee, state: revoked, days: 6, form: letter("框架协议") });
  book.seed({ scheme: seal, applicant: employee, state: approved, days: 5, form: letter("年度采购合同") });
  book.seed({ scheme: nobody, applicant: employee, state: submitted, days: 4, form: order(4) });
  book.seed({ scheme: seal, applicant: employee, state: submitted, days: 2, form: letter("保密协议") });
  book.seed({ scheme: office, applicant: employee, state: preparing, days: 1, form: order(1) });
  // half way: the second of two steps waits
  const half = book.seed({ scheme: seal, applicant: colleague, state: submitted, days: 1, form: letter("授权书") });
  const acting = { user: book.approverOf(half)!, push: quietly };
  book.decide(acting, half.id, { result: 0, step: 0, comments: "同意", form: new CConfig() });
  for (let number = 24; number > 0; number -= 1) {
    const applicant = number % 8 === 0 ? developer : colleague;
    book.seed({ scheme: office, applicant, state: submitted, days: 3 + number, form: order(number) });
  }
}
