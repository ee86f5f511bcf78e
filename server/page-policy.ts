/** Content-Security-Policy of the pages: only the client's own scripts run. */
import { createHash } from "node:crypto";
import type { Settings } from "../src/app/settings.ts";

const scriptHashOf = (code: string): string => `'sha256-${createHash("sha256").update(code).digest("base64")}'`;

/** Returns the hosts of the map service: those in settings whose names begin with "map". */
function listMapHosts(settings: object): string[] {
  const addresses = Object.entries(settings).flatMap(([name, value]) => (/^map/i.test(name) ? [value].flat() : []));
  return addresses.flatMap((address) => {
    const host = /^(?:https?:)?\/\/([^/?#]+)/.exec(String(address))?.[1]?.replace(/\{\w+\}/g, "*");
    return host && /^(\*\.)?[\w.-]+(:\d+)?$/.test(host) ? [host] : [];
  });
}

/** Returns a policy that allows the page's inline scripts by their hashes. */
export function makeContentSecurityPolicy(html: string, settings: Partial<Settings> = {}): string {
  const inlineScriptHashes = [...html.matchAll(/<script>([\s\S]*?)<\/script>/g)].map(([, code = ""]) =>
    scriptHashOf(code),
  );
  const mapHosts = [...new Set(listMapHosts(settings))];
  const contentSecurityPolicy = {
    "default-src": ["'self'"],
    // the interpreter for scripts of company-defined forms is WebAssembly
    "script-src": [
      "'self'",
      "'wasm-unsafe-eval'",
      ...(settings.allowEval ? ["'unsafe-eval'"] : []),
      ...inlineScriptHashes,
    ],
    // third-party modules write handlers into their markup, such as onclick="..."
    ...(settings.allowEval && { "script-src-attr": ["'unsafe-inline'"] }),
    "style-src": ["'self'", "'unsafe-inline'"],
    "img-src": ["*", "data:", "blob:"],
    "media-src": ["*", "data:", "blob:"],
    "font-src": ["'self'", "data:"],
    "connect-src": ["'self'", "data:", "blob:", ...mapHosts],
    "object-src": ["'none'"],
    "base-uri": ["'none'"],
    "form-action": ["'self'"],
    "frame-ancestors": ["'none'"],
  };
  return Object.entries(contentSecurityPolicy)
    .map(([name, sources]) => [name, ...sources].join(" "))
    .join("; ");
}
