/** For the first lines of a page, which stand in the page itself: asks the server while the scripts are on their way. */
import type { EarlyAnswer, Reply } from "../../app/reply.ts";
import "./has-come.ts";

/** Without its script or its style the page would never show anything. A phone looks for damage itself. */
addEventListener(
  "error",
  ({ target }) => {
    const isPart = (target as Element).matches?.("script[type=module],#app~link");
    if (!isPart || localStorage.getItem("bIsNative") === "true") return;
    const again = Object.assign(document.createElement("button"), { className: "again", textContent: "Try again" });
    again.onclick = () => location.reload();
    document.documentElement.append(again);
  },
  true,
);

const answers: Record<string, EarlyAnswer> = {};
globalThis.earlyAnswers = answers;
globalThis.earlyCookies = document.cookie;

function keep(path: string, asked: Promise<Response>, locale?: string): Promise<Reply> {
  const reply = asked
    .then(async (answer) => {
      return { status: answer.status, header: (name: string) => answer.headers.get(name), text: await answer.text() };
    })
    .catch(() => ({ status: 0, header: () => null, text: "" }));
  answers[path] = { reply, locale };
  return reply;
}

/** `locale` where the answer depends on it. */
export const ask = (path: string, locale?: string): Promise<Reply> => {
  const headers = { Accept: "text/ini", ...(locale && { "X-Locale": locale }) };
  return keep(path, fetch(`${path}?cp=${Math.random()}`, { headers }), locale);
};

/** One of the client's own files. */
export const askFile = (path: string, version?: string): Promise<Reply> => keep(path, fetch(`${path}?ver=${version}`));

export const valueIn = ({ text }: Reply, name: string): string | undefined =>
  new RegExp(`^${name}:\\w+=(.*)`, "m").exec(text)?.[1]?.trim();
