/*
 * Adds a module whose start-up task requests the titles of notes and keeps them in a shared model,
 * from which views read them. A row on the main page leads to the module.
 */
import { defineModule, models, Service } from "#client";
import { rows, text } from "#records";
import module from "./module.json";

export const note = { id: text("ID"), title: text("Title") };

export class NotesMgr extends Service {
  apiPath = "E2E/Notes";
  titles: string[] = [];
  /**
   * Each response replaces the whole array, which is empty before the first one.
   */
  RetriveList = this.defineRequest("GET RetriveList", undefined, (response) => {
    this.titles = rows("Content", note)
      .read(response, "")
      .map(({ title }) => title);
  });
}

declare global {
  interface ModuleModels {
    notes: NotesMgr;
  }
}

defineModule({
  ...module,
  models: () => ({ notes: new NotesMgr() }),
  startUp: [() => models().notes?.RetriveList(null, null, { bShowLoadMask: false })],
  mainRow: {
    id: "idListNotes",
    title: "e2e.Notes",
    icon: "icon-xinwen",
    order: 2000,
    window: "#req_apv.",
  },
});
