/** External partners of the company: providers of exams and talents, training institutions. */
import type { CConfig } from "../../core/config.ts";
import { type Column, dword, nested, text } from "../../core/record.ts";

export const partnerColumns = {
  stName: text("Name"),
  stCategory: text("Category"),
  stURL: text("URL"),
  nScore: dword("Score"),
};

interface ServicePlugin {
  stPluginName: string;
  /** "" if the account has no settings. */
  cfgAdvSet: CConfig | "";
}
const servicePluginColumn: Column<ServicePlugin> = {
  sent: true,
  has: (tree) => tree.IsSubkeyExist("Plugin"),
  read: (tree) => ({
    stPluginName: tree.ReadString("Plugin", "PluginName"),
    cfgAdvSet: tree.IsSubkeyExist("Plugin") ? tree.getSubkeyOrEmpty("Plugin\\AdvSet") : "",
  }),
  write(tree, { stPluginName, cfgAdvSet }) {
    if (stPluginName) tree.WriteString("Plugin", "PluginName", stPluginName);
    if (cfgAdvSet) tree.Replace("Plugin\\AdvSet", cfgAdvSet);
  },
};

export const partnerDetailColumns = {
  stCharacteristics: text("Characteristics"),
  stRemarks: text("Remarks"),
  iContact: nested("Contact", {
    stName: text("Name"),
    stPosition: text("Position"),
    stMobile: text("Mobile"),
    stTelephone: text("Telephone"),
    stRemarks: text("Remarks"),
  }),
  /**
   * Account at the partner's own service. The client never shows the password, but sends it back when the record is
   * saved.
   */
  iAccount: nested("Account", { stUser: text("User"), stPass: text("Pass"), iPlugin: servicePluginColumn }),
};

/** Rights for `withRights`, below a prefix such as "#hr.trn.trnins." */
export const partnerRights = (rightPrefix: string) =>
  ({
    Basic: `${rightPrefix}basic.`,
    Contact: `${rightPrefix}contact.`,
    Account: `${rightPrefix}account.`,
    Cust: `${rightPrefix}cust.`,
  }) as const;
