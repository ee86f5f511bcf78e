/** Our server never answers with a page: a proxy or a hotel does, in its place. */
import { isHtml, type Reply } from "../app/reply.ts";

const tooLarge = 413;

/** What such a page means, as a key of the language pack; "" for any other answer. It has the same words everywhere. */
export function foreignHtmlError({ status, header, text }: Reply): string {
  const isOurs = status !== 200 && header("X-HelpID") !== null;
  if (isOurs || !isHtml(text)) return "";
  return status === tooLarge ? "err.websvo.too_large" : "err.network.foreign";
}
