/** What the views of modules share: Vue, Vant and the door for screens. */
import "vant/lib/index.css";
import * as vant from "vant";
import enUS from "vant/es/locale/lang/en-US";
import { SetExtLocale } from "../../app/context.ts";
import { GetLocale } from "../../app/locale.ts";
import * as forms from "../../public/forms.ts";
import * as vue from "../../public/vue.ts";
import { loadBoxes } from "../../ui/fallback-box.ts";
import { readLanguages } from "./languages.ts";

/** Vant's own texts: Chinese comes with it, and English stands in for languages that it is not given. */
async function chooseVantTexts(): Promise<void> {
  const own = (await readLanguages()).find(({ locale }) => locale === GetLocale())?.vant ?? "en-US";
  SetExtLocale(own);
  if (own !== "zh-CN") vant.Locale.use(own, enUS);
}

export function exposeSharedLibraries(): void {
  // boxes must be at hand when the network is not
  void loadBoxes();
  // Vant's pickers and swipes listen to fingers only: on a desktop the mouse stands in for them
  if (!("ontouchstart" in globalThis)) void import("@vant/touch-emulator").catch(() => {});
  Object.assign(globalThis, { Vue: vue, vant, mobileForms: forms });
  // without the list the views still work
  void chooseVantTexts().catch(() => {});
}
