/** Stands in the login page itself. */
import { readFile } from "../../app/line.ts";
import { ask, valueIn } from "../boot/first-lines.ts";

if (localStorage.getItem("bIsNative") !== "true") {
  const version = ask("/KVB/CLI/GetAppVersion");
  ask("/KVB/CLI/VerifySession");
  ask("/KVB/CLI/AutoPickLanguage").then(async (reply) => {
    // The title and the texts both depend on the language, so they wait for this reply. Any status
    // but 200, or a missing X-Locale, gives chs.
    const locale = (reply.status === 200 && reply.header("X-Locale")) || "chs";
    ask("/KVB/CLI/GetTitle", locale);
    readFile(`/lpk/${locale}/login.json?ver=${valueIn(await version, "Version")}`);
  });
}
