/** Connects the phone app to a server. */
import { environment } from "../../app/address.ts";
import { pageUi } from "../../app/page-ui.ts";
import { writeLocalStorage } from "../../app/web-storage.ts";
import { CConfig } from "../../core/config.ts";
import { hasSavedLogin, readSavedSession } from "../../net/saved-login.ts";
import { fetchVersionReply } from "../../net/server-version.ts";
import { setSessionCookie } from "../../net/session.ts";
import { networkErrorReply, type Reply } from "../../net/transport.ts";

const productName = "QXERP";
/** Version of the phone app that contains these pages. */
const phoneAppVersion = "2.1.11";

/**
 * Uses HTTPS if the user has typed it, or if the host has the service's label in its name. Other hosts may not have a
 * certificate.
 */
export function urlOfHost(host: string, serviceLabel: string): string {
  if (host.startsWith("https://")) return host;
  return (serviceLabel !== "" && host.includes(`.${serviceLabel}.`) ? "https://" : "http://") + host;
}

export const probeHost = (...args: Parameters<typeof fetchVersionReply>): Promise<Reply> =>
  fetchVersionReply(...args).catch(() => networkErrorReply);

/** Returns true if the response names this product. An unknown server may return anything, even text that can't be parsed. */
export function isServerOfThisProduct({ status, text }: Reply): boolean {
  const tree = new CConfig();
  try {
    if (status !== 200) return false;
    if (/^\s*\[\s*\[/.test(text)) tree.fillFromJson(text);
    else tree.fillFromIni(text);
    const keyWithApp = ["", ...tree.listSubkeyNames()].find((key) => tree.IsValueExist(key, "App"));
    return keyWithApp !== undefined && tree.ReadString(keyWithApp, "App") === productName;
  } catch {
    return false;
  }
}

/**
 * Stores the server's address and the client's folder for all later pages, and goes to the main page if the user is still
 * logged in at this host (`isSavedHost`), or else to the login page.
 */
export async function connectToHost(address: string, isSavedHost = false): Promise<void> {
  environment.serverBaseUrl = address;
  const { clientRootUrl } = environment;
  const localStorageValues = {
    bIsNative: "true",
    appver: phoneAppVersion,
    stServerBaseUrl: address,
    stFendRootDir: clientRootUrl,
  };
  for (const [key, value] of Object.entries(localStorageValues)) writeLocalStorage(key, value);
  // the web view may have lost the session cookie
  const sessionId = await readSavedSession();
  if (sessionId !== "") await setSessionCookie(sessionId);
  const pageName = isSavedHost && (await hasSavedLogin()) ? "main" : "login";
  pageUi.goTo(`${clientRootUrl}/mobile/${pageName}.html?bIsNative=true&cp=${Math.random()}`, true);
}
