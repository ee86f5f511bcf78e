import { place, serverUrl } from "../../app/address.ts";
import { IsMobileRuntime } from "../../app/page.ts";
import { screens } from "../../app/screens.ts";
import { CConfig } from "../../core/config.ts";
import { MIMETYPE } from "../../net/content-types.ts";
import { pageInstead } from "../../net/page-instead.ts";
import { send } from "../../net/transport.ts";

export interface Probe {
  version: number;
  /** The host answered, and it is not this product's server. */
  isForeign: boolean;
}

const mostRepeats = 5;
let repeats = 0;

async function probe(): Promise<Probe> {
  for (;;) {
    const url = `${serverUrl("/KVB/CLI/GetAppVersion")}?cp=${Math.random()}`;
    const reply = await send({ method: "GET", url, headers: { Accept: MIMETYPE.INI } });
    if (reply.status === 600 && repeats < mostRepeats) {
      repeats += 1;
      continue;
    }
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
    // a hotel's page in place of the answer says nothing about the host, which the phone must not forget for it
    if (reply.status !== 200 || pageInstead(reply)) return { version: 0, isForeign: false };
    const tree = new CConfig();
    tree.OpenIni(reply.text);
    // another program's answer may hold anything under this name
    const found = tree.ReadRawValue("", "Version");
    const version = typeof found === "number" ? found : 0;
    return { version, isForeign: version === 0 };
  }
}

/** Asks the host for its version and remembers it for the addresses of files. */
export async function probeVersion(): Promise<Probe> {
  // an app on something else than a phone has none of its services
  if (!IsMobileRuntime()) place.isNative = false;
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
