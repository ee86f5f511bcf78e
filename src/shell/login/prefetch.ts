/** Inline script of the login page. Requests the page's first data and texts while the page's own script loads. */
import { fetchClientFile } from "../../app/network.ts";
import { versionQuery } from "../../app/version-query.ts";
import { prefetch, valueIn } from "../boot/prefetch.ts";

if (localStorage.getItem("bIsNative") !== "true") {
  const version = prefetch("/KVB/CLI/GetAppVersion");
  prefetch("/KVB/CLI/VerifySession");
  prefetch("/KVB/CLI/AutoPickLanguage").then(async (reply) => {
    const locale = (reply.status === 200 && reply.header("X-Locale")) || "chs";
    prefetch("/KVB/CLI/GetTitle", locale);
    fetchClientFile(`/lpk/${locale}/login.json?${versionQuery(valueIn(await version, "Version"))}`);
  });
}
