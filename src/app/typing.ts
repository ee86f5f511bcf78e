/** Whoever is writing is not to be disturbed: what comes by itself waits for a pause, or keeps out of the way. */
let lastStroke = Number.NEGATIVE_INFINITY;
/** People think between two words, and look for a letter. */
const thinking = 3000;

const noteStroke = ({ isTrusted }: Event): void => {
  if (isTrusted) lastStroke = performance.now();
};
globalThis.document?.addEventListener("input", noteStroke, true);

const pauseLeft = (): number => lastStroke + thinking - performance.now();

export const isTyping = (): boolean => pauseLeft() > 0;

/** Comes at once when nobody writes. */
export async function typingPaused(): Promise<void> {
  while (isTyping()) await new Promise((resolve) => setTimeout(resolve, pauseLeft()));
}
