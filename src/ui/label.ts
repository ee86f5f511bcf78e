import { lpk } from "../app/lpk.ts";

/** "State" becomes "State:", with the colon of the user's language. */
export const addColon = (title: string): string => lpk("{LABEL}:", { LABEL: title });

/** "State:" becomes "State", for labels without a value. */
export const removeColon = (label: string): string => label.replace(/\s*[:：]$/, "");

/** Adds the space between a label and its value, except after a Chinese colon, which includes it. */
export const addSpaceAfterLabel = (label: string): string => (label.endsWith("：") ? label : `${label} `);
