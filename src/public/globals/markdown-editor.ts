import { makeVueApp } from "../../ui/make-app.ts";
import { CMarkDownEditor as Editor, type EditorOptions } from "../../ui/markdown-editor.ts";

/** The editor for third-party code. It adds its view to an element. The text can be set before the view has loaded. */
export class CMarkDownEditor extends Editor {
  constructor({ renderTo, ...options }: EditorOptions & { renderTo?: string } = {}) {
    super(options);
    void this.createView(renderTo ? document.getElementById(renderTo) : document.body);
  }

  private async createView(place: Element | null): Promise<void> {
    const { default: view } = await import("../../ui/MarkdownEditor.vue");
    const viewContainer = document.createElement("div");
    place?.append(viewContainer);
    makeVueApp(view, { editor: this }).mount(viewContainer);
  }
}
