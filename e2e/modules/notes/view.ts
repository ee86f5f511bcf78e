import { reactive } from "vue";
import { models } from "#client";
import { defineView, type Panel, panelComponent } from "#forms";
import module from "./module.json";
import NotesList from "./NotesList.vue";

class NotesPanel implements Panel {
  name = "Notes";
  component = panelComponent(NotesList);
  state = reactive({ titles: [] as string[], chosen: "" });

  async LoadFirst(): Promise<void> {
    this.state.titles = models().notes?.titles ?? [];
  }
}

export type { NotesPanel };

defineView(module.name, { panel: () => new NotesPanel() });
