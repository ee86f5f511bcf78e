/** The one way for markup from elsewhere into the page: posts, notices, documents, the about page. */
import DOMPurify from "dompurify";
import { place, serverUrl } from "../app/address.ts";
import "./server-calls.ts";

const options = { FORBID_TAGS: ["style", "form", "input", "button", "textarea", "select"], FORBID_ATTR: ["style"] };

export const sanitize = (markup: string): string => DOMPurify.sanitize(markup, options);

const atServer = (address: string): string => {
  const base = new URL(serverUrl("/"), location.href);
  const isFine = address.startsWith("/") && !place.serverBase;
  return isFine || !URL.canParse(address, base.href) ? address : new URL(address, base).href;
};

/** An address may hold commas, but not at its ends. */
const sourceSetEntry = /([^\s,](?:\S*[^\s,])?)(\s+[^\s,]+)?\s*(?:,|$)/g;

const sourceSetAtServer = (list: string): string =>
  [...list.matchAll(sourceSetEntry)].map(([, address = "", size = ""]) => atServer(address) + size).join(", ");

/** Markup of the server's own pages: its pictures come from the server too. */
export function serverMarkup(markup: string): string {
  const body = new DOMParser().parseFromString(markup, "text/html").body;
  for (const element of body.querySelectorAll("[src]"))
    element.setAttribute("src", atServer(element.getAttribute("src")!));
  for (const element of body.querySelectorAll("[srcset]")) {
    element.setAttribute("srcset", sourceSetAtServer(element.getAttribute("srcset")!));
  }
  return sanitize(body.innerHTML);
}
