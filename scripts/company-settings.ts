/** Reads what a company adds to the build: settings.json and about/ in the project's folder. docs/deploy.md describes them. */
import { existsSync } from "node:fs";
import { cp, readFile } from "node:fs/promises";
import { join } from "node:path";
import { defaultSettings, type Settings } from "../src/app/settings.ts";

/** Throws if a name isn't a setting: with a misspelt `schemeTag`, every password would be wrong. */
function parseSettings(text: string): Partial<Settings> {
  const settings = JSON.parse(text);
  // any text but "" would switch it on, also "false". The text "true" has always worked
  if (typeof settings.allowEval === "string" && !["", "true"].includes(settings.allowEval))
    throw new Error(`allowEval must be true or false without quotes, not "${settings.allowEval}"`);
  const unknownNames = Object.keys(settings).filter((name) => !Object.hasOwn(defaultSettings, name));
  if (unknownNames.length === 0) return settings;
  throw new Error(
    `there is no setting ${unknownNames.join(", ")}. Known are ${Object.keys(defaultSettings).join(", ")}`,
  );
}

/** Place of the settings in earlier versions. After a merge, a company's changed file is still there. */
const earlierSettingsPath = "public/mobile/settings.json";

/** Returns the company's settings, with default values for those that it leaves out. */
export async function readCompanySettings(projectFolder = "."): Promise<Settings> {
  if (existsSync(join(projectFolder, earlierSettingsPath)))
    throw new Error(`Move ${earlierSettingsPath} to the project's folder: the build now reads settings.json there.`);
  const path = join(projectFolder, "settings.json");
  if (!existsSync(path)) return defaultSettings;
  const text = await readFile(path, "utf8");
  try {
    return { ...defaultSettings, ...parseSettings(text) };
  } catch (error) {
    throw new Error(`settings.json: ${(error as Error).message}`);
  }
}

/** Replaces the sample texts of "About..." with the company's own. */
export async function copyAboutTexts(clientFolder: string, projectFolder = "."): Promise<void> {
  const aboutFolder = join(projectFolder, "about");
  if (existsSync(aboutFolder)) await cp(aboutFolder, join(clientFolder, "about"), { recursive: true });
}
