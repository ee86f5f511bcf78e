/** What views of business modules share; it comes after the main list. */
import "vant/lib/index.css";
import * as vant from "vant";
import * as vue from "vue";
import * as forms from "../../public/forms.ts";
import { viewLoader } from "../../public/module.ts";
import { loadScript } from "../boot/loaders.ts";

export function publishLate(): void {
  Object.assign(globalThis, { Vue: vue, vant, mobileForms: forms });
  viewLoader.load = loadScript;
}
