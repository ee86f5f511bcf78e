// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { pageUi } from "../../app/page-ui.ts";
import { type Phone, setPhone } from "../../app/phone.ts";
import { networkErrorReply, type ServerRequest, setTransport } from "../../net/transport.ts";
import { RequestQueue } from "./task-queue.ts";
import { CFileUpload, type FailedUpload } from "./uploads.ts";

let requests: ServerRequest[] = [];
beforeEach(() => {
  requests = [];
  document.body.innerHTML = '<div id="pick"></div>';
  setTransport(async (request) => {
    requests.push(request);
    return { status: 200, text: '{"success":true,"result":""}', header: () => null };
  });
});
afterEach(() => {
  setPhone(null);
  setTransport(null);
  vi.restoreAllMocks();
});

const tap = (element: Element | null | undefined) => element?.dispatchEvent(new MouseEvent("click", { bubbles: true }));
const choices = () => [...document.querySelectorAll(".choice-sheet button")];

it("the phone app asks for the file's source, and cancelling sends nothing", async () => {
  const photo = new File(["x"], "a.png", { type: "image/png" });
  const pickPhotoOrVideo = vi
    .fn()
    .mockResolvedValueOnce(null)
    .mockResolvedValueOnce(photo)
    .mockRejectedValueOnce("no leave");
  const showBox = vi.spyOn(pageUi, "showBox").mockImplementation(() => {});
  setPhone({ pickPhotoOrVideo } as unknown as Phone);
  new CFileUpload({ stDomId: "pick", stUrl: "/to", nCameraDirection: 1 });
  const choose = async (index: number) => {
    tap(document.getElementById("pick"));
    await vi.waitFor(() => expect(choices().length).toBe(3));
    tap(choices()[index]);
    await vi.waitFor(() => expect(choices().length).toBe(0));
  };
  await choose(2);
  await choose(1);
  await vi.waitFor(() => expect(pickPhotoOrVideo.mock.calls).toEqual([["camera", 1]]));
  await choose(0);
  await vi.waitFor(() => expect(requests.length).toBe(1));
  await choose(0);
  await vi.waitFor(() => expect(showBox).toHaveBeenCalledTimes(1));
  expect([pickPhotoOrVideo.mock.calls.length, requests.map(({ url }) => url)]).toEqual([3, ["/to"]]);
});

it("in a browser a third-party element opens the file choice, unless its callback returns false", async () => {
  const fnBeforeClickCb = vi.fn().mockReturnValueOnce(false).mockReturnValue(undefined);
  const outside = vi.fn();
  document.body.addEventListener("click", outside);
  new CFileUpload({ stDomId: "pick", stUrl: "/to", fnBeforeClickCb });
  const input = document.getElementById("pick_FileUpload") as HTMLInputElement;
  const opened = vi.fn();
  input.addEventListener("click", opened);
  const label = document.querySelector("label")!;
  label.click();
  expect(opened).not.toHaveBeenCalled();
  label.click();
  expect([opened.mock.calls.length, outside.mock.calls.length]).toEqual([1, 0]);
  const files = [new File(["x"], "a.txt")];
  Object.defineProperty(input, "files", { get: () => files });
  for (const _ of [1, 2]) input.dispatchEvent(new Event("change"));
  await vi.waitFor(() => expect(requests.length).toBe(2));
});

it("third-party code can request the upload's address first, and send a failed file there again", async () => {
  const failures: FailedUpload[] = [];
  vi.spyOn(pageUi, "showBox").mockImplementation(({ done }) => done?.("ok"));
  const upload = new CFileUpload({
    fnBeforeChangeCb(queue) {
      expect(queue).toBeInstanceOf(RequestQueue);
      queue.PrependTask(() => {
        upload.SetUrl(queue.IsAjaxOk() ? "/a?id=1" : "/nowhere");
        queue.GoNext();
      });
      queue.Ajax({ url: "/place" });
    },
    fnFailureCb: (failure) => failures.push(failure as FailedUpload),
  });
  setTransport(async (request) => {
    requests.push(request);
    const isFirstFile = request.url.startsWith("/a") && requests.length === 2;
    return isFirstFile ? networkErrorReply : { status: 200, text: '{"success":true,"result":"7"}', header: () => null };
  });
  await upload.upload(new File(["x"], "a.txt"));
  upload.SetUrl("/b");
  const fnUploadSuccess = vi.fn();
  await failures[0]!.fnUpload({ bIsReupload: true, fnUploadSuccess });
  expect(requests.map(({ url }) => url.slice(0, 7))).toEqual([expect.stringMatching("^/place"), "/a?id=1", "/a?id=1"]);
  expect(fnUploadSuccess).toHaveBeenCalledWith({ success: true, result: "7" });
});
