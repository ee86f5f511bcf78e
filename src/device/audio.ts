/** Plays audio attachments, one at a time. */
import { clientFileUrl } from "../app/address.ts";
import { GlobalErrorHandler } from "../app/boxes.ts";
import { pageUi } from "../app/page-ui.ts";
import type { AttachedFile, Phone } from "../app/phone.ts";
import { LatestOnly } from "../core/latest-only.ts";
import { downloadIfNeeded, rememberTemporaryFile } from "./downloads.ts";
import { errorTextOf, urlOfPhoneFile } from "./native.ts";

type StateListener = Parameters<Phone["playOrPauseAudio"]>[1];

/**
 * Set only when the file is on the phone and its start is still the newest. A paused or finished
 * sound stays here, so that the next tap on the same attachment plays the same element again.
 */
let player: { id: string; audio: HTMLAudioElement } | null = null;
const playbackTracker = new LatestOnly(); // only the latest sound may play

export function stopAudio(): void {
  playbackTracker.cancel();
  player?.audio.pause();
  player = null;
}

/**
 * A paused sound goes on where it stopped, and one that has ended begins again. The listener gets
 * null for a pause and the id for playing.
 */
function togglePlayback({ id, audio }: NonNullable<typeof player>, onChange: StateListener): Promise<void> {
  if (!audio.paused) {
    audio.pause();
    onChange(null);
    return Promise.resolve();
  }
  onChange(id);
  return audio.play();
}

async function startPlayback(file: AttachedFile, onChange: StateListener): Promise<void> {
  stopAudio();
  // Must come after `stopAudio`, which cancels the tracker and would otherwise end this start as
  // well.
  const isNewestPlayback = playbackTracker.start();
  const path = await downloadIfNeeded(file).catch((error) => {
    // A failed download is reported only if the user hasn't started or stopped another sound
    // meanwhile; the null then ends this start.
    if (isNewestPlayback()) pageUi.alert(errorTextOf(error));
    return null;
  });
  // Checked again after the wait, because a newer start or a stop during the download must not be
  // followed by this sound.
  if (path === null || !isNewestPlayback()) return;
  const audio = new Audio(urlOfPhoneFile(path));
  const newPlayer = { id: file.attId, audio };
  player = newPlayer;
  const notifyEnd = ({ type }: Event) => {
    // Late events of a replaced sound are dropped; they would otherwise show the new one as ended.
    // The second argument is true after an error.
    if (player === newPlayer) onChange(null, type === "error");
  };
  Object.assign(audio, { onended: notifyEnd, onerror: notifyEnd });
  void rememberTemporaryFile(file.attId, path);
  await audio.play();
  // Reached only if `play` succeeds; if it is refused, the caller gets the rejection and no id is
  // reported.
  onChange(file.attId);
}

export const playOrPauseAudio: Phone["playOrPauseAudio"] = (file, onChange) =>
  player?.id === file.attId ? togglePlayback(player, onChange) : startPlayback(file, onChange);

let messageSound: HTMLAudioElement | null = null;

/** Plays the sound of a new message. */
export function playMessageSound(): void {
  messageSound?.pause();
  messageSound = new Audio(clientFileUrl("/sounds/beep.mp3"));
  messageSound.play().catch((error) => {
    // ignore AbortError: the next message has stopped this sound and started its own
    if (error.name !== "AbortError") GlobalErrorHandler(String(error));
  });
}

/** Returns the length in seconds; null if the player doesn't know it within 2 seconds. */
export function measureAudioSeconds(path: string): Promise<number | null> {
  const audio = Object.assign(new Audio(), { preload: "metadata", muted: true });
  return new Promise((resolve) => {
    const giveUpTimer = setTimeout(() => resolve(null), 2000);
    const resolveIfKnown = () => {
      // The duration is NaN before the metadata is loaded and can be Infinity while the length is
      // unknown, so a later `durationchange` gets another chance until the timer ends the wait.
      if (!Number.isFinite(audio.duration) || audio.duration <= 0) return;
      clearTimeout(giveUpTimer);
      audio.removeAttribute("src");
      resolve(audio.duration);
    };
    // The members are assigned in this order, so both handlers are in place before `src` starts
    // loading.
    Object.assign(audio, {
      onloadedmetadata: resolveIfKnown,
      ondurationchange: resolveIfKnown,
      src: urlOfPhoneFile(path),
    });
  });
}
