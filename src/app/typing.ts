/** Tells whether the user is typing, so that nothing interrupts them. */
import { pause } from "../core/pause.ts";
import { inFlight } from "./in-flight.ts";

let lastInput = Number.NEGATIVE_INFINITY;
/** Pauses up to this many ms count as typing. */
const typingPause = 3000;

globalThis.document?.addEventListener(
  "input",
  ({ isTrusted }) => {
    if (isTrusted) lastInput = performance.now();
  },
  true,
);

/** The single-line field that the user has submitted with Enter, until another key is pressed. */
let submitted: EventTarget | null = null;
const noteSubmit = ({ key, keyCode, target }: KeyboardEvent): void => {
  // keyCode 229 means IME composition: this Enter confirms a word and submits nothing
  submitted = key === "Enter" && keyCode !== 229 && target instanceof HTMLInputElement ? target : null;
};
globalThis.document?.addEventListener("keydown", noteSubmit, true);

/** True if the next key would go into a text, even if the last one was long ago. */
export function hasTextFocus(): boolean {
  const { activeElement } = document;
  return activeElement !== submitted && activeElement?.matches(":read-write") === true;
}

const typingTimeLeft = (): number => lastInput + typingPause - performance.now();

export const isTyping = (): boolean => typingTimeLeft() > 0;

/** Call it before a reload that the user hasn't asked for. Requests in flight are waited for at most `timeout` ms. */
export async function waitUntilIdle(timeout: number): Promise<void> {
  do {
    while (isTyping()) await pause(typingTimeLeft());
    await inFlight.whenDone(timeout);
  } while (isTyping());
}
