import { lpk } from "../app/lpk.ts";

/** "State" as it stands before its value: each language has its own colon. */
export const asLabel = (title: string): string => lpk("{LABEL}:", { LABEL: title });

/** "State:" where no value follows. */
export const asTitle = (label: string): string => label.replace(/\s*[:：]$/, "");

/** A wide colon brings its own space. */
export const beforeValue = (label: string): string => (label.endsWith("：") ? label : `${label} `);
