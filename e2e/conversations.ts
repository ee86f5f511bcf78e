/** Steps of a test in conversations. */
import type { Page } from "playwright-core";
import type { Phones } from "./phones.ts";

export const onePixelPng = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==",
  "base64",
);
export const names = { employee: "林悦", manager: "陈悦", hr: "王悦" };

export async function openWith(page: Page, name: string): Promise<void> {
  if (await page.locator("#idListIMsgItem").isVisible()) await page.click("#idListIMsgItem");
  await page.click(`.conversation-row:has-text("${name}") >> nth=0`);
  await page.waitForSelector(`.talk-page .title-bar >> text=${name}`);
}
/** Returns a function that logs in as `account` and opens the conversation with `other`. */
export const talkOf =
  (phones: Phones) =>
  async (account: keyof typeof names, other: keyof typeof names): Promise<Page> => {
    const page = await phones.open(account);
    await openWith(page, names[other]);
    return page;
  };

export async function write(page: Page, text: string): Promise<void> {
  await page.locator(".message-field").pressSequentially(text);
  await page.click(".talk-send");
}
export const back = async (page: Page) => {
  await page.goBack();
  await page.waitForSelector(".talk-page", { state: "detached" });
};
/** "Read" or "Unread" beside the user's latest message. */
export const lastFlag = (page: Page) => page.locator(".message-flag").last();
/** Opens the file dialog. Returns a function that chooses a picture in it. */
export async function openPictures(page: Page): Promise<(name: string) => Promise<void>> {
  const [chooser] = await Promise.all([page.waitForEvent("filechooser"), page.click(".talk-bar .file-pick")]);
  return (name) => chooser.setFiles({ name, mimeType: "image/png", buffer: onePixelPng });
}
export const choosePicture = async (page: Page, name: string) => (await openPictures(page))(name);
