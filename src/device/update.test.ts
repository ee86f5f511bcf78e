import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { noReply, setTransport } from "../net/transport.ts";
import * as clientFiles from "./client-files.ts";
import { updateClient } from "./update.ts";

vi.mock("./client-files.ts", () => ({
  listName: "files.json",
  installedFiles: vi.fn(),
  withHashes: async (list: unknown) => list,
  fillFolder: vi.fn(),
  install: vi.fn(),
  removeOldFolders: vi.fn(),
}));

const { fillFolder, install, installedFiles } = vi.mocked(clientFiles);
const screen = { ShowUpdateTips: vi.fn(), ProcessError: vi.fn(), failed: vi.fn() };
const folder = "DRes/Plugin/BMOD - Old/fend/";
const shell = { file: "mobile/main.html", hash: "1" };
const old = { file: `${folder}entry.js`, hash: "2" };
/** What the server has, by the beginning of the path. */
let lists: Record<string, { list: unknown; time?: string }>;

beforeEach(() => {
  vi.clearAllMocks();
  vi.stubGlobal("localStorage", { getItem: () => null, setItem() {} });
  installedFiles.mockResolvedValue([shell, old]);
  setTransport(async ({ url }) => {
    const found = lists[decodeURI(url.split("?")[0]!)];
    if (!found) return noReply;
    return { status: 200, header: () => found.time ?? null, text: JSON.stringify(found.list) };
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
  setTransport(null);
});

test("a new module comes although its files are older, and one without an answer keeps its own", async () => {
  lists = {
    "/files.json": { list: [shell], time: "Tue, 22 Dec 2026 10:00:00 GMT" },
    "/DRes/Plugin/BMOD - New/fend/files.json": {
      list: [{ file: "entry.js", hash: "3" }],
      time: "Mon, 02 Mar 2026 10:00:00 GMT",
    },
  };
  await updateClient(["BMOD - Old", "BMOD - New"], screen);
  const files = [shell, old, { file: "DRes/Plugin/BMOD - New/fend/entry.js", hash: "3" }];
  expect(fillFolder.mock.calls[0]![0]).toEqual(files);
  expect(install).toHaveBeenCalledWith(files, expect.objectContaining({ release: "v1797933600000", name: "qxerp" }));
});

test("nothing happens when nothing differs, whatever the dates say, or when the server has no list", async () => {
  lists = { "/files.json": { list: [shell], time: "Thu, 31 Dec 2026 10:00:00 GMT" } };
  await updateClient(["BMOD - Old"], screen);
  lists = {};
  await updateClient(["BMOD - Old"], screen);
  expect(fillFolder).not.toHaveBeenCalled();
  expect(screen.failed).not.toHaveBeenCalled();
});

test.each(["../x", "a/../../x", "/../x", "a\\x", "a//x", "", "C:x", null])(
  "%j is no file of the client",
  async (file) => {
    lists = { "/files.json": { list: [shell, { file, hash: "4" }] } };
    await updateClient([], screen);
    expect(fillFolder).not.toHaveBeenCalled();
    expect(screen.failed).toHaveBeenCalledOnce();
  },
);

test("nor does a module's name lead anywhere else", async () => {
  lists = { "/files.json": { list: [shell] }, "/DRes/Plugin/../../x/fend/files.json": { list: [shell] } };
  await updateClient(["../../x"], screen);
  expect(screen.failed).toHaveBeenCalledOnce();
});

test("without dates the release is the first", async () => {
  lists = { "/files.json": { list: [{ ...shell, hash: "5" }] } };
  await updateClient([], screen);
  expect(install.mock.calls[0]![1]).toMatchObject({ release: "v1" });
});
