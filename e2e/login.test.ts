/*
 * Drives the login page against a test server and checks what the user sees when the login
 * succeeds, is refused or meets a failure. Each test opens its own phone and stores it in the
 * shared `phone`, which `typeLogin` reads, so the phone has to be opened first. Failures are
 * prepared as server faults or changed responses before the tap that runs into them. Most tests
 * end by waiting for an element of the main page, which shows that the session works there too.
 */
import { describe, expect, it } from "vitest";
import type { Phone } from "./harness.ts";
import { pressBack } from "./harness.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();
let phone: Phone;

async function typeLogin(password: string): Promise<void> {
  // The spaces and the capital letter are deliberate input: the login has to accept this as the
  // user "employee".
  await phone.page.fill("#idLoginUserName", "  Employee ");
  await phone.page.fill("#idLoginPs", password);
}

describe("logging in", () => {
  it("refuses a wrong password, accepts the right one, and remembers the user", async () => {
    // Starts on another page, so that going back after the login has a place to lead to.
    phone = await phones.openPhone({ path: "/about/en.htm" });
    const { page, context } = phone;
    await page.goto(phones.server.url);
    await typeLogin("wrong");
    await page.press("#idLoginPs", "Enter");
    await page.waitForSelector("text=Incorrect username or password");
    expect(await page.getAttribute("html", "lang")).toBe("en");
    await page.click("text=OK");
    // the name stays, and the password is selected, so that typing replaces it
    await page.waitForFunction(() => document.activeElement?.id === "idLoginPs");
    // Types into whatever has the focus. If the old password weren't selected, the field would now
    // hold both texts, and the login would fail.
    await page.keyboard.type("practice");
    await page.click("text=Remember me");
    await page.click("#idLoginBtn");
    await page.waitForSelector("#idMainNavUL");
    const [cookie] = await context.cookies();
    // The cookie's expiry is in seconds, so the current time is divided by 1000. It must lie more
    // than 7 × 86400 = 604800 seconds ahead; a cookie that ends with the browser session has -1
    // here and fails.
    expect(cookie!.expires).toBeGreaterThan(Date.now() / 1000 + 7 * 86400);
    // back leads to where the user came from, not to the form
    await pressBack(page);
    await page.waitForURL("**/about/en.htm", { waitUntil: "commit" });
    // A new page in the same context shares the cookies but not the session storage, so the
    // remembered login must rest on what outlasts a page.
    const nextDay = await context.newPage();
    await nextDay.goto(phones.server.url);
    await nextDay.waitForSelector("#idMainNavUL");
    expect(nextDay.url()).toContain("/mobile/main.html");
  });

  it("works while the server still sends the policy of the build before, which refuses the pages' inline scripts", async () => {
    phone = await phones.openPhone({ path: "/mobile/settings.json" });
    const { page } = phone;
    await page.route("**/*.html", async (route) => {
      const response = await route.fetch();
      // Without 'unsafe-inline', a hash or a nonce, this policy makes the browser refuse inline
      // scripts. Status and body stay those of the real response.
      const headers = { ...response.headers(), "content-security-policy": "script-src 'self' 'wasm-unsafe-eval'" };
      await route.fulfill({ response, headers });
    });
    await page.goto(phones.server.url);
    await typeLogin("practice");
    await page.click("#idLoginBtn");
    // the row of a module
    await page.waitForSelector("#idListAmItem");
  });

  it.each(["/KVB/LCore/Self/Get", "/KVB/GEN/WFE/RetriveList"])(
    "shows the form again if the server accepts the new session, but refuses it for %s",
    async (path) => {
      phone = await phones.openPhone();
      const { page } = phone;
      await typeLogin("practice");
      // The fault outlasts any few retries, so the client has to give up and show the form.
      phones.server.faults.add({ path, status: 401, times: 100 });
      await page.click("#idLoginBtn");
      await page.waitForSelector("#idSessionEnded");
      // Removes what is left of the 100 refusals. The reload then succeeds without a new login,
      // which shows that the session itself was valid.
      phones.server.faults.clear();
      await page.reload();
      await page.waitForSelector("#idMainNavUL");
    },
  );

  it("retries if the server is busy, and starts one login for a double tap", async () => {
    phone = await phones.openPhone();
    await typeLogin("practice");
    phones.server.faults.add({ path: "/KVB/Auth/LoginBegin", status: 600, times: 1 });
    let logins = 0;
    phone.page.on("request", (request) => {
      if (request.url().includes("LoginBegin")) logins += 1;
    });
    await phone.page.locator("#idLoginBtn").dblclick();
    await phone.page.waitForSelector("#idMainNavUL");
    // The first request gets status 600 and the retry succeeds, which makes two. A second login
    // started by the double tap would add at least one more.
    expect(logins).toBe(2);
  });

  it("accepts the right password even if the response is lost and the browser repeats the request", async () => {
    phone = await phones.openPhone();
    await typeLogin("practice");
    // The server processes the answer before the connection closes, so the repeated request meets
    // a login that has already been completed.
    phones.server.faults.add({ path: "/KVB/Auth/LoginAnswer", closesConnection: true, isExecutedFirst: true });
    await phone.page.click("#idLoginBtn");
    await phone.page.waitForSelector("#idMainNavUL");
  });

  it("keeps the typed password if the server is too busy to check it", async () => {
    phone = await phones.openPhone();
    const { page } = phone;
    await typeLogin("practice");
    phones.server.faults.add({ path: "/KVB/Auth/LoginAnswer", status: 600 });
    await page.click("#idLoginBtn");
    await page.waitForSelector("text=The server is busy");
    await page.click("text=OK");
    // The password isn't typed again, so this tap succeeds only if the field has kept it.
    await page.click("#idLoginBtn");
    await page.waitForSelector("#idMainNavUL");
  });

  it("shows errors of the server as text, not as HTML", async () => {
    phone = await phones.openPhone();
    const hostile = '<img src=x onerror="document.title=1">';
    await typeLogin("practice");
    phones.server.faults.add({
      path: "/KVB/Auth/LoginBegin",
      status: 500,
      errorId: hostile,
      body: `a<br/>${hostile}<br/>`,
    });
    await phone.page.click("#idLoginBtn");
    await phone.page.waitForSelector(".message-box");
    // The tag must be readable as literal text, and no image element may exist. Together these
    // show that the message wasn't parsed as HTML.
    expect(await phone.page.locator(".message-box").innerText()).toContain(hostile);
    expect(await phone.page.locator(".message-box img").count()).toBe(0);
  });

  it("focuses an empty field, and is in Chinese for a Chinese browser", async () => {
    phone = await phones.openPhone({ locale: "zh-CN" });
    const { page } = phone;
    // Both fields are empty, so the tap must move the focus to the first one, recognized by its
    // Chinese placeholder.
    await page.click("#idLoginBtn");
    expect(await page.evaluate(() => document.activeElement?.getAttribute("placeholder"))).toBe("工号：");
    expect(await page.locator("h1").innerText()).toContain("恒远精密");
    await page.fill("#idLoginUserName", "x");
    await page.click("#idLoginUserNameClear");
    expect(await page.inputValue("#idLoginUserName")).toBe("");
  });
});
