import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, expect, it, vi } from "vitest";
import { fetchClientFile, timeouts } from "./network.ts";

const usual = timeouts.short;
afterEach(() => {
  timeouts.short = usual;
  vi.restoreAllMocks();
});

async function readFrom(answer: RequestListener) {
  const server = createServer(answer);
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { text } = await fetchClientFile(`http://127.0.0.1:${(server.address() as AddressInfo).port}/file`);
  server.closeAllConnections();
  server.close();
  return text;
}

it("a file whose connection dies half way is soon asked for again", async () => {
  timeouts.short = [100, 1000];
  let asked = 0;
  const text = await readFrom((_, response) => {
    asked += 1;
    response.write("half ");
    if (asked > 1) response.end("and half");
  });
  expect([text, asked]).toEqual(["half and half", 2]);
});

it("a server that was slow with the page itself gets the time that it needs", async () => {
  timeouts.short = [100, 1000];
  const page = { requestStart: 10, responseStart: 160 } as PerformanceNavigationTiming;
  vi.spyOn(performance, "getEntriesByType").mockReturnValue([page]);
  let asked = 0;
  const text = await readFrom((_, response) => {
    asked += 1;
    setTimeout(() => response.end("slow"), 250);
  });
  expect([text, asked]).toEqual(["slow", 1]);
});
