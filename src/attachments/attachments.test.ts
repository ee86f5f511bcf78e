// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { lockPortrait, unlockOrientation } from "../app/orientation.ts";
import { pageUi } from "../app/page-ui.ts";
import { type AttachedFile, type Phone, setPhone } from "../app/phone.ts";
import { CConfig } from "../core/config.ts";
import { cancelNavigation } from "../ui/pending-navigation.ts";
import { getPicViewer } from "../ui/pic-viewer.ts";
import { AttPanel } from "./attachment-panel.ts";
import { CAttMgr } from "./attachments.ts";
import { FileUpload } from "./file-upload.ts";
import { type AttachmentRow, openCommentAttachment } from "./show-attachment.ts";

// `selectAndOpen` opens files in a `setTimeout`. With fake timers, `vi.runAllTimers` does this at
// once, and the tests can check the result synchronously.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  // The phone is shared module state. If it stayed set, the browser tests would take the phone's
  // path in `selectAndOpen`.
  setPhone(null);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Builds a panel that may add and remove files. `remove` succeeds unless a test queues another
 * result.
 */
const panelWith = (...rows: AttachmentRow[]) => {
  const remove = vi.fn(async (_id: string) => true);
  const panel = new AttPanel({ upload: new FileUpload(), remove });
  panel.showAttachments(rows);
  return { panel, remove };
};

describe("in a browser", () => {
  // The second value tells whether the address must end in `&dl=yes`. `audio/mpeg` is in the list
  // because without a phone, a sound opens in a window like a document.
  it.each([
    ["text/html", true],
    ["application/xhtml+xml", true],
    ["text/xsl", true],
    ["text/plain;charset=utf-8", false],
    ["application/pdf", false],
    ["application/vnd.openxmlformats-officedocument.wordprocessingml.document", true],
    ["audio/mpeg", false],
  ])("%s is saved instead of opened: %s", (type, isSaved) => {
    const open = vi.spyOn(window, "open").mockReturnValue(null);
    void panelWith().panel.selectAndOpen(["7", "a.b", type]);
    vi.runAllTimers();
    expect(open.mock.calls[0]![0]).toBe(`/KVB/GEN/ATT/Retrive?att_id=7${isSaved ? "&dl=yes" : ""}`);
  });

  it("pictures open in the viewer", () => {
    const show = vi.spyOn(getPicViewer(), "ShowPic").mockResolvedValue();
    // SVG counts as a picture too: it goes to the viewer, not to `window.open`.
    void panelWith().panel.selectAndOpen(["7", "a.svg", "image/svg+xml"]);
    vi.runAllTimers();
    expect(show.mock.calls[0]![0]).toMatchObject({
      gitems: [{ src: "/KVB/GEN/ATT/Retrive?att_id=7" }],
      bShowDot: false,
    });
  });
});

