/*
 * Tests folders, documents and their panels against a practice server that runs in the same
 * process. New models and a new server are set up before each test, so no test sees the changes of
 * another. The setup doesn't leave a folder list to rely on: tests that look up folders call
 * `RetriveList` first. They then check the returned values, the calls that the server recorded and
 * the texts of message boxes. A call added to `refusedCalls` fails until the set is cleared.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { CConfig, joinSegments } from "#records";
import { type InProcessServer, startInProcessServer } from "../../server/for-tests/in-process.ts";
import { startPracticeClient } from "../../server/for-tests/try-forms.ts";
import { getStartUpQueue, runQueue } from "../../src/app/start-up.ts";
import { CDocMgr } from "./documents.ts";
import type { CDocTreeMgr } from "./folders.ts";
import { CDocModelMgr } from "./model-mgr.ts";
import { FolderPanel } from "./panels/documents.ts";
import createDocumentsRoutes from "./practice.ts";

const path = "/KVB/DAPI/GEN/DMGR";
let server: InProcessServer;
let folders: CDocTreeMgr;
let documents: CDocMgr;
let boxTexts: string[];

beforeEach(async () => {
  const own = new CDocModelMgr();
  documents = own.documentMgr = new CDocMgr();
  folders = own.getFolderMgr();
  // The client gets the same manager that the tests hold, so both work on the same folders and
  // documents.
  const models = () => ({ mdlDocModelMgr: own });
  ({ server, boxTexts } = await startPracticeClient({
    module: "documents",
    routeCreators: [createDocumentsRoutes],
    models,
    userId: 4,
  }));
  // Forgets the calls made while the client started, so a test can compare the whole list with its
  // own calls.
  server.calls.length = 0;
});

const names = (panel: FolderPanel) => panel.state.folders.map(([, , name]) => name);
/**
 * Finds a folder by its full path, so idOf("客户", "合同") looks for the two names joined by a
 * backslash. It throws if the folders aren't loaded or the path is unknown.
 */
const idOf = (...steps: string[]) => folders.listChoices().find(([, way]) => way === steps.join("\\"))![0];

describe("folders", () => {
  it("are found by their paths, even if names contain special characters", async () => {
    const tree = new CConfig();
    // Folder 3 is one name that contains a backslash, while folder 2 is B inside A. Without
    // quoting, both paths would look alike. Folder 6 is retired, and folder 7 has an empty path.
    // The parent 3 stands before 1 to show that the result is sorted.
    const rows: [id: number, steps: string[], retired?: string][] = [
      [3, ["A\\B"]],
      [1, ["A"]],
      [2, ["A", "B"]],
      [4, ["A\\B", "in `it`"]],
      [5, ["A", "B", "deep"]],
      [6, ["A", "old"], "1609459200000000"],
      [7, []],
    ];
    for (const [id, steps, retired = "0"] of rows) {
      tree.WriteString(`Content\\${id}`, "Name", joinSegments(steps));
      tree.WriteQWord(`Content\\${id}`, "Deprecated", retired);
    }
    startInProcessServer([() => ({ [`GET ${path}/DocTree/RetriveList`]: () => tree })]);
    await folders.RetriveList();
    const below = (id: number | string, more = {}) => folders.listSubfolders(id, more).map(([one]) => one);
    // The unknown id 99 lists the top level, just as 0 does, and an id may also be given as text.
    // The retired folder 6 appears below 1 only on request. Folder 7 is in neither the top level
    // nor the tree nodes.
    const cases: [unknown, unknown][] = [
      [below(0), [1, 3]],
      [below(99), [1, 3]],
      [below(1), [2]],
      [below(1, { bIncDeprecated: true }), [2, 6]],
      [below("2"), [5]],
      [below(3), [4]],
      [below(7), []],
      [folders.GetNameById(3), "`A\\B`"],
      [folders.GetNameById(6), "[Former] A\\old"],
      [[0, 99].map((id) => folders.GetNameById(id)), ["〈None〉", "〈Invalid〉"]],
      [
        folders.makeTreeNodes({ bAddNone: true }).map(({ stId, children }) => [stId, children.length]),
        [
          [1, 1],
          [3, 1],
          [0, 0],
        ],
      ],
    ];
    for (const [found, wanted] of cases) expect(found).toEqual(wanted);
  });

  it("are saved with their audience and options", async () => {
    const folder = folders.getCurrent(true);
    folder.setPathSegments(["A\\B", "C"]);
    folder.cfgTargetAudience.WriteDWord("Rule", "Level", 3);
    // The value contains a comma, so the exported line must quote it in backticks. Otherwise it
    // would read back as two values.
    folder.ggstTargetAudienceGrdData = [["dpt", "a,b|c"]];
    folder.cfgCust.WriteString("", "Sequence", "07");
    const sent = folder.Export();
    expect(sent.ReadString("Target audience\\AdvOpt\\DocTree", "~TargetAudienceCsvDataExpr")).toBe("dpt,`a,b|c`");
    expect(sent.ReadDWord("Target Audience\\Rule", "Level")).toBe(3);
    expect((await folders.add()).bOk).toBe(true);
    // Keep the id from the saved folder, because the next lines load the folder again by it.
    const { nId } = folder;
    expect((await folders.load(nId)).bOk).toBe(true);
    const read = folders.getCurrent();
    expect([read.GetDisplayName(), read.ReadCustSequence(), read.ggstTargetAudienceGrdData]).toEqual([
      "C",
      "07",
      [["dpt", "a,b|c"]],
    ]);
    // The new path replaces the whole old one, so the folder ends up as D at the top and not below
    // its former parent. The list is loaded again before the name is checked.
    expect((await folders.ResetNameByTreeNode(["D"])).bOk).toBe(true);
    await folders.RetriveList();
    expect(folders.GetNameById(nId)).toBe("D");
  });
});

