import { clientFileUrl } from "../app/address.ts";

const soundElementId = "idOnlyOneInstanceBgSound";

/** The sound of new messages, as a path below the client's files. Third-party code may change it. */
export const defaultSound = { stReceiveMsgSrc: "/sounds/beep.mp3" };

/** Plays a sound, and stops the previous one. `bStart: false` only stops it. */
export function PlaySound({ bStart = true, src = clientFileUrl(defaultSound.stReceiveMsgSrc) } = {}): void {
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
