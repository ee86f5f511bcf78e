/** Routes that need no session: the client's version, the language and the company's name. */
import type { CConfig } from "../../src/core/config.ts";
import type { Company } from "../company.ts";
import { localize } from "../localize.ts";
import type { Reply } from "../routes.ts";
import { makeTree } from "../trees.ts";

/** The number for version 3.7.1-0000. The build number is added to it: 432015772 is version 3.7.1-0412. */
const versionNumberForBuildZero = 432015360;

export interface PublicApiCall {
  header(name: string): string | undefined;
  query: URLSearchParams;
}

export const localeOf = (acceptLanguage = ""): string => (/^zh/i.test(acceptLanguage) ? "chs" : "en");

/** Page at /main and /login, where an ERP server has its desktop version. */
const makeNoDesktopVersionPage = (): Reply => ({
  headers: { "Content-Type": "text/html; charset=utf-8" },
  body: `<!doctype html><meta name="viewport" content="width=device-width"><title>Desktop</title>
<p>${localize("练习服务器没有桌面版。|The practice server has no desktop version.")}
<p><a href="/mobile/main.html">${localize("返回手机版|Back to the mobile version")}</a>`,
});

/** `getBuildNumber` returns a number that changes with each build of the client, because browsers cache its files by the version. */
export function createPublicRoutes(
  company: Company,
  getBuildNumber: () => number,
): Record<string, (call: PublicApiCall) => CConfig | Reply> {
  return {
    "GET /main": makeNoDesktopVersionPage,
    "GET /login": makeNoDesktopVersionPage,
    "GET /KVB/CLI/GetAppVersion": ({ header }) => {
      const versionInfo = makeTree({ App: "QXERP", Version: versionNumberForBuildZero + (getBuildNumber() % 10000) });
      const acceptsJson = header("accept") === "application/json";
      return acceptsJson
        ? { headers: { "Content-Type": "application/json" }, body: versionInfo.toJson() }
        : versionInfo;
    },
    "GET /KVB/CLI/AutoPickLanguage": ({ header }) => ({
      headers: { "X-Locale": localeOf(header("accept-language")) },
      body: "",
    }),
    "GET /KVB/CLI/GetTitle": ({ header }) =>
      makeTree({ Title: company.titleByLocale[header("x-locale") ?? ""] ?? company.titleByLocale.en }),
  };
}
