/**
 * Most people tap "Request and Approval" first. What that opens is one script: a dozen small ones would come one after the
 * other, and each waits for the line. The page fetches it while the main list is being built, when the line is idle; it
 * runs when it is asked for.
 */
import { resolve } from "node:path";
import type { Plugin, Rolldown } from "vite";

const name = "requests";
const page = resolve("src/shell/main/main.ts");
const panel = resolve("src/workflow/panel/workflow-panel.ts");

type Graph = Pick<Rolldown.ChunkingContext, "getModuleInfo">;

/** A module and what it imports, but not what it loads later. */
function partsOf(graph: Graph, start: string, found = new Set<string>()): Set<string> {
  if (!found.has(start)) {
    found.add(start);
    for (const id of graph.getModuleInfo(start)?.importedIds ?? []) partsOf(graph, id, found);
  }
  return found;
}

/** The page's own script, and the one for requests. Whatever else there is goes as the bundler likes. */
export function twoParts(): Rolldown.CodeSplittingGroup[] {
  let parts: Set<string> | undefined;
  const requests: Rolldown.CodeSplittingGroup = {
    debugName: name,
    includeDependenciesRecursively: false,
    name(id, graph) {
      if (!parts) {
        const onPage = partsOf(graph, page);
        parts = new Set([...partsOf(graph, panel)].filter((part) => !onPage.has(part)));
      }
      return parts.has(id) ? name : null;
    },
  };
  // unless it is a part as well, the page would come as thirty scripts
  return [{ name: "page", tags: ["$initial"], includeDependenciesRecursively: false, priority: 1 }, requests];
}

/** Stands in the page until the script has its name. */
export const requestsMark = "script of the requests";

export const fetchRequests: Plugin = {
  name: "fetch-requests",
  transformIndexHtml: {
    order: "post",
    handler(html, { bundle }) {
      if (!bundle || !html.includes(requestsMark)) return html;
      const script = Object.keys(bundle).find((file) => new RegExp(`/${name}-[^/]*\\.js$`).test(file));
      if (!script) throw new Error("The requests have no script of their own");
      return html.replace(requestsMark, script.replace(/^mobile\//, ""));
    },
  },
};
