/** What changes around a page that stays open: the settings of its user, and the time of the place where they are. */
import { expect, it } from "vitest";
import { names, openWith, write } from "./conversations.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();
const patient = { timeout: 15_000 };

it("a new language leaves the settings that were chosen at the desk meanwhile", async () => {
  const page = await phones.open("employee");
  const { std } = phones.server.company.people.get(1)!.account!;
  // Changes the settings on the server behind the back of the open page, which still knows the old
  // ones. If the page sent all its settings with the new language, it would overwrite the 47.
  phones.server.company.people.get(1)!.account!.std = { ...std, nPageSize: 47 };
  await page.click(".icon-gear");
  // The choice of a language reloads the page, so the wait for that starts together with the
  // click.
  await Promise.all([page.waitForEvent("load", patient), page.click("text=简体中文")]);
  expect(phones.server.company.people.get(1)!.account!.std).toMatchObject({ nPageSize: 47, stLocale: "chs" });
});

it("after a flight all times are those of the new place, and what was open and begun is there", async () => {
  const page = await phones.open("manager");
  await openWith(page, names.employee);
  await write(page, "landed");
  const times = page.locator(".message.own .message-time");
  const before = await times.last().innerText();
  // This text is typed but not sent, so the page itself has to carry it over the reload.
  await page.locator(".message-field").pressSequentially("See you at");
  const browser = await page.context().newCDPSession(page);
  await browser.send("Emulation.setTimezoneOverride", { timezoneId: "Asia/Kathmandu" });
  // Nobody taps anything here: the page notices the new time zone and reloads by itself.
  await page.waitForEvent("load", patient);
  await expect.poll(() => page.locator(".message-field").innerText(), patient).toBe("See you at");
  expect(await times.last().innerText()).not.toBe(before);
});
