/** The module's calls and sample data on the practice server. */
import { BIT_VIEW, BITS_READ, BITS_WRITE, CAttMgr, dword, joinSegments, rows, samePath } from "#records";
import { type Area, type Call, idIn, Refusal, requirePermission } from "../../server/area.ts";
import { allow, type Company } from "../../server/company.ts";
import { PracticeList } from "../../server/practice-list.ts";
import { samplePicture } from "../../server/sample-picture.ts";
import { say } from "../../server/say.ts";
import { PracticeTable } from "../../server/setting-table.ts";
import { values } from "../../server/trees.ts";
import { storeFile } from "../../server/uploads.ts";
import { CDoc, CDocTree, CPartDoc, CPartDocTree } from "./records.ts";

const path = "/KVB/DAPI/GEN/DMGR";

const folder = (steps: string[], more: Partial<CDocTree> = {}) => ({ stName: joinSegments(steps), ...more });

const rulesFolder = say("规章制度|Company Rules");
const [customers, contracts] = [say("客户|Customers"), say("合同|Contracts")];

const makeFolders = () =>
  new PracticeTable({
    path: `${path}/DocTree`,
    right: "#gen.dmgr.doctree.",
    restrictedParts: ["basic", "further", "cust"],
    row: CPartDocTree,
    record: CDocTree,
    notFoundError: "err.doctree.notexist",
    seeds: [
      folder([rulesFolder], { _stSeq: "01" }),
      folder([rulesFolder, say("人事|Human Resources")]),
      folder([rulesFolder, say("财务|Finance")]),
      folder([say("产品资料|Products")], { _stSeq: "02" }),
      // a name with a backslash, which isn't the path of a subfolder
      folder([`${customers}\\${contracts}`]),
      folder([customers]),
      folder([customers, contracts]),
      folder([say("2019 归档|Archive 2019")], { stDeprecated: "1609459200000000" }),
      folder([say("会议纪要|Minutes")], { _stSeq: "03" }),
    ],
  });

const [general, staffRules, products, backslashFolder, contractsFolder, minutes] = [1, 2, 4, 5, 7, 9];

const leaveRules = say(`<h3>一、适用范围</h3>
<p>本制度适用于<b>全体员工</b>，自发布之日起执行。</p>
<table border="1"><tr><th>工龄</th><th>年假</th></tr><tr><td>1–10 年</td><td>5 天</td></tr><tr><td>10–20 年</td><td>10 天</td></tr></table>|<h3>1. Scope</h3>
<p>These rules apply to <b>all employees</b> from the day on which they are published.</p>
<table border="1"><tr><th>Years of service</th><th>Annual leave</th></tr><tr><td>1–10 years</td><td>5 days</td></tr><tr><td>10–20 years</td><td>10 days</td></tr></table>`);

const safetyRules = say("安全须知|Safety rules");
/** Contains scripts, which the client must remove before it shows the document. */
const textWithScript = `<p onclick="document.title = 'clicked'">${say("请先阅读安全须知。|Read the safety rules first.")}</p>
<script>document.title = "script"</script><img src="nowhere" onerror="document.title = 'error'" alt="">
<p><a href="javascript:document.title = 'link'">${safetyRules}</a></p>`;

function seedDocuments(company: Company, documents: PracticeList<CDoc>): void {
  const everybody = () => true;
  const picture = storeFile(
    company,
    { name: say("厂区.png|Plant.png"), type: "image/png", content: samplePicture() },
    everybody,
  );
  const plan = storeFile(
    company,
    {
      name: say("请假流程.txt|How to take leave.txt"),
      type: "text/plain",
      content: Buffer.from(say("提前三天申请|Apply three days ahead")),
    },
    everybody,
  );
  const iAttInfo = new CAttMgr();
  iAttInfo.AddAtt(plan);
  const day = 86_400_000;
  const add = (nTreeNode: number, stTitle: string, stContent: string, more: Partial<CDoc> = {}, age = 0) =>
    documents.add({ nTreeNode, nAuthor: 3, stTitle, stContent, ...more }, Date.now() - age * day);
  add(
    general,
    say("制度总则|About these rules"),
    say("<p>各项制度由人事部和财务部解释。</p>|<p>Ask Human Resources or Finance about any of the rules.</p>"),
  );
  add(staffRules, say("员工休假制度|Leave rules"), leaveRules, { stSeq: "01", iAttInfo });
  add(staffRules, safetyRules, textWithScript, { stSeq: "02" });
  add(
    products,
    say("厂区参观路线 <2026>|Plant tour <2026>"),
    `<p>${say("参观路线如图：|The way through the plant:")}</p><p><img src="/KVB/GEN/ATT/Retrive?att_id=${picture[0]}" alt="${say("厂区|Plant")}"></p>`,
  );
  add(
    backslashFolder,
    say("合同模板|Contract template"),
    say("<p>新客户用此模板。</p>|<p>Use this template for new customers.</p>"),
  );
  add(
    contractsFolder,
    say("合同归档说明|Filing contracts"),
    say("<p>合同签订后三天内归档。</p>|<p>File contracts within three days after signing.</p>"),
  );
  for (let week = 1; week <= 130; week += 1)
    add(
      minutes,
      say(`第 ${week} 次周会|Weekly meeting ${week}`),
      say(`<p>第 ${week} 次周会的纪要。</p>|<p>Minutes of weekly meeting ${week}.</p>`),
      {},
      7 * (131 - week),
    );
}

