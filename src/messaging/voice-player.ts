import { shallowReactive } from "vue";
import { attachmentUrl } from "../app/address.ts";
import type { CImMsg } from "./conversation.ts";
import { kindOf } from "./message-text.ts";

/** Plays a voice message and then those that follow it directly. */
export class VoicePlayer {
  readonly state = shallowReactive({ playing: null as CImMsg | null });
  private audio: HTMLAudioElement | null = null;

  /** @param messagesNow returns the messages on the screen; more may have arrived when the sound ends */
  tap(message: CImMsg, messagesNow: () => readonly CImMsg[]): void {
    const wasPlaying = this.state.playing === message;
    this.StopPlayAudio();
    if (!wasPlaying) this.StartPlayAudio(message, messagesNow);
  }

  private StartPlayAudio(message: CImMsg, messagesNow: () => readonly CImMsg[]): void {
    this.audio ??= Object.assign(new Audio(), { preload: "metadata" });
    this.audio.src = attachmentUrl(message.attachment);
    this.state.playing = message;
    const end = () => {
      this.StopPlayAudio();
      const all = messagesNow();
      const next = all[all.indexOf(message) + 1];
      if (all.includes(message) && next && kindOf(next) === "voice" && !next.bSendFailure) this.tap(next, messagesNow);
    };
    this.audio.onended = end;
    this.audio.onerror = () => this.StopPlayAudio();
    void this.audio.play().catch((error: Error) => {
      // AbortError: another message was started
      if (error.name !== "AbortError") this.StopPlayAudio();
    });
  }

  StopPlayAudio(): void {
    this.state.playing = null;
    if (!this.audio) return;
    this.audio.pause();
    this.audio.currentTime = 0;
  }
}
