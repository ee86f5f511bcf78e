/** Content types of config trees. */
export const MIMETYPE = { INI: "text/ini", JSON: "application/json" } as const;
