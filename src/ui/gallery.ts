// all styles in one file, so that the rules keep their order whichever view loads first
import "vant/lib/index.css";

export { showImagePreview } from "vant";
