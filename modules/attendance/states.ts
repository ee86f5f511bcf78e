/** The states of a day travel as one letter each. */
import { lpk } from "#client";
import type { StyledText } from "#forms";
import { MarkGridColumnBg } from "#records";

export const stateLetters = "NSEYTALHO";
/** Late, left early, absent. */
const isRed = (letter: string): boolean => "EYA".includes(letter);

/** Pages of others have null for none. */
type States = string | null | undefined;
const lettersOf = (states: States): string[] => [...(states ?? "")];

const titlesOf = (states: States): { letter: string; title: string }[] =>
  lettersOf(states)
    .filter((letter) => stateLetters.includes(letter))
    .map((letter) => ({ letter, title: lpk("hr_am.user.al.state_list", null, stateLetters.indexOf(letter)) }));

export const TranslateStates = (stStates?: States): string =>
  titlesOf(stStates)
    .map(({ title }) => title)
    .join(", ");

/** Only the words that need a look are red. */
export const TranslateStatesForEYA = (stStates?: States): StyledText =>
  titlesOf(stStates).flatMap(({ letter, title }, index) => [
    ...(index > 0 ? [", "] : []),
    isRed(letter) ? ({ text: title, tone: "no" } as const) : title,
  ]);

/** For lists of others, which take markup. */
export const inRed = (words: StyledText): string =>
  typeof words === "string"
    ? words
    : words.map((one) => (typeof one === "string" ? one : MarkGridColumnBg(one.text, "#ff0000"))).join("");

export const TranslateStatesNoneShowEYA = (stStates?: States): string =>
  TranslateStates(
    lettersOf(stStates)
      .filter((letter) => !isRed(letter))
      .join(""),
  );

export const MakeRedFlagStates = (stText: string, stStates?: States): StyledText =>
  lettersOf(stStates).some(isRed) ? [{ text: stText, tone: "no" }] : stText;
