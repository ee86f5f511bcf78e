/** Which server the phone app talks to. */
import { place } from "../../app/address.ts";
import { writeInPage } from "../../app/page-store.ts";
import { screens } from "../../app/screens.ts";
import { CConfig } from "../../core/config.ts";
import { isLoginKept, savedSession } from "../../net/saved-login.ts";
import { askVersion } from "../../net/server-version.ts";
import { useSession } from "../../net/session.ts";
import { networkErrorReply, type Reply } from "../../net/transport.ts";

const product = "QXERP";
/** The app that carries these pages. */
const shellVersion = "2.1.11";

/** Hosts of the service are known to have a certificate. */
export function addressOf(host: string, label: string): string {
  return (label !== "" && host.includes(`.${label}.`) ? "https://" : "http://") + host;
}

export const probeHost = (...given: Parameters<typeof askVersion>): Promise<Reply> =>
  askVersion(...given).catch(() => networkErrorReply);

/** Whatever answers may call itself anything. */
export function isProductServer({ status, text }: Reply): boolean {
  const tree = new CConfig();
  try {
    if (status !== 200) return false;
    if (/^\s*\[\s*\[/.test(text)) tree.OpenJson(text);
    else tree.OpenIni(text);
    const place = ["", ...tree.GetAllSubkeys()].find((key) => tree.IsValueExist(key, "App"));
    return place !== undefined && tree.ReadString(place, "App") === product;
  } catch {
    return false;
  }
}

/** All later pages read here where they are and whom they ask. A host that somebody has just chosen begins with a login. */
export async function connectToHost(address: string, isKnown = false): Promise<void> {
  place.serverBase = address;
  const { fendRoot } = place;
  const values = { bIsNative: "true", appver: shellVersion, stServerBaseUrl: address, stFendRootDir: fendRoot };
  for (const [key, value] of Object.entries(values)) writeInPage(key, value);
  // the phone may have lost it since it was last used
  const session = await savedSession();
  if (session !== "") await useSession(session);
  const page = isKnown && (await isLoginKept()) ? "main" : "login";
  screens.goTo(`${fendRoot}/mobile/${page}.html?bIsNative=true&cp=${Math.random()}`, true);
}
