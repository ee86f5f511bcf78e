/** For the first lines of a page, which stand in the page itself: asks the server while the scripts are on their way. */
import { fetchText, insist } from "../../app/line.ts";
import type { EarlyAnswer, Reply } from "../../app/reply.ts";

/** Without its script or its style the page would never show anything. A phone looks for damage itself. */
function offerAgain({ target, type }: Event): void {
  const part = target as HTMLLinkElement;
  // what a proxy or a hotel answers in its place is a style without any rules
  const isLost = type === "error" || part.sheet?.cssRules.length === 0;
  if (!isLost || !part.matches?.("script[type=module],#app~link") || localStorage.getItem("bIsNative") === "true")
    return;
  const again = Object.assign(document.createElement("button"), { className: "again", textContent: "Try again" });
  again.onclick = () => location.reload();
  document.documentElement.append(again);
}
for (const type of ["error", "load"]) addEventListener(type, offerAgain, true);

const answers: Record<string, EarlyAnswer> = {};
globalThis.earlyAnswers = answers;
globalThis.earlyCookies = document.cookie;

/** `locale` where the answer depends on it. */
export function ask(path: string, locale?: string): Promise<Reply> {
  const headers = { Accept: "text/ini", ...(locale && { "X-Locale": locale }) };
  const reply = insist((longest) => fetchText(`${path}?cp=${Math.random()}`, { headers }, longest));
  answers[path] = { reply, locale };
  return reply;
}

export const valueIn = ({ text }: Reply, name: string): string | undefined =>
  new RegExp(`^${name}:\\w+=(.*)`, "m").exec(text)?.[1]?.trim();
