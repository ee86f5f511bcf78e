/** The module's sections of users: education, earlier jobs, current job, bank cards. */
import { defineExtension, ExtensionMgr, lpkList, models } from "#client";
import { addAliases, texts, withRights } from "#records";
import { userHrColumns } from "./sections.ts";

export class CUserExt extends withRights(defineExtension(userHrColumns), {
  HRCMNEducation: "#user.hr.edubak.",
  HRCMNJobHistory: "#user.hr.jobhis.",
  HRCMNWorkExp: "#user.hr.workexp.",
  HRCMNRPN: "#user.hr.rnp.",
  HRCMNJobPosition: "#user.hr.jobpos.",
  BankAcct: "#user.hr.bankacct.",
}) {
  /** Returns for how many months the user has worked in former positions. */
  GetHrcmnSumJobHistoryLoS(): number {
    return this.gJobHisList.reduce((sum, { InternalLoS }) => sum + InternalLoS, 0);
  }
  /** Returns for how many months the user has worked in other companies. */
  GetHrcmnSumWorkExpLos(): number {
    return this.gWorkexpList.reduce((sum, { TotalLoS }) => sum + TotalLoS, 0);
  }
}

type Choices<V> = [value: V, text: string][];

export class CHRCMNUserExtMgr extends ExtensionMgr<CUserExt> {
  recordClass = CUserExt;
  SetCurSelUserNEIExtInfo = this.selectExtension;
  private readonly certificatesByCategory = new Map<string, Choices<string>>();

  listLanguages = () => lpkList("hr_cmn.user.list.language", 26);
  listLanguageSkillLevels = () => lpkList("hr_cmn.user.list.skill", 4);
  /** Returns reward and penalty as choices. */
  GetHRCMNRPNType = () => lpkList("hr_cmn.user.list.rnp_type", 2);
  listJobChangeTypes = () => lpkList("hr_cmn.user.jobhis.list.type", 4);

  /** Returns the categories of certificates. `GetCertCategoryName` needs this call first. */
  GetCertCategory(): Choices<string> {
    const certificateCategories = models().GetUserMgr().getAdvancedOptions().getSubkeyOrEmpty("HR\\Cert. Category");
    return certificateCategories.listValueNames(false).map(({ stValue }) => {
      const certificateNames = texts.readAt(certificateCategories, "", stValue).filter(Boolean);
      this.certificatesByCategory.set(
        stValue,
        certificateNames.map((name) => [name, name]),
      );
      return [stValue, stValue];
    });
  }

  /** Returns the certificates of a category. */
  GetCertCategoryName = (category: string) => this.certificatesByCategory.get(category) ?? [];
}

addAliases(CHRCMNUserExtMgr, {
  SetCurSelUserExtInfo: "selectExtension",
  GetCurUserExt: "getSelectedExtension",
  CreateTempUseExtUser: "readExtension",
  GetHRCMNLanguage: "listLanguages",
  GetHRCMNSkill: "listLanguageSkillLevels",
  GetJobHisType: "listJobChangeTypes",
});
