/** The module's calls and sample data on the practice server. */
import { BIT_VIEW, BITS_READ, BITS_WRITE, CAttMgr, dword, joinSegments, rows, samePath } from "#records";
import { type Company, grantPermissions } from "../../server/company.ts";
import { localize } from "../../server/localize.ts";
import { PracticeList } from "../../server/practice-list.ts";
import { type ApiCall, idIn, Refusal, type Routes, requirePermission } from "../../server/routes.ts";
import { getSamplePicture } from "../../server/sample-picture.ts";
import { PracticeTable } from "../../server/setting-table.ts";
import { makeTree } from "../../server/trees.ts";
import { storeFile } from "../../server/uploads.ts";
import { CDoc, CDocTree, CPartDoc, CPartDocTree } from "./records.ts";

const apiPath = "/KVB/DAPI/GEN/DMGR";

/**
 * A folder has no parent field: its place in the tree is the path in `stName`, joined from the
 * segments.
 */
const makeFolder = (segments: string[], otherValues: Partial<CDocTree> = {}) => ({
  stName: joinSegments(segments),
  ...otherValues,
});

/**
 * A subfolder belongs to its parent only if the leading names are equal, so names used in several
 * paths are kept in constants.
 */
const rulesFolderName = localize("规章制度|Company Rules");
const [customersFolderName, contractsFolderName] = [localize("客户|Customers"), localize("合同|Contracts")];

const makeFolderTable = () =>
  new PracticeTable({
    path: `${apiPath}/DocTree`,
    right: "#gen.dmgr.doctree.",
    restrictedParts: ["basic", "further", "cust"],
    row: CPartDocTree,
    record: CDocTree,
    notFoundError: "err.doctree.notexist",
    sampleRecords: [
      makeFolder([rulesFolderName], { _stSeq: "01" }),
      makeFolder([rulesFolderName, localize("人事|Human Resources")]),
      makeFolder([rulesFolderName, localize("财务|Finance")]),
      makeFolder([localize("产品资料|Products")], { _stSeq: "02" }),
      // a name with a backslash, which isn't the path of a subfolder
      makeFolder([`${customersFolderName}\\${contractsFolderName}`]),
      makeFolder([customersFolderName]),
      makeFolder([customersFolderName, contractsFolderName]),
      makeFolder([localize("2019 归档|Archive 2019")], { stDeprecated: "1609459200000000" }),
      makeFolder([localize("会议纪要|Minutes")], { _stSeq: "03" }),
    ],
  });

/**
 * These ids count the sample folders from 1 in the order of `sampleRecords`: Products is the
 * fourth, so 4, and Minutes the ninth, so 9. Inserting a folder before the end of that list shifts
 * the ids, and the sample documents would land in other folders.
 */
const [rulesFolderId, staffRulesFolderId, productsFolderId, backslashFolderId, contractsFolderId, minutesFolderId] = [
  1, 2, 4, 5, 7, 9,
];

const leaveRulesHtml = localize(`<h3>一、适用范围</h3>
<p>本制度适用于<b>全体员工</b>，自发布之日起执行。</p>
<table border="1"><tr><th>工龄</th><th>年假</th></tr><tr><td>1–10 年</td><td>5 天</td></tr><tr><td>10–20 年</td><td>10 天</td></tr></table>|<h3>1. Scope</h3>
<p>These rules apply to <b>all employees</b> from the day on which they are published.</p>
<table border="1"><tr><th>Years of service</th><th>Annual leave</th></tr><tr><td>1–10 years</td><td>5 days</td></tr><tr><td>10–20 years</td><td>10 days</td></tr></table>`);

const safetyRulesTitle = localize("安全须知|Safety rules");
/** Contains scripts, which the client must remove before it shows the document. */
const htmlWithScripts = `<p onclick="document.title = 'clicked'">${localize("请先阅读安全须知。|Read the safety rules first.")}</p>
<script>document.title = "script"</script><img src="nowhere" onerror="document.title = 'error'" alt="">
<p><a href="javascript:document.title = 'link'">${safetyRulesTitle}</a></p>`;

/**
 * The files are stored before the documents, because the documents refer to them: one through an
 * attachment list, one through the address of a picture in its text.
 */
