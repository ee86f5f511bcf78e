/** Requests, their schemes, and what waits for people. */
import { CConfig } from "../../src/core/config.ts";
import { readColumns, serve } from "../../src/core/record.ts";
import {
  CPartWfs,
  creation,
  decision,
  openListMarker,
  pathNames,
  requestQuery,
  requestRows,
  SchemeRecord,
} from "../../src/workflow/model/records.ts";
import { pathNames as namesOfPaths } from "../approval-path.ts";
import type { Area, Call } from "../area.ts";
import type { Company } from "../company.ts";
import { type Request, type Requests, requestsOf, type Scheme, State } from "../requests.ts";
import { quietly } from "../todos.ts";
import { takeUpload } from "../uploads.ts";

const longestPage = 200;
const micros = (time: number): string => (time === 0 ? "0" : String(time * 1000));

function writeSchemes(schemes: readonly Scheme[], tree: CConfig): CConfig {
  for (const { id, name, type } of schemes) {
    serve(CPartWfs, { stName: name, stSp: name, nType: type }, tree.GainSubkey(`Content\\${id}`));
  }
  return tree;
}

function writePaths({ header }: Call, tree: CConfig): CConfig {
  const isChinese = header("x-locale") === "chs";
  const names = namesOfPaths.map(([code, en, chs]): [string, string] => [code, isChinese ? chs : en]);
  pathNames.write(tree, names, true);
  return tree;
}

function writeList(requests: readonly Request[]): CConfig {
  const list = requests.map((request) => ({
    stId: request.id,
    nApplicant: request.applicant.id,
    stDepartment: request.applicant.department,
    nState: request.state,
    stTime: micros(request.changed),
    stSubmitTime: micros(request.submitted),
    nNextApprover: request.approver,
    nNextTruestee: request.trustee,
    nType: request.scheme.type,
    nScheme: request.scheme.id,
    nTargetUID: request.target,
    stExtInfo: request.scheme.extInfo?.(request) ?? "",
    stEffectiveDay: request.effective === 0 ? "" : new Date(request.effective).toISOString().slice(0, 10),
  }));
  const tree = new CConfig();
  requestRows.write(tree, list, true);
  return tree;
}

export default function workflowArea(company: Company): Area {
  const book = requestsOf(company);
  fillBook(book);
  company.lists.WFS = (call, tree) => {
    writeSchemes(book.schemes, tree);
    writePaths(call, tree);
  };
  company.lists.Todo = ({ user }, tree) => {
    book.todos.write(user, tree);
  };

  const offered = ({ user }: Call) => book.schemes.filter(({ mayApply }) => !mayApply || mayApply(user));
  const id = ({ body }: Call) => body.ReadQWord("", "ID");
  const formIn = ({ body }: Call) => body.ObtainSubkeyIfExist("Form");
  const discussed = (call: Call) => book.find(call.body.ReadQWord("", "WfID"), call.user);
  const decided = ({ body }: Call) => {
    const { nResult, nStep, stComments, cfgFormData } = readColumns(decision, body);
    return { result: nResult ?? -1, step: nStep, comments: stComments, form: cfgFormData };
  };

  return {
    "GET /KVB/LCore/WFS/RetriveList": (call) => writePaths(call, writeSchemes(book.schemes, new CConfig())),
    "GET /KVB/LCore/WFS/RetriveListForApplicant": (call) => writeSchemes(offered(call), new CConfig()),
    "POST /KVB/LCore/WFS/Get": ({ body }) => {
      const scheme = book.scheme(body.ReadDWord("", "ID"));
      const cfgAp = book.schemeInfo(scheme).ObtainSubkeyIfExist("Approver Path");
      const { type: nType, extension: bExtension = false, columns: cfgColumns, options = new CConfig() } = scheme;
      return serve(SchemeRecord, { nType, bExtension, cfgColumns, cfgCust: options, cfgAp });
    },

    "POST /KVB/LCore/Todo/RetriveList": ({ user, body }) => {
      const limit = Math.min(body.ReadDWord("", "Limit", 20), longestPage);
      return book.todos.write(user, new CConfig(), body.ReadDWord("", "Offset"), limit);
    },

    "POST /KVB/GEN/WFE/RetriveList": ({ user, body }) => {
      const query = readColumns(requestQuery, body);
      const limit = Math.min(query.nLimit || 20, longestPage);
      return writeList(book.list(user, query).slice(query.nOffset, query.nOffset + limit));
    },
    "POST /KVB/GEN/WFE/Get": (call) => {
      const request = book.find(id(call), call.user);
      if (call.body.ReadBool("", "WithPermInfo")) book.seen(call, request);
      return book.write(request, call.user);
    },
    "POST /KVB/GEN/WFE/Create": (call) => {
      const { nWfsID, nFromTmpl, stToken } = readColumns(creation, call.body);
      return book.write(book.create(call, nWfsID, nFromTmpl, stToken), call.user);
    },
    "PUT /KVB/GEN/WFE/SaveDraft": (call) => {
      book.save(call, id(call), formIn(call));
      return undefined;
    },
    "POST /KVB/GEN/WFE/Submit": (call) => book.submit(call, id(call), formIn(call)),
    "POST /KVB/GEN/WFE/Approve": (call) => {
      book.decide(call, id(call), decided(call));
      return undefined;
    },
    "PUT /KVB/GEN/WFE/SaveApproveDraft": (call) => {
      book.saveDecision(call, id(call), decided(call));
      return undefined;
    },
    "DELETE /KVB/GEN/WFE/Remove": (call) => {
      book.remove(call, id(call));
      return undefined;
    },
    "PUT /KVB/GEN/WFE/SetRefBy": (call) => {
      book.cite(call, call.body.ReadQWord("", "Cited"), call.body.ReadQWord("", "RefBy"));
      return undefined;
    },

    "POST /KVB/GEN/WFE/ATT/AddTo": (call) => {
      const request = book.ownDraft(call.query.get("wf_id") ?? "", call.user);
      return takeUpload(call, (row) => request.files.push(row));
    },
    "DELETE /KVB/GEN/WFE/ATT/Remove": ({ body, user }) => {
      const request = book.ownDraft(body.ReadQWord("", "WfID"), user);
      request.files = request.files.filter(([file]) => file !== body.ReadQWord("", "AttID"));
      return undefined;
    },
    "POST /KVB/GEN/WFE/DIZ/PostMsg": (call) => {
      const { body, user } = call;
      const files = body.IsValueExist("", "Attachments") ? body.ReadString("", "Attachments") : null;
      discussed(call).thread.post(user, body.ReadString("", "Title"), body.ReadString("", "Content"), files);
      return undefined;
    },
    "POST /KVB/GEN/WFE/DIZ/AddPendAtt": (call) => {
      const { thread } = book.find(call.query.get("wf_id") ?? "", call.user);
      return takeUpload(call, (row) => thread.addPending(call.user, row));
    },
    "DELETE /KVB/GEN/WFE/DIZ/RemovePendAtt": (call) => {
      discussed(call).thread.removePending(call.user, call.body.ReadQWord("", "AttID"));
      return undefined;
    },
  };
}

