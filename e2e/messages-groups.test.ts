/*
 * Browser tests for chats in which several accounts are logged in at once, each with its own page.
 * They follow a group from its creation until its leader leaves, page through the history, read
 * another user's conversations as an auditor, and check a failed loading of the list and HTML in
 * messages. `open` brings an account to the conversation list, and `row` finds a conversation
 * there by its title. What one page does must show up on the others without a reload, so the
 * checks there wait or poll.
 */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { names } from "./conversations.ts";
import { withPhones } from "./phones.ts";
import { pickFound } from "./request-forms.ts";

const phones = withPhones();

async function open(account: string): Promise<Page> {
  const page = await phones.open(account);
  await page.click("#idListIMsgItem");
  await page.waitForSelector(".conversation-lists");
  return page;
}
/**
 * `:visible` limits the click to a card that is on screen, so the same call works for the menu of
 * the list and for that of an open conversation.
 */
const chooseInMenu = async (page: Page, text: string) => {
  await page.click(".card:visible .icon-more");
  await page.click(`.choice-sheet-card >> text=${text}`);
};
/**
 * `text-is` compares the whole title. The name of one person therefore doesn't match a group whose
 * title lists several names.
 */
const row = (page: Page, name: string) => page.locator(`.conversation-row:has(strong:text-is("${name}"))`);
/**
 * A second call with the same name undoes the first. `nth=0` is needed because `has-text` also
 * matches labels that merely contain the name.
 */
const toggleMember = (page: Page, name: string) => page.click(`.member-list label:has-text("${name}") >> nth=0`);
/** Texts between the messages, such as "Member removed". */
const groupChanges = (page: Page) => page.locator(".message-line").allInnerTexts();

it("a group can be created and renamed, a member removed, and the leader can be changed and leave", async () => {
  const [leader, member, other] = [await open("manager"), await open("employee"), await open("hr")];
  await chooseInMenu(leader, "Start a group chat...");
  await leader.waitForSelector(".member-list label");
  await toggleMember(leader, names.employee);
  await leader.click(".member-foot .van-button");
  // The leader and one chosen member make two people, one too few. The choice survives the
  // message, so only the third person is added afterwards.
  await leader.click(".message-box >> text=Please select at least 3 members");
  await leader.click(".message-box button.main");
  await toggleMember(leader, names.hr);
  await leader.click(".member-foot .van-button");
  await leader.waitForSelector(".talk-page .message-line >> text=New group created");

  // a group without a name shows its members' names
  const memberNames = [names.manager, names.employee, names.hr].join(", ");
  // Nobody has written anything yet, so the count of 1 comes from the creation of the group
  // itself.
  for (const page of [member, other]) await row(page, memberNames).locator(".unread-count >> text=1").waitFor();
  await chooseInMenu(leader, "Change Group Name...");
  // The tags are part of the name. If a view inserted the name as HTML, they would vanish from the
  // text and the locators below would find nothing.
  await leader.fill(".group-name input", "<i>Gauges</i>");
  await leader.click(".group-page .van-button");
  await leader.waitForSelector(".talk-page .title-bar >> text=<i>Gauges</i>");

  await row(member, "<i>Gauges</i>").click();
  await member.locator(".message-field").pressSequentially("Hello all");
  await member.click(".talk-send");
  await leader.waitForSelector(".message-text >> text=Hello all");
  // The leader already has the message on screen, but in a group the sender sees no flag for read
  // or unread.
  expect(await member.locator(".message-flag").count()).toBe(0);

  await chooseInMenu(leader, "Management Group Member...");
  await leader.waitForSelector(".member-list label");
  await leader.fill(".member-page .search-box input", names.employee);
  await toggleMember(leader, names.employee);
  await leader.click(".member-foot .van-button");
  await leader.waitForSelector(".member-page", { state: "detached" });
  // The member page closes before the line is certain to be there, hence the poll. `at(-1)`
  // requires that the removal is the latest change.
  await expect.poll(async () => (await groupChanges(leader)).at(-1)).toContain(`Member removed: ${names.employee}`);
  // The removed member still has the conversation open. It must close by itself and disappear from
  // the list, while the remaining member keeps the row.
  await member.waitForSelector(".talk-page", { state: "detached" });
  await expect.poll(() => row(member, "<i>Gauges</i>").count()).toBe(0);
  await row(other, "<i>Gauges</i>").waitFor();

  await chooseInMenu(leader, "Change Leader...");
  // The lead passes to hr first, so the exit below is that of an ordinary member and the group
  // lives on for hr.
  await leader.click(`.group-members >> text=${names.hr}`);
  await leader.click(".group-page .van-button");
  await leader.click(".message-box button.main");
  await leader.waitForSelector(".message-line >> text=Change leader to");
  await chooseInMenu(leader, "Exit The Group");
  await leader.click(".message-box button.main");
  await leader.waitForSelector(".talk-page", { state: "detached" });
  await row(other, "<i>Gauges</i>").click();
  await other.waitForSelector(".message-line >> text=Has left the group");
  expect(phones.complaints()).toEqual([]);
});

