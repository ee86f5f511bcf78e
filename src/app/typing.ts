import { pause } from "../core/pause.ts";
import { inFlight } from "./in-flight.ts";

/** Whoever is writing is not to be disturbed: what comes by itself waits for a pause, or keeps out of the way. */
let lastStroke = Number.NEGATIVE_INFINITY;
/** People think between two words, and look for a letter. */
const thinking = 3000;

const noteStroke = ({ isTrusted }: Event): void => {
  if (isTrusted) lastStroke = performance.now();
};
globalThis.document?.addEventListener("input", noteStroke, true);

/** A line that Enter has sent off: its author waits for what comes of it. */
let sent: EventTarget | null = null;
const noteSent = ({ key, keyCode, target }: KeyboardEvent): void => {
  // 229 is the input method's: it ends a word
  sent = key === "Enter" && keyCode !== 229 && target instanceof HTMLInputElement ? target : null;
};
globalThis.document?.addEventListener("keydown", noteSent, true);

/** The cursor stands in a text: the next letters belong there, also after a long thought. */
export function hasTextFocus(): boolean {
  const { activeElement } = document;
  return activeElement !== sent && activeElement?.matches(":read-write") === true;
}

const pauseLeft = (): number => lastStroke + thinking - performance.now();

export const isTyping = (): boolean => pauseLeft() > 0;

/**
 * For whatever ends the page without being asked: nobody is in the middle of a word, and what is on its way has arrived,
 * or takes longer than that.
 */
export async function waitUntilIdle(patience: number): Promise<void> {
  do {
    while (isTyping()) await pause(pauseLeft());
    await inFlight.whenDone(patience);
  } while (isTyping());
}
