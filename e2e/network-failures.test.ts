/** After each kind of network or server failure an error shows, no input is lost, and the next attempt succeeds. */
import { expect, it } from "vitest";
import type { SimulatedFault } from "../server/faults.ts";
import { messageStoreOf } from "../server/routes/messages.ts";
import { names, openWith, write } from "./conversations.ts";
import {
  failures,
  foreignHtmlText,
  networkErrorText,
  serverDownText,
  slowFailure,
  tapUntilTimeout,
  testWithFailures,
} from "./network-failures.ts";
import { withPhones } from "./phones.ts";
import { typedText } from "./request-actions.ts";
import { begin, field } from "./request-forms.ts";

const phones = withPhones();

testWithFailures(phones, ["refresh a list", "open a request"]);

it("a message that couldn't be sent stays in its conversation, and Retry sends it once", async () => {
  const page = await phones.open("employee");
  await openWith(page, names.manager);
  // The slow failure is left out to save time, since it runs through several retries.
  for (const [name, fault, outcome] of failures.filter(([name]) => name !== slowFailure)) {
    // The name of the failure makes each text unique, so the message can be found on the page and
    // in the server's store.
    const text = `${name} ${typedText}`;
    const path = "/KVB/GEN/IM/SendTxt";
    phones.server.faults.add({ path, ...fault });
    // Without an answer the client reports an error only after its timeout, so the page's clock
    // has to be moved forward.
    if (fault.staysUnanswered) await tapUntilTimeout(page, path, () => write(page, text));
    else await write(page, text);
    if (outcome === "error") {
      const failed = page.locator(".message.failed", { hasText: text });
      // The user must see a readable reason and not a bare code such as "err.network".
      expect(await failed.innerText()).not.toMatch(/\berr\./);
      // Some faults apply up to 20 times and would also hit the retry.
      phones.server.faults.clear();
      await failed.locator(".message-retry").click();
    } else if (outcome === "login") {
      // After the detour through the login page the text is back in the field and not marked as
      // failed, so it is sent with the normal button.
      await expect.poll(() => page.locator(".message-field").innerText()).toBe(text);
      await page.click(".talk-send");
    }
    await page.waitForSelector(`.message.own:not(.failed) >> text=${text}`);
    // Counts in the server's own store. After a lost response the message is already there, so
    // Retry must not add a second one.
    const arrived = messageStoreOf(phones.server.company)
      .listMessages(1, "2")
      .filter(({ stBody }) => stBody === text);
    // The name is compared along with the number so that a failed check tells which failure it
    // was.
    expect([name, arrived.length]).toEqual([name, 1]);
  }
});

it.each<[string, SimulatedFault, RegExp]>([
  ["a busy server", { status: 600 }, /The server is busy/],
  ["an error without a reason", { status: 500 }, /operation\s*-/],
  ["an error with a reason", { status: 500, errorId: "err.websvo.auth_cd" }, /wait 5 minutes/],
  ["a lost request", { closesConnection: true, times: 20 }, networkErrorText],
  ["a captive portal's page", { status: 200, body: "<html>Wi-Fi login</html>" }, foreignHtmlText],
  ["a proxy's error page", { status: 502, body: "<html>502 Bad Gateway</html>" }, serverDownText],
  ["no response", { staysUnanswered: true }, networkErrorText],
])("a failed login keeps name and password: %s", async (_, fault, text) => {
  const { page } = await phones.openPhone();
  await page.fill("#idLoginUserName", "employee");
  await page.fill("#idLoginPs", "practice");
  const path = "/KVB/Auth/LoginAnswer";
  phones.server.faults.add({ path, ...fault });
  const logIn = () => page.click("#idLoginBtn");
  if (fault.staysUnanswered) await tapUntilTimeout(page, path, logIn);
  else await logIn();
  await page.locator(".message-box", { hasText: text }).locator("button.main").click();
  phones.server.faults.clear();
  // Neither field is filled in again, so this login succeeds only if both inputs were kept.
  await logIn();
  await page.waitForSelector("#idMainNavUL");
});

it("the login page shows after a while that it is waiting for the server", async () => {
  // Starts at a plain JSON file of the same server, so that the fault is in place before the login
  // page sends its first request.
  const { page } = await phones.openPhone({ path: "/mobile/settings.json" });
  let respond = () => {};
  const responseBlocker = new Promise<void>((resolve) => {
    respond = resolve;
  });
  // Holds back up to 20 requests below this path until `respond` is called.
  phones.server.faults.add({ path: "/KVB/CLI/", responseBlocker, times: 20 });
  await page.goto(`${phones.server.url}/mobile/login.html`);
  const sign = page.getByRole("progressbar");
  await sign.waitFor();
  respond();
  await page.waitForSelector("#idLoginUserName");
  // The sign must also go away once the form is there.
  expect(await sign.count()).toBe(0);
});

it("a view that loads with the first tap reports a network error, and the next tap opens it", async () => {
  const page = await phones.open("employee");
  // Matches the scripts of the two views, which are requested only when a tap needs them.
  const scripts = /\/assets\/(settings|DateSheet)-/;
  const failAndRetry = async (tap: () => Promise<void>, openedView: string) => {
    await page.route(scripts, (route) => route.abort());
    await tap();
    await page.locator(".message-box", { hasText: networkErrorText }).locator("button.main").click();
    // The same tap follows without a reload, so the client must request the script again and not
    // keep the failed attempt.
    await page.unroute(scripts);
    await tap();
    await page.waitForSelector(openedView);
  };
  await failAndRetry(() => page.click("[aria-label='System Settings']"), "text=Change Language");
  await page.goBack();
  await begin(page, "请假");
  // The date sheet is the second view of this kind, opened from within a request form.
  await failAndRetry(() => page.click(field("Leave Info_Begin Day")), ".van-picker");
});

it("a proxy's error page during the start is reported without its text, and the start can be retried", async () => {
  // The JSON file again serves as a starting point, so that the fault is set before the main page
  // loads.
  const { page } = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
  phones.server.faults.add({ path: "/KVB/LCore/Self/Get", status: 502, body: "<html>502 Bad Gateway</html>" });
  await page.goto(`${phones.server.url}/mobile/main.html`);
  // The proxy's own words must not reach the user, only the client's explanation.
  expect(await page.locator(".message-box", { hasText: serverDownText }).innerText()).not.toContain("Bad Gateway");
  await page.click('button:has-text("Try again")');
  await page.waitForSelector("#idMainNavUL");
});
