/** Tells whether the user is typing, so that nothing interrupts them. */
import { pause } from "../core/pause.ts";
import { workInFlight } from "./in-flight.ts";

let lastInputTime = Number.NEGATIVE_INFINITY;
/** In ms. During a shorter pause, the user is still considered to be typing. */
const maxTypingPauseMs = 3000;

globalThis.document?.addEventListener(
  "input",
  ({ isTrusted }) => {
    if (isTrusted) lastInputTime = performance.now();
  },
  true,
);

/** The single-line field that the user has submitted with Enter, until another key is pressed. */
let submittedField: EventTarget | null = null;
const updateSubmittedField = ({ key, keyCode, target }: KeyboardEvent): void => {
  // keyCode 229 means IME composition: this Enter confirms a word and submits nothing
  submittedField = key === "Enter" && keyCode !== 229 && target instanceof HTMLInputElement ? target : null;
};
globalThis.document?.addEventListener("keydown", updateSubmittedField, true);

/** True if a text field has the focus, unless the user has just submitted it. */
export function hasTextFocus(): boolean {
  const { activeElement } = document;
  return activeElement !== submittedField && activeElement?.matches(":read-write") === true;
}

const getMsUntilTypingEnds = (): number => lastInputTime + maxTypingPauseMs - performance.now();

export const isTyping = (): boolean => getMsUntilTypingEnds() > 0;

/**
 * Call this before an automatic reload. It waits while the user types, and at most `timeout` ms for requests in flight.
 */
export async function waitUntilTypingAndRequestsEnd(timeout: number): Promise<void> {
  do {
    while (isTyping()) await pause(getMsUntilTypingEnds());
    await workInFlight.waitUntilDone(timeout);
  } while (isTyping());
}
