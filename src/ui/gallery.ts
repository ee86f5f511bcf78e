// all styles of Vant in one file, so that the order of the rules doesn't depend on which view loads first
import "vant/lib/index.css";

export { showImagePreview } from "vant";
