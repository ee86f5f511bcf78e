import ChoiceSheet from "./ChoiceSheet.vue";
import { makeApp } from "./make-app.ts";

/** Asks with a sheet of choices, for code without a view of its own; nothing when the user leaves it. */
export function choose<V>(choices: readonly { value: V; text: string }[]): Promise<V | undefined> {
  return new Promise((resolve) => {
    const sheet = makeApp(ChoiceSheet, {
      choices,
      onChoose: resolve,
      // comes before the choice
      onClose: () =>
        setTimeout(() => {
          sheet.unmount();
          resolve(undefined);
        }),
    });
    sheet.mount(document.createElement("div"));
  });
}
