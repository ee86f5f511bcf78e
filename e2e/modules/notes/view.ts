/*
 * Shows the titles of the notes in a panel and in an addition to the user details. Both read the
 * shared model and send no request themselves.
 */
import { h, reactive } from "vue";
import { lpk, models, RegistUserDetailTopBtn } from "#client";
import { defineView, markComponentRaw, type Panel } from "#forms";
import module from "./module.json";
import NotesList from "./NotesList.vue";

class NotesPanel implements Panel {
  name = "Notes";
  component = markComponentRaw(NotesList);
  state = reactive({ titles: [] as string[], chosen: "" });

  async LoadFirst(): Promise<void> {
    // Falls back to an empty list if the module has no model.
    this.state.titles = models().notes?.titles ?? [];
  }
}

export type { NotesPanel };

RegistUserDetailTopBtn({
  nTag: 4000,
  text: lpk("e2e.Notes"),
  component: () => h("p", { id: "idOwnNotes" }, models().notes?.titles.join()),
});
defineView(module.name, { panel: () => new NotesPanel() });
