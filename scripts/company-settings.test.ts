/*
 * Tests how a company's settings and about texts enter the build, with real files in a temporary
 * project folder. The tests share that folder and run in order: the first needs it without a
 * settings.json, and the later ones overwrite the file before they read it. The client's folder
 * lies inside the project's, so one removal at the end clears both.
 */
import { mkdir, readFile, rm, writeFile } from "node:fs/promises";
import { afterAll, beforeAll, expect, it } from "vitest";
import { defaultSettings } from "../src/app/settings.ts";
import { copyAboutTexts, readCompanySettings } from "./company-settings.ts";

const project = `build/company-${process.pid}`;
const client = `${project}/dist`;
beforeAll(() => Promise.all([project, client].map((folder) => mkdir(`${folder}/about`, { recursive: true }))));
afterAll(() => rm(project, { recursive: true, force: true }));

it("settings that a company leaves out have default values, and a misspelt name stops the build", async () => {
  // No settings.json exists yet, so this covers a company without settings of its own.
  expect(await readCompanySettings(project)).toEqual(defaultSettings);
  await writeFile(`${project}/settings.json`, '{ "schemeTag": "AB02" }');
  expect(await readCompanySettings(project)).toEqual({ ...defaultSettings, schemeTag: "AB02" });
  await writeFile(`${project}/settings.json`, '{ "schemetag": "AB02" }');
  await expect(readCompanySettings(project)).rejects.toThrow("schemetag");
});

it("a text that would switch `allowEval` on by mistake stops the build", async () => {
  // The text "false" is truthy, so it would act like `true`.
  await writeFile(`${project}/settings.json`, '{ "allowEval": "false" }');
  await expect(readCompanySettings(project)).rejects.toThrow("allowEval");
  // other values that have always worked
  for (const settings of [{ allowEval: "true", mapKey: 12345, productSite: null }, { allowEval: "" }]) {
    // Apart from `allowEval`, only names are checked, so a number or null comes back unchanged.
    await writeFile(`${project}/settings.json`, JSON.stringify(settings));
    expect(await readCompanySettings(project)).toMatchObject(settings);
  }
});

it("settings in the place of earlier versions stop the build, which would ignore them", async () => {
  // Uses a folder of its own, because a file in the earlier place makes each read of that project
  // fail.
  const folder = `${project}/merged`;
  await mkdir(`${folder}/public/mobile`, { recursive: true });
  await writeFile(`${folder}/public/mobile/settings.json`, '{ "schemeTag": "AB02" }');
  await expect(readCompanySettings(folder)).rejects.toThrow("public/mobile/settings.json");
});

it("a company's text for the about page replaces the sample in its language only", async () => {
  for (const locale of ["en", "chs"]) await writeFile(`${client}/about/${locale}.htm`, "sample");
  // The project has no Chinese text, so copying must leave that sample as it is.
  await writeFile(`${project}/about/en.htm`, "own");
  await copyAboutTexts(client, project);
  const texts = ["en", "chs"].map((locale) => readFile(`${client}/about/${locale}.htm`, "utf8"));
  expect(await Promise.all(texts)).toEqual(["own", "sample"]);
});
