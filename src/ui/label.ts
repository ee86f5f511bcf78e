import { lpk } from "../app/lpk.ts";

/** "State" as it stands before its value: each language has its own colon. */
export const withColon = (title: string): string => lpk("{LABEL}:", { LABEL: title });

/** "State:" where no value follows. */
export const withoutColon = (label: string): string => label.replace(/\s*[:：]$/, "");

/** A wide colon brings its own space. */
export const labelBeforeValue = (label: string): string => (label.endsWith("：") ? label : `${label} `);
