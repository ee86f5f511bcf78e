import { bool, dword, nested, subtree, text } from "../../core/record.ts";

/** GET /KVB/LCore/Settings/Get; "Set" takes STD or CUST. */
export const browserSettings = {
  iStd: nested("STD", {
    stLocale: text("Locale", "chs"),
    nPageSize: dword("Page Size", 20),
    nSuggestions: dword("Suggestions"),
    bIgnoreUncaught: bool("Ignore Uncaught"),
  }),
  cfgCust: subtree("CUST"),
  cfgInfo: subtree("Info"),
};
