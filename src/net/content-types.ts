/** In which form a request carries its config tree. */
export const MIMETYPE = { INI: "text/ini", JSON: "application/json" } as const;
