import { place } from "../../app/address.ts";
import { IsMobileRuntime } from "../../app/page.ts";
import { screens } from "../../app/screens.ts";
import { foreignHtmlError } from "../../net/foreign-html.ts";
import { askVersion, versionIn } from "../../net/server-version.ts";

export interface Probe {
  version: number;
  /** The host answered, and it is not this product's server. */
  isForeign: boolean;
}

async function probe(): Promise<Probe> {
  const reply = await askVersion();
  // the page still loads, with addresses that no cache holds
  if (reply.status === 600) return { version: Math.random() * 10000, isForeign: false };
  if (reply.status === 410) {
    // the address comes from a host that nobody has checked: it must lead to a page, never run as a script
    if (!IsMobileRuntime() && !place.isNative && /^(https?:\/)?\//i.test(reply.text.trim())) {
      screens.goTo(reply.text.trim());
      return new Promise(() => {});
    }
    return { version: 0, isForeign: true };
  }
  // nothing, or a hotel's page, says nothing about the host, which the phone must not forget for it
  if (reply.status !== 200 || reply.text === "" || foreignHtmlError(reply)) return { version: 0, isForeign: false };
  const version = versionIn(reply);
  return { version, isForeign: version === 0 };
}

/** Asks the host for its version and remembers it for the addresses of files. */
export async function probeVersion(): Promise<Probe> {
  const result = await probe().catch((error) => {
    screens.alert(String(error));
    return { version: 0, isForeign: false };
  });
  place.version = result.version;
  return result;
}

export async function GetAppVersion(fnCb: (version: number) => void, _o?: { bIsUseAsyn?: boolean }): Promise<void> {
  fnCb((await probe()).version);
}
