import { CMarkDownEditor as Editor, type EditorOptions } from "../../discussion/markdown-editor.ts";
import { makeApp } from "../../ui/make-app.ts";

/** For pages of others: builds itself into an element of theirs. Its text can be set at once, the text area comes with its script. */
export class CMarkDownEditor extends Editor {
  constructor({ renderTo, ...options }: EditorOptions & { renderTo?: string } = {}) {
    super(options);
    void this.build(renderTo ? document.getElementById(renderTo) : document.body);
  }

  private async build(place: Element | null): Promise<void> {
    const { default: view } = await import("../../discussion/MarkdownEditor.vue");
    const host = document.createElement("div");
    place?.append(host);
    makeApp(view, { editor: this }).mount(host);
  }
}
