/**
 * Gives types to imports that TypeScript can't resolve itself, such as Vue components and modules
 * that yield a string.
 */
declare module "*.vue" {
  import type { DefineComponent } from "vue";

  const component: DefineComponent<Record<string, unknown>, Record<string, unknown>, unknown>;
  export default component;
}
declare module "@vant/touch-emulator";
declare module "wasm-loop-limit:*" {
  const location: string;
  export default location;
}
declare module "*?as-script" {
  const code: string;
  export default code;
}
