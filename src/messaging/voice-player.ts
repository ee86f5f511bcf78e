import { shallowReactive } from "vue";
import { attachmentUrl } from "../app/address.ts";
import type { CImMsg } from "./conversation.ts";
import { messageKindOf } from "./message-text.ts";

/** Plays a voice message and then those that follow it directly. */
export class VoicePlayer {
  readonly state = shallowReactive({ playing: null as CImMsg | null });
  private audio: HTMLAudioElement | null = null;

  /** @param getCurrentMessages returns the messages on the screen; more may have arrived when the sound ends */
  playOrStop(message: CImMsg, getCurrentMessages: () => readonly CImMsg[]): void {
    const wasPlaying = this.state.playing === message;
    this.stop();
    if (!wasPlaying) this.play(message, getCurrentMessages);
  }

  private play(message: CImMsg, getCurrentMessages: () => readonly CImMsg[]): void {
    this.audio ??= Object.assign(new Audio(), { preload: "metadata" });
    this.audio.src = attachmentUrl(message.attachmentId);
    this.state.playing = message;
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
