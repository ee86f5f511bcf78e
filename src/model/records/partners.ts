/** Who works for the company from outside: providers of exams and talents, training institutions. */

import type { CConfig } from "../../core/config.ts";
import { type Column, dword, nested, text } from "../../core/record.ts";

/** What lists show of one. */
export const partnerRow = {
  stName: text("Name"),
  stCategory: text("Category"),
  stURL: text("URL"),
  nScore: dword("Score"),
};

interface Connector {
  stPluginName: string;
  /** Empty for an account without one. */
  cfgAdvSet: CConfig | "";
}
const connector: Column<Connector> = {
  sent: true,
  has: (tree) => tree.IsSubkeyExist("Plugin"),
  read: (tree) => ({
    stPluginName: tree.ReadString("Plugin", "PluginName"),
    cfgAdvSet: tree.IsSubkeyExist("Plugin") ? tree.ObtainSubkeyIfExist("Plugin\\AdvSet") : "",
  }),
  write(tree, { stPluginName, cfgAdvSet }) {
    if (stPluginName) tree.WriteString("Plugin", "PluginName", stPluginName);
    if (cfgAdvSet) tree.Replace("Plugin\\AdvSet", cfgAdvSet);
  },
};

export const partnerDetails = {
  stCharacteristics: text("Characteristics"),
  stRemarks: text("Remarks"),
  iContact: nested("Contact", {
    stName: text("Name"),
    stPosition: text("Position"),
    stMobile: text("Mobile"),
    stTelephone: text("Telephone"),
    stRemarks: text("Remarks"),
  }),
  /** The password is for the partner's own service: it goes back as it came, and nobody gets to see it. */
  iAccount: nested("Account", { stUser: text("User"), stPass: text("Pass"), iPlugin: connector }),
};

/** For `withRights`: "#hr.trn.trnins." */
export const partnerRights = (right: string) =>
  ({
    Basic: `${right}basic.`,
    Contact: `${right}contact.`,
    Account: `${right}account.`,
    Cust: `${right}cust.`,
  }) as const;
