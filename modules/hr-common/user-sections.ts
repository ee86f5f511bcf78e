/*
 * Gives each user record the HR sections with their read and write rights, and manages the record
 * of the selected user. The manager also supplies the choice lists for the editors of these
 * sections. Most lists come from the language pack, while certificates come from the user options
 * and are kept by category.
 */
import { ExtensionMgr, extension, lpkList, models } from "#client";
import { BITS_READ, BITS_WRITE, withRights } from "#records";
import { userSections } from "./records.ts";

/** What this module keeps of a user. */
export class CUserExt extends withRights(extension(userSections), {
  HRCMNEducationCanRead: ["#user.hr.edubak.", BITS_READ],
  HRCMNEducationCanWrite: ["#user.hr.edubak.", BITS_WRITE],
  HRCMNJobHistoryCanRead: ["#user.hr.jobhis.", BITS_READ],
  HRCMNJobHistoryCanWrite: ["#user.hr.jobhis.", BITS_WRITE],
  HRCMNWorkExpCanRead: ["#user.hr.workexp.", BITS_READ],
  HRCMNWorkExpCanWrite: ["#user.hr.workexp.", BITS_WRITE],
  HRCMNRPNCanRead: ["#user.hr.rnp.", BITS_READ],
  HRCMNRPNCanWrite: ["#user.hr.rnp.", BITS_WRITE],
  HRCMNJobPositionCanRead: ["#user.hr.jobpos.", BITS_READ],
  HRCMNJobPositionCanWrite: ["#user.hr.jobpos.", BITS_WRITE],
  BankAcctCanRead: ["#user.hr.bankacct.", BITS_READ],
  BankAcctCanWrite: ["#user.hr.bankacct.", BITS_WRITE],
}) {
  /**
   * Adds up the stored lengths of service of all entries and gives 0 for an empty list.
   * Overlapping periods count twice, because the dates are not looked at.
   */
  GetHrcmnSumJobHistoryLoS(): number {
    return this.gJobHisList.reduce((sum, { InternalLoS }) => sum + InternalLoS, 0);
  }
  GetHrcmnSumWorkExpLos(): number {
    return this.gWorkexpList.reduce((sum, { TotalLoS }) => sum + TotalLoS, 0);
  }
}

type Choices<V> = [value: V, text: string][];

/**
 * The names that callers use are fields that hold the inherited functions. They are not bound, so
 * they must be called on the manager itself.
 */
export class CHRCMNUserExtMgr extends ExtensionMgr<CUserExt> {
  record = CUserExt;
  private readonly certificates = new Map<string, Choices<string>>();

  SetCurSelUserExtInfo = this.set;
  SetCurSelUserNEIExtInfo = this.set;
  GetCurUserExt = this.get;
  CreateTempUseExtUser = this.create;

  GetHRCMNLanguage = () => lpkList("hr_cmn.user.list.language", 26);
  GetHRCMNSkill = () => lpkList("hr_cmn.user.list.skill", 4);
  GetHRCMNRPNType = () => lpkList("hr_cmn.user.list.rnp_type", 2);
  GetJobHisType = () => lpkList("hr_cmn.user.jobhis.list.type", 4);

  /**
   * Returns the categories and, on the way, stores the certificate names of each one in
   * `certificates`. It must run before `GetCertCategoryName`, which otherwise finds nothing and
   * returns an empty list.
   */
  GetCertCategory(): Choices<string> {
    const options = models().GetUserMgr().GetUserAdvOptInfo().ObtainSubkeyIfExist("HR\\Cert. Category");
    return options.GetAllValues(false).map(({ stValue }) => {
      const names = options.ReadVStr("", stValue).filter(Boolean);
      this.certificates.set(
        stValue,
        names.map((name) => [name, name]),
      );
      return [stValue, stValue];
    });
  }

  GetCertCategoryName = (category: string) => this.certificates.get(category) ?? [];
}
