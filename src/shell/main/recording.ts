import { makeApp } from "../../ui/make-app.ts";
import RecordingScreen from "./RecordingScreen.vue";
import "vant/es/button/index.css";

/** Shows that the phone is recording, until the user ends it or the time is over. Resolves to false if the user cancels it. */
export function showRecording(seconds: number): Promise<boolean> {
  return new Promise((resolve) => {
    const holder = document.createElement("div");
    const screen = makeApp(RecordingScreen, {
      seconds,
      onEnd(isWanted: boolean) {
        screen.unmount();
        holder.remove();
        resolve(isWanted);
      },
    });
    document.body.append(holder);
    screen.mount(holder);
  });
}
