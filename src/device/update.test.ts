/*
 * Runs updateClient against a fake server and a fake phone, and checks when it installs files,
 * when it holds back and what it tells the user. The functions of client-files.ts are mocks, so
 * nothing is written to a disk, while the comparison of hashes, the path checks and the record of
 * the last try are the real code. Each test fills `lists` with what the server has and
 * readInstalledFiles with what the phone has. A call of switchToFolder counts as an installation.
 * The mock leaves the installed files as they were, so the next updateClient call still finds the
 * old ones unless the test changes them.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { networkErrorReply, setTransport } from "../net/transport.ts";
import * as clientFiles from "./client-files.ts";
import { updateClient } from "./update.ts";

vi.mock("./client-files.ts", () => ({
  fileListName: "files.json",
  readInstalledFiles: vi.fn(),
  // Hands the list back unchanged, so the fingerprints are made from just the hashes that a test
  // writes down.
  addMissingHashes: async (list: unknown) => list,
  findIntactFiles: vi.fn(),
  copyOrDownloadNewFiles: vi.fn(),
  completeNewFolder: vi.fn(),
  switchToFolder: vi.fn(),
  removeOldClientFolders: vi.fn(),
}));

const { copyOrDownloadNewFiles, completeNewFolder, switchToFolder, readInstalledFiles, findIntactFiles } =
  vi.mocked(clientFiles);
const screen = {
  showProgress: vi.fn(),
  prepareForReload: vi.fn(),
  hideProgress: vi.fn(),
  showFailure: vi.fn(),
  showResult: vi.fn(),
};
const folder = "DRes/Plugin/BMOD - Old/fend/";
const shell = { file: "mobile/main.html", hash: "1" };
const old = { file: `${folder}entry.js`, hash: "2" };
/**
 * The server names a file relative to its module's folder. toSafeFileEntry puts the folder in
 * front, which gives the same path as in `old`.
 */
const oldList = { [`/${folder}files.json`]: { list: [{ file: "entry.js", hash: "2" }] } };
/** The lists of files that the server has, by path. */
let lists: Record<string, { list: unknown; time?: string }>;

