/** Creates the globals that the scripts of modules' views share: Vue, Vant and the public API for views. */
import "vant/lib/index.css";
import * as vant from "vant";
import enUS from "vant/es/locale/lang/en-US";
import { SetExtLocale } from "../../app/context.ts";
import { GetLocale } from "../../app/locale.ts";
import * as forms from "../../public/forms.ts";
import * as vue from "../../public/vue.ts";
import { loadMessageBoxes } from "../../ui/fallback-box.ts";
import { readLanguages } from "./languages.ts";

/** Sets the language of Vant's own texts: Chinese, which is Vant's default, or English for all other languages. */
async function chooseVantLanguage(): Promise<void> {
  const vantLocale = (await readLanguages()).find(({ locale }) => locale === GetLocale())?.vant ?? "en-US";
  SetExtLocale(vantLocale);
  if (vantLocale !== "zh-CN") vant.Locale.use(vantLocale, enUS);
}

export function exposeSharedLibraries(): void {
  // load the message boxes early, because they must also report a lost connection
  void loadMessageBoxes();
  // Vant's pickers and swipes handle only touch events. On a desktop, this library creates them from mouse events.
  if (!("ontouchstart" in globalThis)) void import("@vant/touch-emulator").catch(() => {});
  Object.assign(globalThis, { Vue: vue, vant, mobileForms: forms });
  // views also work without the list of languages
  void chooseVantLanguage().catch(() => {});
}