function addSampleDocuments(company: Company, documents: PracticeList<CDoc>): void {
  const allowEverybody = () => true;
  const pictureFile = storeFile(
    company,
    { name: localize("厂区.png|Plant.png"), type: "image/png", content: getSamplePicture() },
    allowEverybody,
  );
  const leaveGuideFile = storeFile(
    company,
    {
      name: localize("请假流程.txt|How to take leave.txt"),
      type: "text/plain",
      content: Buffer.from(localize("提前三天申请|Apply three days ahead")),
    },
    allowEverybody,
  );
  const attachments = new CAttMgr();
  attachments.AddAtt(leaveGuideFile);
  const dayMs = 86_400_000;
  // `otherValues` is spread last, so it can replace the defaults, such as author 3. The age is
  // subtracted from the current time, so 7 days means a document from a week ago whenever the
  // server starts.
  const addDocument = (
    nTreeNode: number,
    stTitle: string,
    stContent: string,
    otherValues: Partial<CDoc> = {},
    ageInDays = 0,
  ) => documents.add({ nTreeNode, nAuthor: 3, stTitle, stContent, ...otherValues }, Date.now() - ageInDays * dayMs);
  addDocument(
    rulesFolderId,
    localize("制度总则|About these rules"),
    localize("<p>各项制度由人事部和财务部解释。</p>|<p>Ask Human Resources or Finance about any of the rules.</p>"),
  );
  addDocument(staffRulesFolderId, localize("员工休假制度|Leave rules"), leaveRulesHtml, {
    stSeq: "01",
    iAttInfo: attachments,
  });
  addDocument(staffRulesFolderId, safetyRulesTitle, htmlWithScripts, { stSeq: "02" });
  // The angle brackets in the title are plain text. A view that inserted the title as HTML would
  // lose "<2026>". The picture's address contains the first member of the stored file's row as its
  // id.
  addDocument(
    productsFolderId,
    localize("厂区参观路线 <2026>|Plant tour <2026>"),
    `<p>${localize("参观路线如图：|The way through the plant:")}</p><p><img src="/KVB/GEN/ATT/Retrive?att_id=${pictureFile[0]}" alt="${localize("厂区|Plant")}"></p>`,
  );
  addDocument(
    backslashFolderId,
    localize("合同模板|Contract template"),
    localize("<p>新客户用此模板。</p>|<p>Use this template for new customers.</p>"),
  );
  addDocument(
    contractsFolderId,
    localize("合同归档说明|Filing contracts"),
    localize("<p>合同签订后三天内归档。</p>|<p>File contracts within three days after signing.</p>"),
  );
  // Week 1 is 7 * 130 = 910 days old and week 130 is 7 days old, so the highest number is the
  // newest. With 130 documents, this folder exceeds the 100 rows that a `PageList` keeps.
  for (let week = 1; week <= 130; week += 1)
    addDocument(
      minutesFolderId,
      localize(`第 ${week} 次周会|Weekly meeting ${week}`),
      localize(`<p>第 ${week} 次周会的纪要。</p>|<p>Minutes of weekly meeting ${week}.</p>`),
      {},
      7 * (131 - week),
    );
}

/**
 * Writes the table out as list rows and reads them back, which gives row objects with
 * `GetPathName`.
 */
const foldersOf = (table: PracticeTable<CDocTree>): CPartDocTree[] =>
  rows("Content", CPartDocTree).read(table.writeRows(), "") as CPartDocTree[];

