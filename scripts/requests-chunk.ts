/**
 * Most people open "Request and Approval" first. All code of that view is in one chunk, because a dozen small ones would
 * load one after the other. The main page prefetches it while the main list is being built, and runs it when the view loads.
 */
import { resolve } from "node:path";
import type { Plugin, Rolldown } from "vite";

const requestsChunkName = "requests";
const mainPageFile = resolve("src/shell/main/main.ts");
const requestPanelFile = resolve("src/workflow/panel/workflow-panel.ts");

type ModuleGraph = Pick<Rolldown.ChunkingContext, "getModuleInfo">;

/** Returns a source file with all files that it imports statically, also indirectly. */
function collectImports(graph: ModuleGraph, start: string, collectedFiles = new Set<string>()): Set<string> {
  if (!collectedFiles.has(start)) {
    collectedFiles.add(start);
    for (const id of graph.getModuleInfo(start)?.importedIds ?? []) collectImports(graph, id, collectedFiles);
  }
  return collectedFiles;
}

/** One chunk for the page, and one for the requests view. The bundler splits the rest. */
export function makeChunkGroups(): Rolldown.CodeSplittingGroup[] {
  let requestsChunkFiles: Set<string> | undefined;
  const requestsGroup: Rolldown.CodeSplittingGroup = {
    debugName: requestsChunkName,
    includeDependenciesRecursively: false,
    name(id, graph) {
      if (!requestsChunkFiles) {
        const pageFiles = collectImports(graph, mainPageFile);
        requestsChunkFiles = new Set(
          [...collectImports(graph, requestPanelFile)].filter((part) => !pageFiles.has(part)),
        );
      }
      return requestsChunkFiles.has(id) ? requestsChunkName : null;
    },
  };
  // without this group, the page's code would be split into thirty chunks
  return [{ name: "page", tags: ["$initial"], includeDependenciesRecursively: false, priority: 1 }, requestsGroup];
}

/** Placeholder in the page for the chunk's file name. */
export const requestsViewScriptPlaceholder = "script of the requests";

export const requestsChunkPrefetchPlugin: Plugin = {
  name: "fetch-requests",
  transformIndexHtml: {
    order: "post",
    /** Puts the chunk's file name into the page. */
    handler(html, { bundle }) {
      if (!bundle || !html.includes(requestsViewScriptPlaceholder)) return html;
      const script = Object.keys(bundle).find((file) => new RegExp(`/${requestsChunkName}-[^/]*\\.js$`).test(file));
      if (!script) throw new Error("The requests have no script of their own");
      return html.replace(requestsViewScriptPlaceholder, script.replace(/^mobile\//, ""));
    },
  },
};
