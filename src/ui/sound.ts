import { fileUrl } from "../app/address.ts";

const elementId = "idOnlyOneInstanceBgSound";

/** Plays a sound, and stops the previous one. `bStart: false` only stops it. */
export function PlaySound({ bStart = true, src = fileUrl("/sounds/beep.mp3") } = {}): void {
  let sound = document.getElementById(elementId) as HTMLAudioElement | null;
  if (!sound) {
    sound = Object.assign(document.createElement("audio"), { id: elementId });
    document.body.append(sound);
  }
  if (!bStart) {
    sound.pause();
    return;
  }
  if (sound.getAttribute("src") !== src) sound.setAttribute("src", src);
  // browsers reject sounds before the first tap
  void sound.play().catch(() => {});
}
