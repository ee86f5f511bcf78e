/** Third-party modules in the phone app: their scripts and texts are files on the phone. */
import { cp, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, it } from "vitest";
import { closeBrowser, startServer } from "./harness.ts";
import { hostOf, logIn, PhoneApp } from "./phone-app.ts";

/**
 * Each line needs what the lines before it have loaded. If `LoadFile` or `BatchLoadJs` returned
 * before its file was there, the text or `PlainNews` would be missing, and the title couldn't be
 * built.
 */
const entry = `
  const folder = "/DRes/Plugin/BMOD - E2E Plain/fend/";
  g_lpkMain.Merge(TOOLS.ParseJson(TOOLS.LoadFile(g_stFendRootDir + folder + "lpk/en/main.json")));
  BatchLoadJs([folder + "mobile/js/news.js"], 1);
  const title = new PlainNews().text(g_lpkMain._("plain.News"));
  app.IMPL.RegistInitMainViewCb(({ ggstMainListData }) =>
    ggstMainListData.push(["idListPlain", title, "", 2500, "icon-xinwen", "#req_apv."]));`;

it("an entry script has its texts and scripts on the next line", async () => {
  const server = await startServer(["e2e/third-party"]);
  const app = await PhoneApp.install();
  const modulePath = "DRes/Plugin/BMOD - E2E Plain/fend";
  await cp(join("e2e/third-party", modulePath), join(app.state.pages, modulePath), { recursive: true });
  // Written after the copy and before the start, so that the app finds this script. It goes into
  // the app's folder, which leaves the module's sources unchanged.
  await writeFile(join(app.state.pages, modulePath, "mobile/js/entry.js"), entry);
  const page = await app.start();
  await logIn(page, hostOf(server));
  expect(await page.locator("#idListPlain").innerText()).toBe("**Plain news**, it is 08:30");
  // A right title doesn't rule out errors elsewhere, so the list of complaints must be empty too.
  expect(app.complaints).toEqual([]);
  await app.remove();
  await closeBrowser();
  await server.close();
});
