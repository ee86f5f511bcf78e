import { shallowReactive } from "vue";
import { attachmentUrl } from "../app/address.ts";
import type { CImMsg } from "./conversation.ts";
import { kindOf } from "./message-text.ts";

/** Plays a voice message and then those that follow it directly. */
export class VoicePlayer {
  readonly state = shallowReactive({ playing: null as CImMsg | null });
  private audio: HTMLAudioElement | null = null;

  /** @param messagesNow returns the messages on the screen; more may have arrived when the sound ends */
  toggle(message: CImMsg, messagesNow: () => readonly CImMsg[]): void {
    const wasPlaying = this.state.playing === message;
    this.stop();
    if (!wasPlaying) this.play(message, messagesNow);
  }

  private play(message: CImMsg, messagesNow: () => readonly CImMsg[]): void {
    this.audio ??= Object.assign(new Audio(), { preload: "metadata" });
    this.audio.src = attachmentUrl(message.attachmentId);
    this.state.playing = message;
    const playNext = () => {
      this.stop();
      const messages = messagesNow();
      const nextMessage = messages[messages.indexOf(message) + 1];
      if (messages.includes(message) && nextMessage && kindOf(nextMessage) === "voice" && !nextMessage.bSendFailure)
        this.toggle(nextMessage, messagesNow);
    };
    this.audio.onended = playNext;
    this.audio.onerror = () => this.stop();
    void this.audio.play().catch((error: Error) => {
      // AbortError: another message was started
      if (error.name !== "AbortError") this.stop();
    });
  }

  stop(): void {
    this.state.playing = null;
    if (!this.audio) return;
    this.audio.pause();
    this.audio.currentTime = 0;
  }
}