beforeEach(() => {
  // Clears the recorded calls but not the results set with mockResolvedValue. That is why the
  // installed and intact files are set again below: some tests replace them.
  vi.clearAllMocks();
  const stored = new Map<string, string>();
  const setItem = (key: string, value: string) => void stored.set(key, value);
  const removeItem = (key: string) => void stored.delete(key);
  vi.stubGlobal("localStorage", { getItem: (key: string) => stored.get(key) ?? null, setItem, removeItem });
  findIntactFiles.mockImplementation(async (list) => [...list]);
  readInstalledFiles.mockResolvedValue([shell, old]);
  setTransport(async ({ url }) => {
    // readManifest encodes the folder and appends a random `cp` parameter. Both are undone here,
    // so the keys of `lists` can be plain paths with spaces.
    const found = lists[decodeURI(url.split("?")[0]!)];
    if (!found) return { ...networkErrorReply, status: 404 };
    return { status: 200, header: () => found.time ?? null, text: JSON.stringify(found.list) };
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
  setTransport(null);
});

test("a new module is added even if its files are older, but not while the server lacks the list of an installed one", async () => {
  lists = {
    "/files.json": { list: [shell], time: "Tue, 22 Dec 2026 10:00:00 GMT" },
    "/DRes/Plugin/BMOD - New/fend/files.json": {
      list: [{ file: "entry.js", hash: "3" }],
      time: "Mon, 02 Mar 2026 10:00:00 GMT",
    },
  };
  // In the first run the list of "BMOD - Old" is missing although one of its files is installed,
  // so readAllManifests returns null and nothing is copied. "BMOD - Without a list" has no
  // installed file and is just skipped. The release is the newest time of all lists: 22 December
  // 2026, 10:00 GMT is 1797933600000 ms, and the older list of the new module doesn't lower it.
  const modules = ["BMOD - Old", "BMOD - New", "BMOD - Without a list"];
  await updateClient(modules, screen);
  expect(copyOrDownloadNewFiles).not.toHaveBeenCalled();
  lists = { ...lists, ...oldList };
  await updateClient(modules, screen);
  const files = [shell, old, { file: "DRes/Plugin/BMOD - New/fend/entry.js", hash: "3" }];
  expect(copyOrDownloadNewFiles.mock.calls[0]![0]).toEqual(files);
  expect(completeNewFolder).toHaveBeenCalledWith(
    files,
    expect.objectContaining({ release: "v1797933600000", name: "qxerp" }),
  );
});

test("there is no update if all hashes are equal, or if the server has no list", async () => {
  // The late date alone must not start an update: only the fingerprints of paths and hashes are
  // compared.
  lists = { "/files.json": { list: [shell], time: "Thu, 31 Dec 2026 10:00:00 GMT" }, ...oldList };
  await updateClient(["BMOD - Old"], screen);
  lists = {};
  await updateClient(["BMOD - Old"], screen);
  expect(copyOrDownloadNewFiles).not.toHaveBeenCalled();
  expect(screen.showFailure).not.toHaveBeenCalled();
});

// One bad entry rejects the whole list, although the shell's entry is good. The paths fail for
// different reasons: a part "..", also behind a leading slash that is stripped first, an empty
// part as in "a//x", or a backslash or colon. null is treated like an empty path.
test.each(["../x", "a/../../x", "/../x", "a\\x", "a//x", "", "C:x", null])(
  "the update fails if the list contains the path %j",
  async (file) => {
    lists = { "/files.json": { list: [shell, { file, hash: "4" }] } };
    await updateClient([], screen);
    expect(copyOrDownloadNewFiles).not.toHaveBeenCalled();
    expect(screen.showFailure).toHaveBeenCalledOnce();
  },
);

test("the update fails if a module's name leads out of its folder", async () => {
  // The server does have a list under this name. Without it the module would be skipped as not
  // installed, and the path check would never run.
  lists = { "/files.json": { list: [shell] }, "/DRes/Plugin/../../x/fend/files.json": { list: [shell] } };
  await updateClient(["../../x"], screen);
  expect(screen.showFailure).toHaveBeenCalledOnce();
});

test("without modification times the release is v1", async () => {
  // The changed hash is needed to get as far as completeNewFolder. Date.parse yields NaN without a
  // header, and readManifest turns that into 1.
  lists = { "/files.json": { list: [{ ...shell, hash: "5" }] } };
  await updateClient([], screen);
  expect(completeNewFolder.mock.calls[0]![1]).toMatchObject({ release: "v1" });
});

test("the settings with which the app was built are never updated", async () => {
  const settings = { file: "mobile/settings.json", hash: "6" };
  readInstalledFiles.mockResolvedValue([shell, settings]);
  // The server's entry has another hash than the installed one. keepInstalledSettings puts the
  // installed entry in its place before the fingerprints are compared, so they are equal.
  lists = { "/files.json": { list: [shell, { ...settings, hash: "" }] } };
  await updateClient([], screen);
  expect(copyOrDownloadNewFiles).not.toHaveBeenCalled();
});

test("files that the phone rejects are tried again after an hour, or when the user requests the update", async () => {
  const newer = { ...shell, hash: "7" };
  lists = { "/files.json": { list: [newer] } };
  // Each row is one start of the app, and all of them fall within the hour. `installs` is the
  // running total of calls to switchToFolder, and `shown` is the result of this start alone. Row 4
  // reports "notTaken" for the request in row 3 and clears its mark, so row 5 stays silent. In row
  // 7 the phone has the new files, which answers the request of row 6 and deletes the record;
  // therefore the request in row 9 gets "newest" and not "updated".
  const starts: { isRequested?: boolean; has?: object; installs: number; shown?: string }[] = [
    { installs: 1 },
    { installs: 1 },
    { isRequested: true, installs: 2 },
    { installs: 2, shown: "notTaken" },
    { installs: 2 },
    { isRequested: true, installs: 3 },
    { has: newer, installs: 3, shown: "updated" },
    { has: newer, installs: 3 },
    { has: newer, isRequested: true, installs: 3, shown: "newest" },
  ];
  for (const { isRequested, has = shell, installs, shown } of starts) {
    screen.showResult.mockClear();
    readInstalledFiles.mockResolvedValue([has as typeof shell]);
    await updateClient([], screen, isRequested);
    expect([switchToFolder.mock.calls.length, screen.showResult.mock.calls]).toEqual([
      installs,
      shown ? [[shown]] : [],
    ]);
  }
});

test("the new client shows the result of an update that was requested in the old one", async () => {
  // This is the record that updateFiles saves just before it switches folders. isAsked makes the
  // next page show a result though nobody has requested anything there.
  localStorage.setItem("update", JSON.stringify({ time: Date.now(), version: "", isAsked: true }));
  lists = { "/files.json": { list: [shell, old] } };
  await updateClient([], screen);
  expect(screen.showResult).toHaveBeenCalledOnce();
});

test("a requested update repairs damaged files even if the lists are equal", async () => {
  readInstalledFiles.mockResolvedValue([shell, old]);
  // Only a requested update calls findIntactFiles. The damaged `old` then drops out of the usable
  // files, the fingerprints differ, and the files are installed again.
  findIntactFiles.mockResolvedValue([shell]);
  lists = { "/files.json": { list: [shell, old] } };
  await updateClient([], screen);
  expect(switchToFolder).not.toHaveBeenCalled();
  await updateClient([], screen, true);
  expect(switchToFolder).toHaveBeenCalledOnce();
});

test("the next start tries again after a failure, and after the app has ended during the update", async () => {
  lists = { "/files.json": { list: [{ ...shell, hash: "8" }] } };
  switchToFolder.mockRejectedValueOnce(new Error("full"));
  await updateClient([], screen);
  expect(screen.showFailure).toHaveBeenCalledWith("full");
  // A promise that never settles stands for an app that ends in the middle of the update. The try
  // is saved only after completeNewFolder, so the third run finds no record and installs. If it
  // were saved earlier, the third run would count as a repetition within the hour and
  // switchToFolder would stay at one call.
  completeNewFolder.mockReturnValueOnce(new Promise(() => {}));
  void updateClient([], screen);
  await vi.waitFor(() => expect(completeNewFolder).toHaveBeenCalledTimes(2));
  await updateClient([], screen);
  expect(switchToFolder).toHaveBeenCalledTimes(2);
});

test("correcting a clock that was a day ahead doesn't delay the next try", async () => {
  lists = { "/files.json": { list: [{ ...shell, hash: "9" }] } };
  // The first try is saved with a time that lies a day ahead. Its distance from the corrected
  // clock counts as an absolute value, 24 hours, which is more than one. A plain difference would
  // be negative and would block tries until the clock had caught up.
  const clock = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 86_400_000);
  await updateClient([], screen);
  clock.mockRestore();
  await updateClient([], screen);
  expect(switchToFolder).toHaveBeenCalledTimes(2);
});