it("a third-party start-up task that only refreshes the module completes", async () => {
  // `void` makes the task return undefined, so the queue gets no promise to wait for. There is no
  // `expect`: the test passes once `runQueue` is done, and a queue that waits forever would time
  // out.
  getStartUpQueue().AppendTask(() => void new CDocModelMgr().RefreshAll());
  await runQueue(getStartUpQueue(), () => {});
});

describe("the panel", () => {
  it("shows sorted folders, and loads documents page by page until the end", async () => {
    await folders.RetriveList();
    const top = new FolderPanel();
    await top.LoadFirst();
    expect([names(top), top.shouldShowDocuments]).toEqual([
      ["规章制度", "产品资料", "会议纪要", "客户", "客户\\合同"],
      false,
    ]);
    // `LoadFirst` used the folders that were already loaded, so the only call is the one made at
    // the start of the test.
    expect(server.calls).toEqual([`GET ${path}/DocTree/RetriveList`]);

    top.openFolder(idOf("会议纪要"), "会议纪要");
    const minutes = top.state.folder!;
    // Eight loads are enough to reach the last page here. One more load after the end must then
    // leave the rows as they are.
    for (let page = 0; page < 8; page += 1) await minutes.documents.load({ bIsBottomLoad: true });
    expect([minutes.documents.rows.at(-1)?.stTitle, minutes.documents.bHasNext]).toEqual(["第 1 次周会", false]);
    const { rows } = minutes.documents;
    await minutes.documents.load({ bIsBottomLoad: true });
    expect(minutes.documents.rows).toEqual(rows);
  });

  it("loads folders that failed at start-up, and shows a message box only if the user's refresh fails", async () => {
    const call = `GET ${path}/DocTree/RetriveList`;
    server.refusedCalls.add(call);
    await folders.RetriveList();
    const top = new FolderPanel();
    // The first load fails silently, and only `reload`, the user's own refresh, adds a message
    // box.
    expect(await top.LoadFirst()).toBe(false);
    expect([boxTexts, top.documents.ready]).toEqual([[], false]);
    expect(await top.reload()).toBe(false);
    expect(boxTexts.join()).toContain("Error loading document");
    server.refusedCalls.clear();
    expect(await top.reload()).toBe(true);
    expect(names(top)).toContain("规章制度");
    // a failed refresh keeps the rows
    server.refusedCalls.add(call);
    expect(await top.reload()).toBe(false);
    // The five folders from the successful refresh are still there. The two texts come from the
    // two failed refreshes.
    expect([names(top).length, boxTexts.length]).toEqual([5, 2]);
  });

  it("reports no error for a folder or document that was closed while it loaded", async () => {
    await folders.RetriveList();
    // The server refuses the call, so there is an error that the closed panel must keep to itself.
    server.refusedCalls.add(`POST ${path}/SVO/Doc/RetriveList`);
    const left = new FolderPanel(idOf("客户"), "客户");
    left.close();
    expect([await left.documents.load(), boxTexts]).toEqual([false, []]);
    // The list of documents has to load now, because the second half needs a document to open and
    // close.
    server.refusedCalls.clear();
    const folder = new FolderPanel(idOf("客户", "合同"), "合同");
    await folder.documents.load();
    server.refusedCalls.add(`POST ${path}/SVO/Doc/Get`);
    folder.openDocument(folder.documents.rows[0]!.nId);
    folder.state.document!.close();
    await folder.state.document!.loadDocument();
    expect(boxTexts).toEqual([]);
  });
});

it("documents can be created, and their attachments removed", async () => {
  await folders.RetriveList();
  const document = documents.getCurrent(true)!;
  Object.assign(document, { nTreeNode: idOf("客户"), nAuthor: 2, stTitle: "New", stContent: "<p>x</p>" });
  const sent = document.Export();
  // The author is sent as text. A new document has no ID yet, and without custom values the CUST
  // subkey is left out.
  expect([sent.ReadString("", "Author"), sent.IsValueExist("", "ID"), sent.IsSubkeyExist("CUST")]).toEqual([
    "2",
    false,
    false,
  ]);
  expect((await documents.Create()).bOk).toBe(true);
  expect((await documents.GetById(document.nId)).bOk).toBe(true);
  expect(documents.getCurrent()).toMatchObject({ nId: document.nId, nAuthor: 2, stTitle: "New" });

  await documents.loadDocuments({ nTreeNode: idOf("规章制度", "人事") });
  const [first] = documents.GetListInfo();
  // Compares positions 1 to 3 and 5 of the row; position 4 is skipped.
  expect(first!.slice(1, 4).concat(first![5]!)).toEqual([
    idOf("规章制度", "人事"),
    3,
    "员工休假制度",
    "规章制度\\人事",
  ]);
  const rules = await documents.GetById(String(first![0]));
  // The defaults cover a failed call and a document without attachments, so `nAttID` is then an
  // empty string.
  const [[nAttID = ""] = []] = rules.bOk ? rules.value.GetAttInfo() : [];
  await documents.DelAtt({ nAttID, DocID: String(first![0]) });
  // Loads the document again, so the check sees what the server has kept and not the copy read
  // before the removal.
  await documents.GetById(String(first![0]));
  expect(documents.getCurrent()!.GetAttInfo()).toEqual([]);
});
