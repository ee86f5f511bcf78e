import { makeVueApp } from "../../ui/make-app.ts";
import RecordingScreen from "./RecordingScreen.vue";
import "vant/es/button/index.css";

/** Shows that the phone is recording, until the user ends it or the time is over. Resolves to false if the user cancels it. */
export function showRecordingScreen(seconds: number): Promise<boolean> {
  return new Promise((resolve) => {
    const container = document.createElement("div");
    const screen = makeVueApp(RecordingScreen, {
      seconds,
      onEnd(isWanted: boolean) {
        screen.unmount();
        container.remove();
        resolve(isWanted);
      },
    });
    document.body.append(container);
    screen.mount(container);
  });
}
