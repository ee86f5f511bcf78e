export { patience } from "../app/line.ts";