export default function createDocumentsRoutes(company: Company): Routes {
  grantPermissions(company, ["employee", "manager", "hr", "admin"], {
    mainListKeys: ["#gen_dmgr."],
    rights: { "#gen.dmgr.": BIT_VIEW },
  });
  // These two roles get the read bits in addition to the view bit that all four roles received
  // above.
  grantPermissions(company, ["hr", "admin"], { rights: { "#gen.dmgr.": BITS_READ } });
  const folderTable = makeFolderTable();
  const documents: PracticeList<CDoc> = new PracticeList(company, {
    path: `${apiPath}/SVO/Doc`,
    row: CPartDoc,
    record: CDoc,
    right: "#gen.dmgr.doc.",
    restrictedParts: ["basic"],
    filters: { nTreeNode: dword("Tree Node") },
    // Sequences sort ascending and an empty one comes first. The operands are swapped for the
    // time, so equal sequences put the newest first: the leave rules "01" precede the safety rules
    // "02", while the meetings, which have no sequence of their own, start with week 130.
    order: (a, b) => a.stSeq.localeCompare(b.stSeq) || b.stTimestamp.localeCompare(a.stTimestamp),
    query: { 0: "nId", 2: "stTimestamp", 3: "nTreeNode", 4: "nAuthor", 5: "stTitle", 7: "stSeq" },
  });
  addSampleDocuments(company, documents);

  // The three handlers that change documents call this first, before they read or change anything.
  const requireWriteRight = (call: ApiCall) => requirePermission(call, "#gen.dmgr.doc.", BITS_WRITE);
  /** Reads a document from a request. Without an author, it belongs to the user. Clients send the author's id as text. */
  const readSentDocument = ({ body, user }: ApiCall): Partial<CDoc> => {
    const folderId = body.ReadDWord("", "Tree Node");
    // A document can't be put into a folder that doesn't exist. The refusal comes before a record
    // is built, so nothing is stored.
    if (!folderTable.get(folderId)) throw new Refusal("err.doctree.notexist", "", 404);
    const [stTitle, stContent, stSeq] = ["Title", "Content", "Seq."].map((name) => body.ReadString("", name));
    return {
      nTreeNode: folderId,
      nAuthor: Number(body.ReadString("", "Author")) || user.id,
      stTitle,
      stContent,
      stSeq,
    };
  };
  // Later keys replace equal ones from the spread tables. The handlers written out here must
  // therefore stay below the spread whose route they replace.
  return {
    ...folderTable.routes,
    [`PUT ${apiPath}/DocTree/Reset`]: folderTable.routes[`POST ${apiPath}/DocTree/Reset`]!,
    // Only an empty folder can be removed: a document in it or a direct subfolder leads to a 409.
    // Deeper folders need no check of their own if their parents exist as folders.
    [`DELETE ${apiPath}/DocTree/Remove`]: (call) => {
      const folderId = call.body.ReadDWord("", "ID");
      const folderPath = folderTable.get(folderId)?.GetPathName() ?? [];
      // Dropping the last name gives the parent's path: Customers, Contracts becomes Customers,
      // which matches that folder. The folder whose single name contains a backslash becomes an
      // empty path, so it doesn't count as a subfolder of Customers.
      const isDirectSubfolder = (row: CPartDocTree) => samePath(row.GetPathName().slice(0, -1), folderPath);
      const hasDocuments = documents.entries().some(([, { nTreeNode }]) => nTreeNode === folderId);
      if (hasDocuments || foldersOf(folderTable).some(isDirectSubfolder))
        throw new Refusal("err.doctree.dirty_remove", "", 409);
      // Calls the table's own handler, which this one replaces only in the returned object, so it
      // doesn't call itself.
      return folderTable.routes[`DELETE ${apiPath}/DocTree/Remove`]!(call);
    },
    ...documents.routes,
    [`POST ${apiPath}/SVO/Doc/Create`]: (call) => {
      requireWriteRight(call);
      // The client's `Create` reads "ID" as a 64-bit number, hence the `BigInt`.
      return makeTree({ ID: BigInt(documents.add(readSentDocument(call))) });
    },
    [`POST ${apiPath}/SVO/Doc/Update`]: (call) => {
      requireWriteRight(call);
      // Overwrites the five fields that `readSentDocument` returns and leaves the others, such as
      // the attachments. If the folder is unknown, the refusal is thrown before the assignment, so
      // the document stays as it was.
      documents.change(idIn(call), (document) => void Object.assign(document, readSentDocument(call)));
    },
    [`DELETE ${apiPath}/SVO/Doc/ATT/RemoveFrom`]: (call) => {
      requireWriteRight(call);
      const fileId = idIn(call, "AttID");
      documents.change(idIn(call, "DocID"), ({ iAttInfo }) => iAttInfo.RemoveAtt(fileId));
      company.files.delete(fileId);
    },
  };
}
