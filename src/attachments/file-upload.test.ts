import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { type Box, screens } from "../app/screens.ts";
import { networkErrorReply, type Reply, type Request, setTransport, timeoutReply } from "../net/transport.ts";
import { FileUpload, type SendFile, uploadUrl } from "./file-upload.ts";
import { GetMimetypeByFileName } from "./mime-types.ts";

const stored = '{"success":true,"result":",ID,QWORD,7"}';
const reply = (text: string, status = 200): Reply => ({ status, text, header: () => null });

let requests: Request[] = [];
let boxes: Box[] = [];
let answers: Reply[] = [];
beforeEach(() => {
  [requests, boxes, answers] = [[], [], []];
  vi.spyOn(screens, "showBox").mockImplementation((box) => {
    boxes.push(box);
    box.done?.("ok");
  });
  setTransport(async (request) => {
    requests.push(request);
    return answers.shift() ?? networkErrorReply;
  });
});
afterEach(() => {
  setTransport(null);
  vi.restoreAllMocks();
});

const address = () => "/to";
const photo = () => new File(["x"], "a.JPG");
const unreadable = () =>
  Object.assign(new File(["x"], "a.jpg", { type: "image/jpeg" }), {
    slice: () => ({ arrayBuffer: () => Promise.reject(new Error("gone")) }),
  });

it("a second try goes to the address of the first one", async () => {
  let again: SendFile = async () => null;
  let to = "ann";
  const upload = new FileUpload({
    address: () => uploadUrl(`/to?id=${to}`),
    failed: (_, send) => {
      again = send;
    },
  });
  await upload.upload(photo());
  to = "bob";
  answers = [reply(stored)];
  expect((await again())?.result).toBe(",ID,QWORD,7");
  expect(requests.map(({ url }) => url.slice(0, 10))).toEqual(["/to?id=ann", "/to?id=ann"]);
  const { type, name } = (requests[1]!.body as FormData).get("fileupload") as File;
  expect([type, name]).toEqual(["image/jpeg", "a.JPG"]);
  // the server may have the file already: it knows it by its token
  await upload.upload(photo());
  const [first, second, other] = requests.map(({ headers }) => headers?.["X-Token"]);
  expect([first === second, first === other]).toEqual([true, false]);
});

describe("an upload ends, and says why it failed as text", () => {
  it.each<[string, Reply | null, string[]]>([
    ["a page around the answer", reply(`<html><body><pre>${stored}</pre></body></html>`), []],
    ["the status does not matter", reply(stored, 500), []],
    ["a reason", reply('{"success":false,"helpid":"err.x<b>"}'), ["<br/>err.x&lt;b&gt;"]],
    ["a text of a proxy", reply("busy <img src=x onerror=alert(1)>", 502), ["busy &lt;img src=x onerror=alert(1)&gt;"]],
    ["a page of a proxy", reply("<html>502 Bad Gateway</html>", 502), ["err.network.foreign"]],
    ["a page of a hotel", reply("<html>Welcome</html>"), ["err.network.foreign"]],
    ["no text at all", reply("", 500), ["err.network"]],
    ["too large for a proxy", reply("<html>413</html>", 413), ["err.websvo.too_large"]],
    ["no connection", networkErrorReply, ["Failed to load resource: net::ERR_CONNECTION_REFUSED"]],
    ["no answer", timeoutReply, ["err.network.no_answer"]],
    ["a file that has gone", null, ["Error: gone"]],
  ])("%s", async (_, answer, shown) => {
    if (answer) answers = [answer];
    const ended: string[] = [];
    const upload = new FileUpload({
      address,
      sent: () => ended.push("good"),
      failed: () => ended.push("bad"),
    });
    await upload.upload(answer ? photo() : unreadable());
    await upload.settled();
    expect(boxes.map(({ markup }) => markup)).toEqual(shown);
    expect([ended, upload.state.sending]).toEqual([[answer?.text.includes("true") ? "good" : "bad"], 0]);
  });
});

it("a session that is over leads to the login, without a box", async () => {
  const ended = vi.spyOn(screens, "sessionEnded").mockImplementation(() => {});
  answers = [reply('{"success":false,"helpid":"err.websvo.invalid_session"}', 401)];
  void new FileUpload({ address }).upload(photo());
  await vi.waitFor(() => expect(ended).toHaveBeenCalledOnce());
  expect(boxes).toEqual([]);
});

it("nothing is sent until the owner has said where to, and nothing to nowhere", async () => {
  let place: (url: string | null) => void = () => {};
  const upload = new FileUpload({ address: () => new Promise((resolve) => (place = resolve)) });
  for (const url of [null, uploadUrl("/a")]) {
    const sent = upload.upload(photo());
    expect([requests.length, upload.state.sending]).toEqual([0, 1]);
    place(url);
    await sent;
  }
  expect(requests.map(({ url }) => url)).toEqual([
    expect.stringMatching(/^\/a\?cp=[\d.]+&locale=[^&]*&result_format=ext$/),
  ]);
});

it("who waits hears of what fails meanwhile, not of what has failed and been told before", async () => {
  const ways: ((answer: Reply) => void)[] = [];
  setTransport(() => new Promise((resolve) => ways.push(resolve)));
  const upload = new FileUpload({ address });
  const first = upload.upload(photo());
  const second = upload.upload(photo());
  const both = upload.settled();
  await vi.waitFor(() => expect(ways).toHaveLength(2));
  ways[0]!(reply("", 500));
  await first;
  const rest = upload.settled();
  ways[1]!(reply(stored));
  await second;
  expect([await both, await rest]).toEqual([false, true]);
});

it("files get their type by the last part of their name", () => {
  const names = ["a.JPG", "a.pdf.mp4", "a.ogg", "a", "a.", "a.constructor", "", undefined];
  expect(names.map(GetMimetypeByFileName)).toEqual([
    "image/jpeg",
    "video/mpeg",
    "audio/x-ogg-vorbis",
    ...Array(5).fill("application/octet-stream"),
  ]);
});
