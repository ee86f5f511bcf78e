/**
 * Most people open "Request and Approval" first. All code of that view is in one chunk, because a dozen small ones would
 * load one after the other. The main page prefetches it while the main list is being built, and runs it when the view loads.
 */
import { resolve } from "node:path";
import type { Plugin, Rolldown } from "vite";

const name = "requests";
const page = resolve("src/shell/main/main.ts");
const panel = resolve("src/workflow/panel/workflow-panel.ts");

type Graph = Pick<Rolldown.ChunkingContext, "getModuleInfo">;

/** Returns a source file with all files that it imports statically, also indirectly. */
function partsOf(graph: Graph, start: string, found = new Set<string>()): Set<string> {
  if (!found.has(start)) {
    found.add(start);
    for (const id of graph.getModuleInfo(start)?.importedIds ?? []) partsOf(graph, id, found);
  }
  return found;
}

/** One chunk for the page, and one for the requests view. The bundler splits the rest. */
export function chunkGroups(): Rolldown.CodeSplittingGroup[] {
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
  // without this group, the page's code would be split into thirty chunks
  return [{ name: "page", tags: ["$initial"], includeDependenciesRecursively: false, priority: 1 }, requests];
}

/** Placeholder in the page for the chunk's file name. */
export const requestsChunkPlaceholder = "script of the requests";

export const prefetchRequestsChunk: Plugin = {
  name: "fetch-requests",
  transformIndexHtml: {
    order: "post",
    handler(html, { bundle }) {
      if (!bundle || !html.includes(requestsChunkPlaceholder)) return html;
      const script = Object.keys(bundle).find((file) => new RegExp(`/${name}-[^/]*\\.js$`).test(file));
      if (!script) throw new Error("The requests have no script of their own");
      return html.replace(requestsChunkPlaceholder, script.replace(/^mobile\//, ""));
    },
  },
};
