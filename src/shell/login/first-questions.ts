/** Stands in the login page itself. */
import { ask, askFile, valueIn } from "../boot/first-lines.ts";

if (localStorage.getItem("bIsNative") !== "true") {
  const version = ask("/KVB/CLI/GetAppVersion");
  ask("/KVB/CLI/VerifySession");
  ask("/KVB/CLI/AutoPickLanguage").then(async (reply) => {
    const locale = (reply.status === 200 && reply.header("X-Locale")) || "chs";
    ask("/KVB/CLI/GetTitle", locale);
    askFile(`/lpk/${locale}/login.json`, valueIn(await version, "Version"));
  });
}
