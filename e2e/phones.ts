/** Sets up a browser test: a practice server, and a browser for each user. */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach } from "vitest";
import type { PracticeServer } from "../server/practice.ts";
import { closeBrowser, closePhone, openPhone, type Phone, type PhoneOptions, startServer } from "./harness.ts";

export interface Phones {
  readonly server: PracticeServer;
  openPhone(options?: PhoneOptions): Promise<Phone>;
  /** Opens the main list with a running session. */
  open(account: string): Promise<Page>;
  /** Errors and warnings in the consoles of all open pages. */
  complaints(): string[];
}

/** Starts the server for all tests of a file, and closes the pages after each test. Call it once, outside the tests. */
export function withPhones(start: () => Promise<PracticeServer> = startServer): Phones {
  let server: PracticeServer | undefined;
  let phones: Phone[] = [];
  beforeAll(async () => {
    server = await start();
  });
  beforeEach(() => server!.faults.clear());
  afterEach(async () => {
    await Promise.all(phones.map(closePhone));
    phones = [];
  });
  afterAll(async () => {
    await closeBrowser();
    await server?.close();
  });
  const openOne = async (options?: PhoneOptions) => {
    const phone = await openPhone(server!, options);
    phones.push(phone);
    return phone;
  };
  return {
    get server() {
      return server!;
    },
    openPhone: openOne,
    async open(account) {
      const { page } = await openOne({ account });
      await page.waitForSelector("#idListRequestAndApproval");
      return page;
    },
    complaints: () => phones.flatMap(({ complaints }) => complaints),
  };
}
