/** True for `npm start`. Its build has source maps, and is in a folder of its own: companies install `dist/`. */
export const isForDevelopment = process.argv.includes("--development");

/** Folder of the built client. */
export const clientFolder = isForDevelopment ? "build/development" : "dist";
