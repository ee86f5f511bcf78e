/** The states of a day travel as one letter each. */
import { lpk } from "#client";
import type { Words } from "#forms";
import { MarkGridColumnBg } from "#records";

export const stateLetters = "NSEYTALHO";
/** Late, left early, absent. */
const isRed = (letter: string): boolean => "EYA".includes(letter);

const titlesOf = (states: string): { letter: string; title: string }[] =>
  [...states]
    .filter((letter) => stateLetters.includes(letter))
    .map((letter) => ({ letter, title: lpk("hr_am.user.al.state_list", null, stateLetters.indexOf(letter)) }));

export const TranslateStates = (stStates = ""): string =>
  titlesOf(stStates)
    .map(({ title }) => title)
    .join(", ");

/** Only the words that need a look are red. */
export const TranslateStatesForEYA = (stStates = ""): Words =>
  titlesOf(stStates).flatMap(({ letter, title }, index) => [
    ...(index > 0 ? [", "] : []),
    isRed(letter) ? ({ text: title, tone: "no" } as const) : title,
  ]);

/** For lists of others, which take markup. */
export const inRed = (words: Words): string =>
  typeof words === "string"
    ? words
    : words.map((one) => (typeof one === "string" ? one : MarkGridColumnBg(one.text, "#ff0000"))).join("");

export const TranslateStatesNoneShowEYA = (stStates = ""): string =>
  TranslateStates([...stStates].filter((letter) => !isRed(letter)).join(""));

export const MakeRedFlagStates = (stText: string, stStates = ""): Words =>
  [...stStates].some(isRed) ? [{ text: stText, tone: "no" }] : stText;
