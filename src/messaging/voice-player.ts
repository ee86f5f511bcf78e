/*
 * Plays one voice message at a time through a single audio element that is created on first use. A
 * tap goes through `playOrStop`, which stops the current sound before another begins, and the end
 * of a sound leads back there for the next message. `state.playing` is what views can watch.
 */
import { shallowReactive } from "vue";
import { attachmentUrl } from "../app/address.ts";
import type { CImMsg } from "./conversation.ts";
import { messageKindOf } from "./message-text.ts";

/** Plays a voice message and then those that follow it directly. */
export class VoicePlayer {
  readonly state = shallowReactive({ playing: null as CImMsg | null });
  private audioElement: HTMLAudioElement | null = null;

  /** @param getCurrentMessages returns the messages on the screen; more may have arrived when the sound ends */
  playOrStop(message: CImMsg, getCurrentMessages: () => readonly CImMsg[]): void {
    // Read before `stop()`, which clears it; otherwise a tap on the playing message would start it
    // again.
    const wasPlaying = this.state.playing === message;
    this.stop();
    if (!wasPlaying) this.playMessage(message, getCurrentMessages);
  }

  private playMessage(message: CImMsg, getCurrentMessages: () => readonly CImMsg[]): void {
    this.audioElement ??= Object.assign(new Audio(), { preload: "metadata" });
    this.audioElement.src = attachmentUrl(message.attachmentId);
    this.state.playing = message;
    // With two voice messages and then a text, the first starts the second, and the second starts
    // nothing. A message that has left the list has index -1, which would select the first one,
    // hence the check with `includes`.
    const playNext = () => {
      this.stop();
      const messages = getCurrentMessages();
      const nextMessage = messages[messages.indexOf(message) + 1];
      if (
        messages.includes(message) &&
        nextMessage &&
        messageKindOf(nextMessage) === "voice" &&
        !nextMessage.bSendFailure
      )
        this.playOrStop(nextMessage, getCurrentMessages);
    };
    this.audioElement.onended = playNext;
    this.audioElement.onerror = () => this.stop();
    void this.audioElement.play().catch((error: Error) => {
      // AbortError: another message was started
      if (error.name !== "AbortError") this.stop();
    });
  }

  stop(): void {
    this.state.playing = null;
    if (!this.audioElement) return;
    this.audioElement.pause();
    this.audioElement.currentTime = 0;
  }
}
