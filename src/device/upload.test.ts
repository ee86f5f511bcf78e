/*
 * Compares the multipart body that prepareUpload builds with the one that the platform's Response
 * makes of the same form. The form is far below the size limit for sending from memory, so the
 * body reaches the mocked CapacitorHttp as base64 text.
 */
import { CapacitorHttp } from "@capacitor/core";
import { expect, test, vi } from "vitest";
import { prepareUpload } from "./upload.ts";

vi.mock("./native.ts", async (original) => ({
  ...(await original<object>()),
  toBase64: async (content: Blob) => Buffer.from(await content.arrayBuffer()).toString("base64"),
}));
vi.mock("@capacitor/core", async (original) => ({
  ...(await original<object>()),
  CapacitorHttp: { request: vi.fn() },
}));

test("a form is sent with the same bytes that a browser sends", async () => {
  const form = new FormData();
  form.append("text", "a");
  // The quote and the line break must be escaped in the header, but the line break and the zero
  // character in the content must stay as they are.
  form.append("file", new File(["<b>\r\n\u0000"], '计划 "1"\n.txt', { type: "text/plain" }));
  await (await prepareUpload(form))({ url: "/to" });
  const { data, headers } = vi.mocked(CapacitorHttp.request).mock.calls[0]![0];
  const expected = new Response(form);
  const boundaryOf = (type: string | null | undefined) => type!.split("boundary=")[1]!;
  const sent = Buffer.from(data, "base64").toString().replaceAll(boundaryOf(headers?.["Content-Type"]), "-");
  const theirs = (await expected.clone().text()).replaceAll(boundaryOf(expected.headers.get("Content-Type")), "-");
  expect(sent).toBe(theirs);
});