// ---- the company's own schemes, and what has been filed under them ----

/** Shown by the form that the client has for every type. */
const plainForm = 4294967295;

function columns(write: (tree: CConfig) => void): CConfig {
  const tree = new CConfig();
  write(tree);
  return tree;
}

function sealUse(book: Requests): Scheme {
  return book.addScheme({
    name: "用印申请",
    type: plainForm,
    columns: columns((tree) => {
      tree.WriteString("用印信息", "文件名称", "");
      tree.WriteDWord("用印信息", "份数", 1);
      tree.WriteString("用印信息", "用途", "");
      tree.WriteVStr("Additional Fields", "*印章", ["公章", "合同章", "财务章"]);
      tree.WriteVStr("Additional Fields", "快递公司", ["顺丰", "中通", openListMarker]);
      tree.WriteDouble("Additional Fields", "单价", 0);
      tree.WriteDWord("Additional Fields", "件数", 0);
      tree.WriteString("Additional Fields", "运费", "iAdValues['单价'] * iAdValues['件数']", true);
    }),
    steps: [
      { path: "M,1" },
      {
        path: "R,2",
        fields: columns((tree) => tree.WriteString("用印登记", "登记编号", "")),
        comments: "已核对文件",
      },
    ],
  });
}

function supplies(book: Requests): Scheme {
  return book.addScheme({
    name: "办公用品申请",
    type: plainForm,
    columns: columns((tree) => {
      tree.WriteString("用品", "名称", "");
      tree.WriteDWord("用品", "数量", 1);
    }),
    steps: [{ path: "M,1" }],
  });
}

function fillBook(book: Requests): void {
  const [seal, office] = [sealUse(book), supplies(book)];
  const nobody = book.addScheme({
    name: "车辆申请",
    type: plainForm,
    columns: office.columns,
    steps: [{ path: "R,1" }],
  });
  // a type that this client does not know, and a scheme whose form only the desktop client has
  book.addScheme({ name: "旧版申请", type: 1, columns: new CConfig(), steps: [{ path: "M,1" }] });
  book.addScheme({
    name: "扩展申请",
    type: plainForm,
    columns: new CConfig(),
    steps: [{ path: "M,1" }],
    extension: true,
  });
  book.trustees.set(12, 2);

  const [employee, colleague, developer] = [1, 5, 6];
  const things = ["笔记本", "签字笔", "文件夹", "打印纸", "白板", "鼠标"];
  const order = (number: number) =>
    columns((tree) => {
      tree.WriteString("用品", "名称", things[number % things.length]);
      tree.WriteDWord("用品", "数量", 1 + (number % 9));
    });
  const letter = (name: string) =>
    columns((tree) => {
      tree.WriteString("用印信息", "文件名称", name);
      tree.WriteString("用印信息", "用途", "签约");
      tree.WriteString("Additional Fields", "*印章", "合同章");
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
  book.decide(acting, half.id, { result: 0, comments: "同意", form: new CConfig() });
  for (let number = 24; number > 0; number -= 1) {
    const applicant = number % 8 === 0 ? developer : colleague;
    book.seed({ scheme: office, applicant, state: submitted, days: 3 + number, form: order(number) });
  }
}
