import { environment } from "../../app/address.ts";
import { IsMobileRuntime } from "../../app/page.ts";
import { pageUi } from "../../app/page-ui.ts";
import { findProxyErrorId } from "../../net/proxy-page.ts";
import { fetchVersionReply, readVersion } from "../../net/server-version.ts";

export interface ServerProbeResult {
  version: number;
  /** True if the host has responded, but isn't a server of this product. */
  isWrongHost: boolean;
}

async function probeServer(): Promise<ServerProbeResult> {
  const reply = await fetchVersionReply();
  // the server is busy: a random version keeps caches from returning old files
  if (reply.status === 600) return { version: Math.random() * 10000, isWrongHost: false };
  if (reply.status === 410) {
    // the server doesn't know this host, and names the page to go to. Accept only addresses of pages, not "javascript:"
    if (!IsMobileRuntime() && !environment.isNative && /^(https?:\/)?\//i.test(reply.text.trim())) {
      pageUi.goTo(reply.text.trim());
      return new Promise(() => {});
    }
    return { version: 0, isWrongHost: true };
  }
  // an empty response or a captive portal's page doesn't mean that the host is wrong, so the phone app keeps it
  if (reply.status !== 200 || reply.text === "" || findProxyErrorId(reply)) return { version: 0, isWrongHost: false };
  const version = readVersion(reply);
  return { version, isWrongHost: version === 0 };
}

/** Requests the server's version and stores it for the addresses of files. */
export async function loadServerVersion(): Promise<ServerProbeResult> {
  const result = await probeServer().catch((error) => {
    pageUi.alert(String(error));
    return { version: 0, isWrongHost: false };
  });
  environment.version = result.version;
  return result;
}

/** Requests the server's version and passes it to `fnCb`. */
export async function GetAppVersion(fnCb: (version: number) => void, _o?: { bIsUseAsyn?: boolean }): Promise<void> {
  fnCb((await probeServer()).version);
}
