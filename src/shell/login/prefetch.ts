/** Inline script of the login page. Requests the page's first data and texts while the page's own script loads. */
import { makeLanguagePackPath } from "../../app/build-files.ts";
import { fetchClientFile } from "../../app/network.ts";
import { prefetch } from "../boot/prefetch.ts";

if (localStorage.getItem("bIsNative") !== "true") {
  prefetch("/KVB/CLI/GetAppVersion");
  prefetch("/KVB/CLI/VerifySession");
  prefetch("/KVB/CLI/AutoPickLanguage").then((reply) => {
    const locale = (reply.status === 200 && reply.header("X-Locale")) || "chs";
    prefetch("/KVB/CLI/GetTitle", locale);
    fetchClientFile(makeLanguagePackPath("login", locale));
  });
}
