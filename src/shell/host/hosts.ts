/** Connects the phone app to a server. */
import { environment } from "../../app/address.ts";
import { screens } from "../../app/screens.ts";
import { writeLocalStorage } from "../../app/web-storage.ts";
import { CConfig } from "../../core/config.ts";
import { hasSavedLogin, savedSession } from "../../net/saved-login.ts";
import { fetchVersion } from "../../net/server-version.ts";
import { setSessionCookie } from "../../net/session.ts";
import { networkErrorReply, type Reply } from "../../net/transport.ts";

const product = "QXERP";
/** Version of the phone app that contains these pages. */
const shellVersion = "2.1.11";

/** Uses HTTPS only for hosts with the service's label in their name, because other hosts may not have a certificate. */
export function addressOf(host: string, label: string): string {
  return (label !== "" && host.includes(`.${label}.`) ? "https://" : "http://") + host;
}

export const probeHost = (...args: Parameters<typeof fetchVersion>): Promise<Reply> =>
  fetchVersion(...args).catch(() => networkErrorReply);

/** Returns true if the response names this product. An unknown server may return anything, even text that can't be parsed. */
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

/**
 * Stores the server's address and the client's folder for all later pages, and goes to the main page if the user is still
 * logged in at this host (`isKnown`), or else to the login page.
 */
export async function connectToHost(address: string, isKnown = false): Promise<void> {
  environment.serverBase = address;
  const { fendRoot } = environment;
  const values = { bIsNative: "true", appver: shellVersion, stServerBaseUrl: address, stFendRootDir: fendRoot };
  for (const [key, value] of Object.entries(values)) writeLocalStorage(key, value);
  // the web view may have lost the session cookie
  const session = await savedSession();
  if (session !== "") await setSessionCookie(session);
  const page = isKnown && (await hasSavedLogin()) ? "main" : "login";
  screens.goTo(`${fendRoot}/mobile/${page}.html?bIsNative=true&cp=${Math.random()}`, true);
}
