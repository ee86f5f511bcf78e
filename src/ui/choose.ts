import ChoiceSheet from "./ChoiceSheet.vue";
import { makeVueApp } from "./make-app.ts";

/** Opens a sheet of choices, for code that has no view. Resolves to undefined if the user closes it. */
export function chooseFromSheet<V>(choices: readonly { value: V; text: string }[]): Promise<V | undefined> {
  return new Promise((resolve) => {
    const sheet = makeVueApp(ChoiceSheet, {
      choices,
      onChoose: resolve,
      // wait for `choose`, which is emitted after `close`
      onClose: () =>
        setTimeout(() => {
          sheet.unmount();
          resolve(undefined);
        }),
    });
    sheet.mount(document.createElement("div"));
  });
}
