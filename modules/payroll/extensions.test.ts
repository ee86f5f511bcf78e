/*
 * Tests how the payroll sections of users and sites are read, and how a user's are written back.
 * The first two tests work on trees built by hand; the last one loads a user and a site's data
 * from the practice server, which is started anew before each test.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { CConfig, dayToMicroseconds } from "#records";
import type { InProcessServer } from "../../server/for-tests/in-process.ts";
import { models } from "../../src/app/models.ts";
import { CExtSite, CHRPRUserExtMgr, CUserExt } from "./extensions.ts";
import { startPractice } from "./for-tests/start-practice.ts";

/**
 * Id of the user who is signed in on the practice server.
 */
const hr = 3;
let server: InProcessServer;

beforeEach(async () => {
  ({ server } = await startPractice(hr));
});

describe("the data of users and sites", () => {
  // A function, so that each use gets its own trees and no test sees what another wrote.
  const emptyInfo = () => ({ cfgExt: new CConfig(), cfgPermInfo: new CConfig() });

  it("is empty for a user without payroll data", () => {
    expect(new CUserExt(emptyInfo())).toMatchObject({
      iHrPrSettings: { nPayrollPeriod: 0, nSocialSecurity: 0, nCCenter: 0, stTaxOU: "" },
      iHrPrSsob: { nSSoB: 0, iSalaryStructure: {} },
      gDailyrec: [],
    });
  });

  it("is written without changing other modules' sections", () => {
    const user = emptyInfo();
    // Stands for another module's section, which `Export` must leave alone.
    user.cfgExt.WriteDWord("#user.hr.other.", "Value", 7);
    user.cfgExt.WriteDouble("#user.hr.pr.ssob.\\Salary Structure\\Old", "Value", 1);
    const at = (list: string, key: string) => `#user.hr.pr.dailyrec.\\${list}\\${key}`;
    user.cfgExt.WriteString(at("in force", "00000"), "Desc", "a");
    user.cfgExt.WriteDouble(at("in force", "00001"), "Delta", 2);
    user.cfgExt.WriteString(at("tmp", "00000"), "Desc", "c");
    // The value 1 allows reading but not writing.
    user.cfgPermInfo.WriteDWord("", "#user.hr.pr.ssob.", 1);
    const ext = new CUserExt(user);
    expect([ext.SsobCanRead(), ext.SsobCanWrite()]).toEqual([true, false]);
    // Pending rows come first, then those in force with the latest key on top. A missing `Delta`
    // is read as an empty text in a pending row, but as 0 in one in force.
    expect(ext.gDailyrec).toEqual([
      ["00000", "", "c", "", "", false],
      ["00001", 2, "", "", "", true],
      ["00000", 0, "a", "", "", true],
    ]);

    // Changes only the copy that `GetSalaryStructure` returns, so 1 is still written for `Old`.
    // The next line changes the record itself, so `New` is written.
    ext.GetSalaryStructure().Old = 5;
    ext.iHrPrSsob.iSalaryStructure.New = 3;
    const record = { Delta: 1, Desc: "d", OccurrenceDay: "2024-03-05" };
    // Eleven records get the keys 00000 to 00010, so the last one shows that keys keep five digits
    // beyond the tenth.
    ext.gDailyrecInforce = Array.from({ length: 11 }, () => record);
    ext.Export(user);
    const { cfgExt } = user;
    expect(cfgExt.ReadQWord(at("in force", "00010"), "Occurrence Day")).toBe(String(dayToMicroseconds("2024-03-05")));
    // `Export` removes both lists first, and an empty list isn't sent, so the old pending record
    // is gone.
    expect(cfgExt.IsSubkeyExist(at("tmp", "00000"))).toBe(false);
    // The lists to send are emptied by `Export`, so they aren't sent a second time.
    expect([ext.gDailyrecInforce, ext.gDailyrecTmp]).toEqual([[], []]);
    const salary = (item: string) => cfgExt.ReadDouble(`#user.hr.pr.ssob.\\Salary Structure\\${item}`, "Value");
    expect([salary("Old"), salary("New"), cfgExt.ReadDWord("#user.hr.other.", "Value")]).toEqual([1, 3, 7]);
  });

  it("is loaded with the user and the site", async () => {
    // The user must be loaded first, because `selectExtension` is given the current user.
    await models().GetUserMgr().loadUser(1);
    const extensions = new CHRPRUserExtMgr();
    extensions.selectExtension(models().GetUserMgr().GetCurUser());
    expect(extensions.getSelectedExtension()!.GetSalaryStructure()).toEqual({ 基本工资: 8625, 岗位津贴: 600.5 });
    const site = emptyInfo();
    // The site's stored sections take the place of the empty tree, so the defaults come from the
    // practice company.
    site.cfgExt = server.company.sites[1]!.sections!;
    expect(new CExtSite(site).iPayroll).toEqual({ nDftPrd: 1, nDftSoSec: 2 });
  });
});
