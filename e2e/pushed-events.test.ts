/** What happens elsewhere shows here by itself, also when the connection or the server has been away. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { createPracticeServer, type PracticeServer } from "../server/practice.ts";
import { noPush, todosOf } from "../server/todos.ts";
import { closeBrowser, openPhone, startServer } from "./harness.ts";

const wait = "/KVB/LCore/Wait";
const employee = 1;
const todo = { owner: employee, type: 66307, target: employee, content: {} };
const badge = (page: Page) => page.locator("#idMainNavLoginUserTodoCount");
const countOf = async (page: Page): Promise<number> => Number(await badge(page).textContent());
/** The badge shows no exact number of many. */
const nothingToDo = ({ company }: PracticeServer) => todosOf(company).remove(() => true, noPush);

async function withServer(run: (server: PracticeServer) => Promise<void>): Promise<void> {
  const server = await startServer();
  nothingToDo(server);
  await run(server).finally(async () => {
    await closeBrowser();
    await server.close();
  });
}

it("a connection that stays open and silent is given up, and the next one brings the news", () =>
  withServer(async (server) => {
    const { page } = await openPhone(server, { account: "employee", path: "/mobile/settings.json" });
    await page.clock.install();
    server.faults.add({ path: wait, never: true });
    const asked = page.waitForRequest((request) => request.url().includes(wait));
    await page.goto(`${server.url}/mobile/main.html`);
    await asked;
    todosOf(server.company).add(todo, (...event) => server.events.push(...event));
    await page.waitForTimeout(500);
    expect(await countOf(page)).toBe(0);
    await page.clock.runFor(70_000);
    await expect.poll(() => countOf(page)).toBe(1);
  }));

it("after a restart of the server, whose numbers begin again, the lists are read anew", () =>
  withServer(async (server) => {
    const { page, context } = await openPhone(server, { account: "employee" });
    for (let count = 0; count < 9; count += 1) server.events.push(employee, "Test", "");
    await page.waitForSelector("#idListRequestAndApproval");
    await expect.poll(() => server.events.hasListeners).toBe(true);
    await server.close();
    const again = await createPracticeServer({ port: Number(new URL(server.url).port), webRoots: ["dist"] });
    const session = (await context.cookies()).find(({ name }) => name === "QXFE_SID")!.value;
    again.sessions.open(again.company.people.get(employee)!, false, session);
    nothingToDo(again);
    // an event that nobody has waited for
    todosOf(again.company).add(todo, noPush);
    await expect.poll(() => countOf(page)).toBe(1);
    await page.close();
    await again.close();
  }));
