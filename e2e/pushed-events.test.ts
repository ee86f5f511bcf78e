/** The page keeps receiving pushed events after the connection or the server has failed. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { createPracticeServer, type PracticeServer } from "../server/practice.ts";
import { skipPush, todoStoreOf } from "../server/todos.ts";
import { closeBrowser, openPhone, startServer } from "./harness.ts";

const longPoll = "/KVB/LCore/Wait";
const employee = 1;
const todo = { ownerId: employee, type: 66307, targetId: employee, content: {} };
const badge = (page: Page) => page.locator("#idMainNavLoginUserTodoCount");
/**
 * An empty badge counts as 0, but "20+" would become NaN, so the tests must keep the number small.
 */
const countOf = async (page: Page): Promise<number> => Number(await badge(page).textContent());
/** Removes all to-dos, because the badge shows large numbers as "20+". */
const removeTodos = ({ company }: PracticeServer) => todoStoreOf(company).remove(() => true, skipPush);

/**
 * Gives each test its own server, because the tests break the connection or the server itself. The
 * cleanup also runs when `run` fails.
 */
async function withServer(run: (server: PracticeServer) => Promise<void>): Promise<void> {
  const server = await startServer();
  removeTodos(server);
  await run(server).finally(async () => {
    await closeBrowser();
    await server.close();
  });
}

it("a long poll on a dead connection times out, and the next one receives the events", () =>
  withServer(async (server) => {
    // Opens a plain data file first, so that the fake clock is installed before the scripts of the
    // main page set their timers.
    const { page } = await openPhone(server, { account: "employee", path: "/mobile/settings.json" });
    await page.clock.install();
    server.faults.add({ path: longPoll, staysUnanswered: true });
    const isPolling = page.waitForRequest((request) => request.url().includes(longPoll));
    await page.goto(`${server.url}/mobile/main.html`);
    await isPolling;
    todoStoreOf(server.company).add(todo, (...event) => server.events.push(...event));
    await page.waitForTimeout(500);
    expect(await countOf(page)).toBe(0);
    // Fires the page's timers for 70 seconds without waiting that long, which takes the dead long
    // poll past its time limit.
    await page.clock.runFor(70_000);
    await expect.poll(() => countOf(page)).toBe(1);
  }));

it("after a restart of the server, whose event numbers start again, the lists refresh", () =>
  withServer(async (server) => {
    const { page, context } = await openPhone(server, { account: "employee" });
    // Raises the event number that the page remembers above the numbers of the restarted server.
    for (let count = 0; count < 9; count += 1) server.events.push(employee, "Test", "");
    await page.waitForSelector("#idListRequestAndApproval");
    await expect.poll(() => server.events.hasListeners).toBe(true);
    await server.close();
    // Uses the same port, because the open page keeps calling its old address.
    const restarted = await createPracticeServer({ port: Number(new URL(server.url).port), webRoots: ["dist"] });
    const session = (await context.cookies()).find(({ name }) => name === "QXFE_SID")!.value;
    // Opens the session under its old id, so the page's cookie stays valid and no new login hides
    // the effect.
    restarted.sessions.openSession(restarted.company.people.get(employee)!, false, session);
    removeTodos(restarted);
    // pushes no event, so that only a refresh can show the to-do
    todoStoreOf(restarted.company).add(todo, skipPush);
    await expect.poll(() => countOf(page)).toBe(1);
    await page.close();
    // `withServer` knows only the first server, so this one has to be closed here.
    await restarted.close();
  }));
