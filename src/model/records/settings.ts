import { bool, dword, nested, subtree, text } from "../../core/record.ts";

/** Response of GET /KVB/LCore/Settings/Get. PUT /KVB/LCore/Settings/Set sends only one part: STD or CUST. */
export const browserSettingsColumns = {
  iStd: nested("STD", {
    stLocale: text("Locale", "chs"),
    nPageSize: dword("Page Size", 20),
    nSuggestions: dword("Suggestions"),
    bIgnoreUncaught: bool("Ignore Uncaught"),
  }),
  cfgCust: subtree("CUST"),
  cfgInfo: subtree("Info"),
};
