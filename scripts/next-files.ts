/**
 * Most people tap "Request and Approval" first. While the main list is being built the line is idle: the page fetches the
 * larger scripts of those requests then, and runs none of them before they are asked for.
 */
import type { Plugin, Rolldown } from "vite";

const next = "src/workflow/panel/workflow-panel.ts";
/** Characters. Smaller ones take less time than the processor needs to ask for them. */
const large = 20_000;

type Chunks = Map<string, Rolldown.OutputChunk>;

/** The scripts that one needs before it runs, and itself. */
function scriptsOf(chunks: Chunks, start: string, found = new Set<string>()): Set<string> {
  if (!found.has(start)) {
    found.add(start);
    for (const name of chunks.get(start)!.imports) scriptsOf(chunks, name, found);
  }
  return found;
}

export const nextFiles: Plugin = {
  name: "next-files",
  transformIndexHtml: {
    order: "post",
    handler(html, { bundle, chunk: page }) {
      const scripts = Object.values(bundle ?? {}).filter((one) => one.type === "chunk");
      const chunks: Chunks = new Map(scripts.map((one) => [one.fileName, one]));
      const start = scripts.find(({ facadeModuleId }) => facadeModuleId?.endsWith(next));
      if (!start || !page) return html;
      const known = scriptsOf(chunks, page.fileName);
      const isWanted = (name: string) => !known.has(name) && chunks.get(name)!.code.length > large;
      const files = [...scriptsOf(chunks, start.fileName)].filter(isWanted);
      const addresses = files.map((name) => name.replace(/^mobile\//, ""));
      return html.replace("/* next files */ []", () => JSON.stringify(addresses));
    },
  },
};
