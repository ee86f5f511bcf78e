/*
 * Runs `FileUpload` against a replaced transport and message box. Each request is recorded and
 * answered with the next entry of `replies`, and each box is recorded and confirmed at once. A
 * test thus queues its replies, uploads a file, and then compares requests, boxes and callbacks.
 * Some tests install their own transport or address function to hold a step back and look at the
 * state in between. The last test checks only how a file name leads to a MIME type.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { type BoxContent, pageUi } from "../app/page-ui.ts";
import { networkErrorReply, type Reply, type ServerRequest, setTransport, timeoutReply } from "../net/transport.ts";
import { FileUpload, type SendFile, uploadUrl } from "./file-upload.ts";
import { GetMimetypeByFileName } from "./mime-types.ts";

const stored = '{"success":true,"result":",ID,QWORD,7"}';
const reply = (text: string, status = 200): Reply => ({ status, text, header: () => null });

let requests: ServerRequest[] = [];
let boxes: BoxContent[] = [];
let replies: Reply[] = [];
beforeEach(() => {
  [requests, boxes, replies] = [[], [], []];
  vi.spyOn(pageUi, "showBox").mockImplementation((box) => {
    boxes.push(box);
    // Closes the box immediately, so that an upload that waits for the user's answer can go on.
    box.done?.("ok");
  });
  setTransport(async (request) => {
    requests.push(request);
    // With no reply queued, a request fails as if there were no connection. The first test relies
    // on this for its first try.
    return replies.shift() ?? networkErrorReply;
  });
});
afterEach(() => {
  // The transport is shared module state, so it must not outlast the test.
  setTransport(null);
  vi.restoreAllMocks();
});

const address = () => "/to";
/**
 * The file has no type of its own, so the `image/jpeg` expected below must come from the
 * extension, whose case doesn't matter.
 */
const photo = () => new File(["x"], "a.JPG");
const unreadable = () =>
  Object.assign(new File(["x"], "a.jpg", { type: "image/jpeg" }), {
    // Reading any part of the file is rejected, as when it was deleted after the user had chosen
    // it.
    slice: () => ({ arrayBuffer: () => Promise.reject(new Error("gone")) }),
  });

it("a retry uses the address and the token of the first try", async () => {
  let retry: SendFile = async () => null;
  let to = "ann";
  const upload = new FileUpload({
    address: () => uploadUrl(`/to?id=${to}`),
    failed: (_, send) => {
      retry = send;
    },
  });
  await upload.upload(photo());
  // If the retry asked for the address again, the file would now go to "bob" instead of "ann".
  to = "bob";
  replies = [reply(stored)];
  expect((await retry())?.result).toBe(",ID,QWORD,7");
  expect(requests.map(({ url }) => url.slice(0, 10))).toEqual(["/to?id=ann", "/to?id=ann"]);
  const { type, name } = (requests[1]!.body as FormData).get("fileupload") as File;
  expect([type, name]).toEqual(["image/jpeg", "a.JPG"]);
  // A new upload of an equal file must get a token of its own; only a retry repeats the old one.
  await upload.upload(photo());
  const [first, second, other] = requests.map(({ headers }) => headers?.["X-Token"]);
  expect([first === second, first === other]).toEqual([true, false]);
});

