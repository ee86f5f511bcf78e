import { clientFileUrl } from "../app/address.ts";

const soundElementId = "idOnlyOneInstanceBgSound";

/** Plays a sound, and stops the previous one. `bStart: false` only stops it. */
export function PlaySound({ bStart = true, src = clientFileUrl("/sounds/beep.mp3") } = {}): void {
  let soundElement = document.getElementById(soundElementId) as HTMLAudioElement | null;
  if (!soundElement) {
    soundElement = Object.assign(document.createElement("audio"), { id: soundElementId });
    document.body.append(soundElement);
  }
  if (!bStart) {
    soundElement.pause();
    return;
  }
  if (soundElement.getAttribute("src") !== src) soundElement.setAttribute("src", src);
  // browsers reject sounds before the first tap
  void soundElement.play().catch(() => {});
}