it("the history can be paged in both directions, and a portrait opens the user's card and conversation", async () => {
  const page = await open("employee");
  await row(page, names.hr).click();
  // `:not(.own)` picks a message from the other person, so the card that opens is not the user's
  // own.
  await page.click(".talk-page .message:not(.own) .message-sender >> nth=0");
  await page.waitForSelector("#idUserDetailSendMsgBtn");
  // Each step back undoes one tap: the card gives way to the conversation, that to the list, and
  // that to the main page.
  for (const view of [".talk-page", ".conversation-lists", "#idListIMsgItem"]) {
    await page.goBack();
    await page.waitForSelector(view);
  }
  await page.click("#idListIMsgItem");
  await row(page, names.hr).click();
  await page.click(".messages-link >> text=View more...");
  const texts = page.locator(".history-page .message-text");
  const first = () => texts.first().innerText();
  await texts.first().waitFor();
  const newest = await texts.allInnerTexts();
  const seen = [...newest];
  // Waits until the first text differs, because the old page would satisfy any other check. It
  // can't be used where turning leaves the first text unchanged. The quotes in the selector demand
  // the exact text, so ">" doesn't match ">|".
  const turnPage = async (name: string) => {
    const before = await first();
    await page.click(`.history-turns >> text="${name}"`);
    await expect.poll(first).not.toBe(before);
  };
  // The newest page and five older ones hold 120 messages together. Each page goes in front of
  // those already seen, which keeps the oldest first.
  for (let left = 5; left > 0; left -= 1) {
    await turnPage("<");
    seen.unshift(...(await texts.allInnerTexts()));
  }
  // `slice(2)` drops the two characters before the number, and `parseInt` ignores what follows it.
  // Equality with 1 to 120 rules out gaps, repetitions and a wrong order at the page borders.
  expect(seen.map((text) => Number.parseInt(text.slice(2), 10))).toEqual(
    Array.from({ length: 120 }, (_, index) => index + 1),
  );
  // Clicked without `turnPage`, since what counts here is that the button ends up disabled, not
  // that another text appears.
  await page.click('.history-turns >> text="<"');
  await page.waitForSelector('.history-turns button:disabled >> text="<"');
  await turnPage(">");
  await turnPage(">|");
  expect(await texts.allInnerTexts()).toEqual(newest);

  await page.click(".history-page .message:not(.own) .message-sender >> nth=0");
  await page.click("#idUserDetailSendMsgBtn");
  await page.waitForSelector(`.talk-page .title-bar >> text=${names.hr}`);
  await page.goBack();
  // The conversation was also open before the history. No trace of it may remain beneath after a
  // single step back.
  await page.waitForSelector(".talk-page", { state: "detached" });
  expect(phones.complaints()).toEqual([]);
});

it("only auditors can read another user's conversations", async () => {
  const [admin, employee] = [await open("admin"), await open("employee")];
  // `count` doesn't wait, but `open` has already waited for the lists.
  expect(await employee.locator("text=Audit User").count()).toBe(0);
  await admin.click("text=Audit User");
  const fontSize = (target: string) => admin.locator(target).evaluate((element) => getComputedStyle(element).fontSize);
  expect(await fontSize(".title-bar >> text=Clear")).toBe(await fontSize(".contact-search"));
  await admin.click(".contact-search");
  // search by employee number
  await pickFound(admin, "10001", names.employee);
  await row(admin, names.hr).click();
  // For an auditor the row leads straight to the history, not to a conversation in which to write.
  await admin.waitForSelector(".history-page .message.own");
  const texts = admin.locator(".history-page .message-text");
  const first = await texts.first().innerText();
  await admin.click('.history-turns >> text="<"');
  await expect.poll(() => texts.first().innerText()).not.toBe(first);
  expect(await admin.locator("text=Begin chat...").count()).toBe(0);
  expect(phones.complaints()).toEqual([]);
});

it("if the conversations fail to load, people can still be searched, and loading is retried", async () => {
  phones.server.faults.add({ path: "/KVB/GEN/IM/GetConJs", status: 500, errorId: "err.network" });
  const page = await phones.open("employee");
  await page.click("#idListIMsgItem");
  await page.click(".contact-search");
  await pickFound(page, names.manager);
  await page.waitForSelector(`.talk-page .title-bar >> text=${names.manager}`);
  await page.goBack();
  // The conversation just opened would give only one row, so more than 15 prove that the list
  // itself has loaded.
  await expect.poll(() => page.locator(".conversation-row").count()).toBeGreaterThan(15);
});

it("HTML in a received message is shown as text", async () => {
  const page = await open("employee");
  await row(page, "刘悦").click();
  const text = page.locator(".message-text").last();
  expect(await text.innerText()).toContain('<img src=x onerror="alert(1)"> <b>');
  expect(await text.locator("b, [onerror]").count()).toBe(0);
  // `getAttribute` fails if there are several images, so the only one is the emoji. Its
  // alternative text still contains the quotation mark, which therefore didn't end the attribute.
  expect(await text.locator("img").getAttribute("alt")).toBe('[##x" onerror="alert(2)]');
});
