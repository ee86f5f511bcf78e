/*
 * Tests uploads and downloads over HTTP against a practice server that all tests share. Cookies
 * for three accounts are fetched once at the start; uploads are sent as "employee", and the files
 * are then read back as one or all of the accounts. What a test stores stays there for the next
 * ones, so counts are compared with a value taken beforehand.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { CConfig } from "../src/core/config.ts";
import { createPracticeServer, type PracticeServer } from "./practice.ts";
import { RequestState, requestStoreOf } from "./requests.ts";

let server: PracticeServer;
const cookies: Record<string, string> = {};

beforeAll(async () => {
  server = await createPracticeServer({ webRoots: [] });
  // This order is also the order of the results of `readers`, which goes through the keys of
  // `cookies`.
  for (const account of ["employee", "manager", "hr"]) {
    const reply = await fetch(`${server.url}/practice/as/${account}`);
    // Keeps "name=value" and drops the attributes, which a request doesn't send back.
    cookies[account] = reply.headers.get("set-cookie")!.split(";")[0]!;
  }
  // take away the permission of "hr" to read all requests
  server.company.people.get(3)!.account!.rights = {};
});
afterAll(() => server.close());

/**
 * Takes the first match for person 1; the sample data must contain a request in the wanted state.
 */
const ownRequest = (nState: number) =>
  requestStoreOf(server.company).listRequests(server.company.people.get(1)!, { nExportFor: 0, nState })[0]!;

/**
 * `path` must already have a query, because further parameters are appended with "&". Without a
 * token, `storeUpload` doesn't remember the reply, so each call stores a new file.
 */
async function upload(path: string, type = "image/png", token = ""): Promise<{ status: number; answer: string }> {
  const body = new FormData();
  body.append("fileupload", new File(["content"], "a.b", { type }));
  const address = `${server.url}${path}&locale=en&result_format=ext`;
  const headers = { cookie: cookies.employee!, "X-Token": token };
  // No content type is set here: `fetch` derives it from the form, with the boundary that the
  // server needs to find the file.
  const reply = await fetch(address, { method: "POST", body, headers });
  return { status: reply.status, answer: await reply.text() };
}

/**
 * Works for successful uploads only: their JSON has the file's values as CSV in `result`.
 */
function idIn(response: string): string {
  const tree = new CConfig();
  tree.fillFromCsv(JSON.parse(response).result);
  return tree.ReadQWord("", "ID");
}

/**
 * `headers` comes last, so a caller can replace the cookie, for example with an empty one.
 */
const read = (id: string, account: string, headers = {}) =>
  fetch(`${server.url}/KVB/GEN/ATT/Retrive?att_id=${id}`, { headers: { cookie: cookies[account]!, ...headers } });
const readers = async (id: string) => {
  const replies = await Promise.all(Object.keys(cookies).map((account) => read(id, account)));
  return replies.map(({ ok }) => ok);
};

// Columns: the type uploaded, then the disposition, type and policy expected on download. The
// plain text loses its own charset and gets utf-8, because the bytes of "content" are valid UTF-8.
// The SVG picture keeps its type but is sent as an attachment.
it.each([
  ["image/png", "inline", "image/png", /^sandbox; default-src 'none'$/],
  ["text/plain;charset=ascii", "inline", "text/plain; charset=utf-8", /^sandbox/],
  ["audio/mpeg", "inline", "audio/mpeg", /^default-src 'none'; media-src 'self'$/],
  ["image/svg+xml", "attachment", "image/svg+xml", /^sandbox/],
  ["text/xsl", "attachment", "application/octet-stream", /^sandbox/],
  ["text/html", "attachment", "application/octet-stream", /^sandbox/],
  ["text/javascript", "attachment", "application/octet-stream", /^sandbox/],
])("a file of type %s is sent as %s", async (type, disposition, served, policy) => {
  const { answer } = await upload(`/KVB/GEN/WFE/ATT/AddTo?wf_id=${ownRequest(RequestState.preparing).id}`, type);
  const { headers } = await read(idIn(answer), "employee");
  expect(headers.get("content-disposition")).toMatch(new RegExp(`^${disposition};`));
  expect([headers.get("content-type"), headers.get("x-content-type-options")]).toEqual([served, "nosniff"]);
  expect(headers.get("content-security-policy")).toMatch(policy);
});

it("only users who may read a record can read its files", async () => {
  const draft = await upload(`/KVB/GEN/WFE/ATT/AddTo?wf_id=${ownRequest(RequestState.preparing).id}`);
  expect(await readers(idIn(draft.answer))).toEqual([true, false, false]);

  const request = ownRequest(RequestState.submitted);
  const pending = idIn((await upload(`/KVB/GEN/WFE/DIZ/AddPendAtt?wf_id=${request.id}`)).answer);
  // Before the post, the uploaded file is readable by "employee" alone. The post opens it to
  // "manager"; "hr" stays excluded, as its rights were emptied at the start.
  expect(await readers(pending)).toEqual([true, false, false]);
  request.thread.addPost(request.applicant, { content: "look" });
  expect(await readers(pending)).toEqual([true, true, false]);

  const portrait = idIn((await upload("/KVB/LCore/User/ResetPortrait?uid=1")).answer);
  expect(await readers(portrait)).toEqual([true, true, true]);
  // Without a cookie the answer is 401, even for a portrait that all three accounts can read.
  expect((await fetch(`${server.url}/KVB/GEN/ATT/Retrive?att_id=${portrait}`)).status).toBe(401);
});

it("a cached file is revalidated, which needs a session", async () => {
  const { answer } = await upload("/KVB/LCore/User/ResetPortrait?uid=1");
  const { headers } = await read(idIn(answer), "hr");
  expect(headers.get("cache-control")).toBe("private, no-cache");
  const known = { "If-None-Match": headers.get("etag")! };
  expect((await read(idIn(answer), "hr", known)).status).toBe(304);
  // The same ETag without a session: knowing it must not be enough for a 304.
  expect((await read(idIn(answer), "hr", { ...known, cookie: "" })).status).toBe(401);
});

it("uploads with the same token store one file", async () => {
  const request = ownRequest(RequestState.preparing);
  const path = `/KVB/GEN/WFE/ATT/AddTo?wf_id=${request.id}`;
  // Earlier tests have added files to this draft, so only the increase is checked.
  const before = request.files.length;
  // The uploads run one after another, so the second finds the stored reply to "t1" and returns
  // the same id. Three uploads thus give two ids.
  const answers = [await upload(path, "a/b", "t1"), await upload(path, "a/b", "t1"), await upload(path, "a/b", "t2")];
  expect(new Set(answers.map(({ answer }) => idIn(answer))).size).toBe(2);
  expect(request.files.length).toBe(before + 2);
});

it("a refused upload has the error id in its body", async () => {
  const path = `/KVB/GEN/WFE/ATT/AddTo?wf_id=${ownRequest(RequestState.submitted).id}`;
  const refused = { success: false, helpid: "err.wfe.already_submitted" };
  // The body is compared as text, so the order of its keys matters too.
  expect(await upload(path)).toEqual({ status: 409, answer: JSON.stringify(refused) });
  // The fault's path is only the beginning of the upload's path. Its error id must replace the one
  // that the same upload got just before.
  server.faults.add({ path: "/KVB/GEN/WFE/ATT", status: 600, errorId: "err.websvo.busy" });
  expect(JSON.parse((await upload(path)).answer).helpid).toBe("err.websvo.busy");
});