const foldersOf = (table: PracticeTable<CDocTree>): CPartDocTree[] =>
  rows("Content", CPartDocTree).read(table.list(), "") as CPartDocTree[];

export default function documentsArea(company: Company): Area {
  allow(company, ["employee", "manager", "hr", "admin"], {
    windows: ["#gen_dmgr."],
    rights: { "#gen.dmgr.": BIT_VIEW },
  });
  allow(company, ["hr", "admin"], { rights: { "#gen.dmgr.": BITS_READ } });
  const folders = makeFolders();
  const documents: PracticeList<CDoc> = new PracticeList(company, {
    path: `${path}/SVO/Doc`,
    row: CPartDoc,
    record: CDoc,
    right: "#gen.dmgr.doc.",
    restrictedParts: ["basic"],
    filters: { nTreeNode: dword("Tree Node") },
    order: (a, b) => a.stSeq.localeCompare(b.stSeq) || b.stTimestamp.localeCompare(a.stTimestamp),
    query: { 0: "nId", 2: "stTimestamp", 3: "nTreeNode", 4: "nAuthor", 5: "stTitle", 7: "stSeq" },
  });
  seedDocuments(company, documents);

  const requireWriteRight = (call: Call) => requirePermission(call, "#gen.dmgr.doc.", BITS_WRITE);
  /** Reads a document from a request. Without an author, it belongs to the user. Clients send the author's id as text. */
  const sentDocument = ({ body, user }: Call): Partial<CDoc> => {
    const nTreeNode = body.ReadDWord("", "Tree Node");
    if (!folders.get(nTreeNode)) throw new Refusal("err.doctree.notexist", "", 404);
    const [stTitle, stContent, stSeq] = ["Title", "Content", "Seq."].map((name) => body.ReadString("", name));
    return { nTreeNode, nAuthor: Number(body.ReadString("", "Author")) || user.id, stTitle, stContent, stSeq };
  };
  return {
    ...folders.area,
    [`PUT ${path}/DocTree/Reset`]: folders.area[`POST ${path}/DocTree/Reset`]!,
    [`DELETE ${path}/DocTree/Remove`]: (call) => {
      const id = call.body.ReadDWord("", "ID");
      const steps = folders.get(id)?.GetPathName() ?? [];
      const isBelow = (row: CPartDocTree) => samePath(row.GetPathName().slice(0, -1), steps);
      const isFull = documents.all().some(([, { nTreeNode }]) => nTreeNode === id);
      if (isFull || foldersOf(folders).some(isBelow)) throw new Refusal("err.doctree.dirty_remove", "", 409);
      return folders.area[`DELETE ${path}/DocTree/Remove`]!(call);
    },
    ...documents.area,
    [`POST ${path}/SVO/Doc/Create`]: (call) => {
      requireWriteRight(call);
      return values({ ID: BigInt(documents.add(sentDocument(call))) });
    },
    [`POST ${path}/SVO/Doc/Update`]: (call) => {
      requireWriteRight(call);
      documents.change(idIn(call), (document) => void Object.assign(document, sentDocument(call)));
    },
    [`DELETE ${path}/SVO/Doc/ATT/RemoveFrom`]: (call) => {
      requireWriteRight(call);
      const file = idIn(call, "AttID");
      documents.change(idIn(call, "DocID"), ({ iAttInfo }) => iAttInfo.RemoveAtt(file));
      company.files.delete(file);
    },
  };
}