describe("in the phone app", () => {
  it("the screen can rotate while a picture is open; afterwards it is locked, unless it wasn't locked before", () => {
    const phoneApp = { unlockOrientation: vi.fn(), lockPortrait: vi.fn() };
    setPhone(phoneApp as unknown as Phone);
    // Reports the picture as shown and closed at once, so each `openPicture` runs through the
    // whole cycle of unlocking and locking.
    vi.spyOn(getPicViewer(), "ShowPic").mockImplementation(async ({ fnShowCb, fnCloseCb }) => {
      fnShowCb?.();
      fnCloseCb?.();
    });
    const openPicture = () => {
      openCommentAttachment("image/png", "7", "a.png");
      vi.runAllTimers();
      // The counts add up over the whole test, so each expectation must be compared with the one
      // before it.
      return [phoneApp.unlockOrientation.mock.calls.length, phoneApp.lockPortrait.mock.calls.length];
    };
    expect(openPicture()).toEqual([1, 1]);
    unlockOrientation();
    // The screen was unlocked before the picture opened, so closing it adds no lock: the second
    // count stays 1.
    expect(openPicture()).toEqual([2, 1]);
    lockPortrait();
    // The second count rises by two, from 1 to 3: once for `lockPortrait` itself and once for
    // closing the picture.
    expect(openPicture()).toEqual([3, 3]);
  });

  const song: AttachmentRow = ["1", "a.b.mp3", "audio/mpeg"];
  it("a tap plays a sound, and its row is marked as playing until it ends or fails", async () => {
    // The getter returns the same object at each access, so `Hide` counts the calls of both taps.
    const mask = vi.spyOn(pageUi, "loadMask", "get").mockReturnValue({ Show: vi.fn(), Hide: vi.fn(), forceHide() {} });
    let changed: (id: string | null) => void = () => {};
    const playOrPauseAudio = vi.fn(async (_file: AttachedFile, onChange: typeof changed) => {
      // Kept so that the test can later report the end of the sound, as the phone does with null.
      changed = onChange;
      onChange("1");
    });
    setPhone({ playOrPauseAudio } as unknown as Phone);
    const { panel } = panelWith(song);
    await panel.selectAndOpen(song);
    // The phone's file name consists of the id and the last extension: "1" and "a.b.mp3" give
    // "1.mp3".
    expect([panel.state.playing, playOrPauseAudio.mock.calls[0]![0].fileName]).toEqual(["1", "1.mp3"]);
    changed(null);
    expect(panel.state.playing).toBe("");
    // This time `onChange` isn't called at all, so only the `catch` in `playSound` can keep the
    // row unmarked and let `selectAndOpen` resolve.
    playOrPauseAudio.mockRejectedValueOnce(new Error("no network"));
    await panel.selectAndOpen(song);
    expect(panel.state.playing).toBe("");
    // Two taps, one of which failed: the mask must be hidden after both, or it would go on
    // covering the page.
    await vi.waitFor(() => expect(pageUi.loadMask.Hide).toHaveBeenCalledTimes(2));
    expect(mask).toBeDefined();
  });

  it("leaving the record stops the sound, even if it is still loading", () => {
    const stopAudio = vi.fn();
    // The promise never settles, which keeps the sound in the state of being downloaded.
    setPhone({ playOrPauseAudio: () => new Promise(() => {}), stopAudio } as unknown as Phone);
    const { panel } = panelWith(song);
    // Nothing has been tapped yet, so this call must not reach the phone. Of the two calls after
    // the tap, only the first does.
    panel.stopSound();
    void panel.selectAndOpen(song);
    panel.stopSound();
    panel.stopSound();
    expect(stopAudio).toHaveBeenCalledOnce();
  });

  it("other sounds and files open with the phone's own viewer", () => {
    const viewFile = vi.fn();
    setPhone({ viewFile } as unknown as Phone);
    void panelWith().panel.selectAndOpen(["2", "noise", "audio/x-aiff"]);
    vi.runAllTimers();
    // "noise" has no extension, so the file name is the bare id.
    expect(viewFile.mock.calls[0]![0]).toMatchObject({ attId: "2", fileName: "2" });
    // The second argument lets the phone ask whether this file is still wanted. It turns false
    // once the navigation is cancelled, so a late download needn't open.
    const isLatest = viewFile.mock.calls[0]![1];
    expect(isLatest()).toBe(true);
    cancelNavigation();
    expect(isLatest()).toBe(false);
  });
});

it("the button 'Remove' needs a selected row, and is hidden if there are no rows", async () => {
  const { panel, remove } = panelWith(["1", "a", "b"]);
  panel.ShowRemoveBtn(true);
  pageUi.showBox = vi.fn();
  // Nothing is selected yet: the user gets a message, and `remove` isn't called.
  await panel.removeSelected();
  expect([remove, pageUi.showBox].map((mock) => vi.mocked(mock).mock.calls.length)).toEqual([0, 1]);
  vi.spyOn(window, "open").mockReturnValue(null);
  // The row is selected synchronously, before the file opens, so `removeSelected` can follow
  // without an await.
  void panel.selectAndOpen(["1", "a", "b"]);
  // The server refuses once. Row and selection must survive this, because the next call removes
  // the row without another tap.
  remove.mockResolvedValueOnce(false);
  await panel.removeSelected();
  expect(panel.state.rows.length).toBe(1);
  await panel.removeSelected();
  expect([panel.state.rows, panel.state.canRemove]).toEqual([[], false]);
  panel.ShowRemoveBtn(true);
  expect(panel.state.canRemove).toBe(false);
});

it("a record's attachments keep the server's order and their 64-bit ids", () => {
  const tree = new CConfig();
  // The two highest unsigned 64-bit numbers. As JavaScript numbers both would round to
  // 18446744073709551616 and become the same id, so ids must remain strings.
  const ids = ["18446744073709551614", "18446744073709551615"];
  for (const id of ids) tree.WriteString(id, "Name", `${id}.txt`);
  expect(new CAttMgr(tree).GetAttInfo().map(([id]) => id)).toEqual(ids);
  expect(new CAttMgr().GetAttInfo()).toEqual([]);
});

it("third-party code adds the result of an upload, and finds the files that were added", () => {
  const tree = new CConfig();
  tree.WriteString("1", "Name", "old.txt");
  const attachments = new CAttMgr(tree);
  // The row that came with the record is listed, but doesn't count as uploaded.
  expect(attachments.getUploadedRows()).toEqual([]);
  // A string is taken for the server's response: `uploadedRow` reads ID, Name and Type from its
  // lines, and the row goes to the end of the list.
  attachments.AddAtt(",ID,QWORD,18446744073709551615\r\n,Name,STRING,new.png\r\n,Type,STRING,image/png");
  const added = ["18446744073709551615", "new.png", "image/png"];
  expect([attachments.GetAttInfo().at(-1), attachments.getUploadedRows()]).toEqual([added, [added]]);
});
