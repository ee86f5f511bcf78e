/** Names of a day's states. Records have one letter for each state. */
import { lpk } from "#client";
import type { StyledText } from "#forms";
import { MarkGridColumnBg } from "#records";

export const stateLetters = "NSEYTALHO";
/** E: late, Y: left early, A: absent. */
const isProblem = (letter: string): boolean => "EYA".includes(letter);

/** Third-party pages also pass null. */
type States = string | null | undefined;
const lettersOf = (states: States): string[] => [...(states ?? "")];

const statesOf = (states: States): { letter: string; title: string }[] =>
  lettersOf(states)
    .filter((letter) => stateLetters.includes(letter))
    .map((letter) => ({ letter, title: lpk("hr_am.user.al.state_list", null, stateLetters.indexOf(letter)) }));

export const TranslateStates = (stStates?: States): string =>
  statesOf(stStates)
    .map(({ title }) => title)
    .join(", ");

/** Only late, early and absent are red. */
export const TranslateStatesForEYA = (stStates?: States): StyledText =>
  statesOf(stStates).flatMap(({ letter, title }, index) => [
    ...(index > 0 ? [", "] : []),
    isProblem(letter) ? ({ text: title, tone: "no" } as const) : title,
  ]);

/** Converts a text to HTML for the lists of third-party pages. */
export const toMarkup = (text: StyledText): string =>
  typeof text === "string"
    ? text
    : text.map((one) => (typeof one === "string" ? one : MarkGridColumnBg(one.text, "#ff0000"))).join("");

export const TranslateStatesNoneShowEYA = (stStates?: States): string =>
  TranslateStates(
    lettersOf(stStates)
      .filter((letter) => !isProblem(letter))
      .join(""),
  );

export const MakeRedFlagStates = (stText: string, stStates?: States): StyledText =>
  lettersOf(stStates).some(isProblem) ? [{ text: stText, tone: "no" }] : stText;