describe("an upload shows why it has failed", () => {
  // Columns: case, reply, and the markup of the boxes shown. The body decides before the status
  // does: a stored result with status 500 is a success, whereas a foreign page with status 200 is
  // a failure. Text from outside must appear escaped. A null reply stands for a file that can't be
  // read.
  it.each<[string, Reply | null, string[]]>([
    ["response wrapped in HTML", reply(`<html><body><pre>${stored}</pre></body></html>`), []],
    ["success in spite of the status", reply(stored, 500), []],
    ["error id of the server", reply('{"success":false,"helpid":"err.x<b>"}'), ["<br/>err.x&lt;b&gt;"]],
    ["text of a proxy", reply("busy <img src=x onerror=alert(1)>", 502), ["busy &lt;img src=x onerror=alert(1)&gt;"]],
    ["HTML of a proxy", reply("<html>502 Bad Gateway</html>", 502), ["err.network.down"]],
    ["captive portal", reply("<html>Welcome</html>"), ["err.network.foreign"]],
    ["empty response", reply("", 500), ["err.network"]],
    ["too large for a proxy", reply("<html>413</html>", 413), ["err.websvo.too_large"]],
    ["no connection", networkErrorReply, ["Failed to load resource: net::ERR_CONNECTION_REFUSED"]],
    ["timeout", timeoutReply, ["err.network.no_answer"]],
    ["deleted file", null, ["Error: gone"]],
  ])("%s", async (_, reply, shown) => {
    if (reply) replies = [reply];
    const ended: string[] = [];
    const upload = new FileUpload({
      address,
      sent: () => ended.push("good"),
      failed: () => ended.push("bad"),
    });
    await upload.upload(reply ? photo() : unreadable());
    await upload.waitForUploads();
    expect(boxes.map(({ markup }) => markup)).toEqual(shown);
    // Exactly one of the two callbacks must have run, once. Only the replies that contain
    // `"success":true` count as good, and `sending` must be back at 0 in either case.
    expect([ended, upload.state.sending]).toEqual([[reply?.text.includes("true") ? "good" : "bad"], 0]);
  });
});

it("an expired session leads to the login page, without an error box", async () => {
  const ended = vi.spyOn(pageUi, "handleSessionEnd").mockImplementation(() => {});
  replies = [reply('{"success":false,"helpid":"err.websvo.invalid_session"}', 401)];
  void new FileUpload({ address }).upload(photo());
  await vi.waitFor(() => expect(ended).toHaveBeenCalledOnce());
  expect(boxes).toEqual([]);
});

it("an upload waits for its address, and null cancels it", async () => {
  let resolveAddress: (url: string | null) => void = () => {};
  const upload = new FileUpload({ address: () => new Promise((resolve) => (resolveAddress = resolve)) });
  // In both rounds nothing may be sent before the address is known, though the upload already
  // counts as sending. That the second round starts with 0 requests and 1 upload also proves that
  // null has ended the first one completely.
  for (const url of [null, uploadUrl("/a")]) {
    const sent = upload.upload(photo());
    expect([requests.length, upload.state.sending]).toEqual([0, 1]);
    resolveAddress(url);
    await sent;
  }
  expect(requests.map(({ url }) => url)).toEqual([
    expect.stringMatching(/^\/a\?cp=[\d.]+&locale=[^&]*&result_format=ext$/),
  ]);
});

it("waitForUploads reports only failures since its call", async () => {
  const respond: ((reply: Reply) => void)[] = [];
  // Holds each request until the test answers it through `respond`, so that the order of the
  // replies is under control.
  setTransport(() => new Promise((resolve) => respond.push(resolve)));
  const upload = new FileUpload({ address });
  const first = upload.upload(photo());
  const second = upload.upload(photo());
  const both = upload.waitForUploads();
  // Both requests must have reached the transport, because `respond[1]` doesn't exist before.
  await vi.waitFor(() => expect(respond).toHaveLength(2));
  respond[0]!(reply("", 500));
  await first;
  const rest = upload.waitForUploads();
  respond[1]!(reply(stored));
  await second;
  // `both` began before the first upload failed and must report it. `rest` began afterwards and
  // sees only the second one, which succeeds.
  expect([await both, await rest]).toEqual([false, true]);
});

it("a file's type depends on the last extension of its name", () => {
  // "a.pdf.mp4" counts as a video, by its last extension. "a.constructor" makes sure that the
  // lookup doesn't find properties that every object inherits. It and the four names without an
  // extension get the general type.
  const names = ["a.JPG", "a.pdf.mp4", "a.ogg", "a", "a.", "a.constructor", "", undefined];
  expect(names.map(GetMimetypeByFileName)).toEqual([
    "image/jpeg",
    "video/mpeg",
    "audio/x-ogg-vorbis",
    ...Array(5).fill("application/octet-stream"),
  ]);
});
